#pragma once

// Whether the sea may have what the player does, or whether it is meant for something else.
namespace WorldInput {
bool HasPointer();  // it lies on the game's view, with no element of the interface in between
bool HasKeys();     // nobody types, and no window waits for a key

// Keys and mouse buttons, as the player has bound them.
bool WentDown(int key);
bool IsHeld(int key);
}  // namespace WorldInput
