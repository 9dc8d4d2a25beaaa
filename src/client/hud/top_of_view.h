#pragma once

class RectTransform;

// What hangs at the top centre of the game's view, from above: the columns' numbers, the bar for a
// jump, a teleport or the logout, notices, the name of the map that the ship has come to. Distances
// are pixels of a screen 1080 high, from the view's upper edge to the element's pivot.
void HangFromView(RectTransform& element, float distance);
