#pragma once
#include <string_view>

// Keys and mouse buttons by the numbers under which players' bindings are stored.
namespace Key {
enum Code : int {
  None = 0,
  Backspace = 8,
  Tab = 9,
  Return = 13,
  Escape = 27,
  Space = 32,
  Digit0 = 48,  // to 57
  A = 97,       // to 122
  Delete = 127,
  Keypad0 = 256,  // to 265
  KeypadEnter = 271,
  Up = 273,
  Down = 274,
  Right = 275,
  Left = 276,
  Home = 278,
  End = 279,
  F1 = 282,  // to 296
  RightShift = 303,
  LeftShift = 304,
  RightControl = 305,
  LeftControl = 306,
  RightAlt = 307,
  LeftAlt = 308,
  Mouse0 = 323,  // left, then right and middle, to 329
  Mouse1 = 324,
  Mouse2 = 325,
  Count = 330
};

// As players know the key, in English: "W", "5", "Page Up"; "None" for a number that is no key.
std::string_view NameOf(int code);
Code FromDevice(int sdlKeycode);  // None when the table lacks it
}  // namespace Key
