#pragma once
#include <bitset>
#include <string>
#include <vector>

#include "engine/draw/shapes.h"
#include "engine/key_codes.h"

class Screen;

struct Touch {
  enum class Phase { Began, Moved, Stationary, Ended };
  int finger = 0;
  Phase phase = Phase::Began;
  Vec2 position;
};

// What the player does with mouse, keys and fingers. A window's events and a test's script come in
// by the same functions; what they report counts from the world's next frame on. Positions are
// screen pixels, counted from the lower left corner.
class Input {
 public:
  Input();
  static Input& Get();  // of the current world

  Vec2 MousePosition() const { return mouse; }
  float Scroll() const { return scroll; }  // the wheel's notches in this frame, up is positive
  bool WentDown(int key) const { return IsKey(key) && down[size_t(key)]; }
  bool IsHeld(int key) const { return IsKey(key) && held[size_t(key)]; }
  bool WentUp(int key) const { return IsKey(key) && up[size_t(key)]; }
  int FirstWentDown() const;  // the lowest code that went down in this frame, or Key::None
  const std::vector<Touch>& Touches() const { return touches; }

  Vec2 ScreenSize() const;
  Rect SafeArea() const;  // free of notches and rounded corners
  bool IsMobile() const { return mobile; }
  void SetMobile(bool isMobile, Rect safe = {}) { mobile = isMobile, safeArea = safe; }

  std::string Clipboard() const;
  void SetClipboard(const std::string& text);
  void ShowKeyboard(bool shown);  // the one on the screen, where there is one

  void MoveMouse(Vec2 position);
  void Press(int key, bool repeated = false);  // repeated: the key is held and types once more
  void Release(int key);
  void Click(Vec2 position, int button = Key::Mouse0);  // all in one frame
  void Turn(float notches);                             // the wheel
  void Type(const std::string& text);
  void TouchDown(int finger, Vec2 position);
  void TouchMove(int finger, Vec2 position);
  void TouchUp(int finger, Vec2 position);

  // What happened in this frame, in order, for whoever cares about the order.
  struct Event {
    enum Kind { Move, Press, Release, Scroll, Text, TouchDown, TouchMove, TouchUp } kind;
    Vec2 position = {};  // of the pointer at that moment
    int code = 0;        // the key or the finger
    bool repeated = false;
    float notches = 0;
    std::string text = {};
    bool shift = false, control = false;  // held at that moment, even if not for the whole frame
  };
  const std::vector<Event>& Events() const { return events; }

 private:
  static bool IsKey(int key) { return key > 0 && key < Key::Count; }
  void BeginFrame();
  void Apply(const Event& event);
  void ReadWindow(const Screen& screen);

  std::vector<Event> arriving, events;
  std::bitset<Key::Count> down, held, up;
  Vec2 mouse, nextMouse;  // in this frame, and as the next one begins
  Rect safeArea;          // empty = the whole screen
  float scroll = 0;
  bool mobile;
  std::vector<Touch> touches;
  std::string clipboard;
};
