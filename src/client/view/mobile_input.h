#pragma once
#include "engine/vector.h"

// The one pointer that steers in the world: the first finger while there is one on the screen, else
// the mouse.
namespace MobileInput {
bool HasTouch();
int Pointer();                      // its number in pointer events
Vec2 PointerPosition();             // screen pixels
bool PointerDown(int mouseButton);  // went down in this frame; any button for a finger
bool PointerHeld(int mouseButton);
bool IsPointerOverUI();
}  // namespace MobileInput
