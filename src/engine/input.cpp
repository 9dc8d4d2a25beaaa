/*
 * Turns window events and scripted calls into one queue and replays it as the input state of a
 * frame. The public functions, which ReadWindow also uses, only append to arriving. BeginFrame,
 * run in the world's input step, swaps that queue into events and lets Apply change keys, mouse
 * and touches one event at a time. Whatever is appended later in the frame waits for the next one.
 */
#include "engine/input.h"

#include <SDL.h>

#include <algorithm>

#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/world.h"

static SDL_Window* Window() {
  Screen* screen = Stage::Get().GetScreen();
  return screen ? screen->Window() : nullptr;
}

Input& Input::Get() {
  static PerWorld<Input> input;
  return *input;
}

static bool IsPhoneOrTablet() {
  const std::string_view platform = SDL_GetPlatform();
  return platform == "Android" || platform == "iOS";
}

Input::Input() : mobile(IsPhoneOrTablet()) {
  World::Current().OnFrame(FrameStep::Input, [this] { BeginFrame(); });
}

int Input::FirstWentDown() const {
  // Code 0 is Key::None, so the search starts at 1.
  for (int key = 1; key < Key::Count; ++key)
    if (down[size_t(key)]) return key;
  return Key::None;
}

Vec2 Input::ScreenSize() const { return Stage::Get().ScreenSize(); }

Rect Input::SafeArea() const {
  Vec2 size = ScreenSize();
  // A width of zero stands for no safe area set, which SetMobile's default argument also produces.
  return safeArea.width > 0 ? safeArea : Rect{0, 0, size.x, size.y};
}

std::string Input::Clipboard() const {
  // Without a window the text of the last SetClipboard serves, which is why that function keeps a
  // copy in either case.
  if (!Window()) return clipboard;
  // SDL allocates this text, and it has to go back through SDL_free.
  std::unique_ptr<char, decltype(&SDL_free)> text(SDL_GetClipboardText(), SDL_free);
  return text ? text.get() : "";
}

void Input::SetClipboard(const std::string& text) {
  if (Window()) SDL_SetClipboardText(text.c_str());
  clipboard = text;
}

void Input::ShowKeyboard(bool shown) {
  if (!mobile || !Window()) return;
  shown ? SDL_StartTextInput() : SDL_StopTextInput();
}

// nextMouse moves at once, so a Press queued right after carries the new position, while
// MousePosition keeps the old one until the event is applied.
void Input::MoveMouse(Vec2 position) { arriving.push_back({Event::Move, nextMouse = position}); }
void Input::Press(int key, bool repeated) {
  arriving.push_back({Event::Press, nextMouse, key, repeated});
}
void Input::Release(int key) { arriving.push_back({Event::Release, nextMouse, key}); }
// Both events fall into the same frame: WentDown and WentUp are then true together, and IsHeld is
// already false.
void Input::Click(Vec2 position, int button) {
  MoveMouse(position);
  Press(button);
  Release(button);
}
void Input::Turn(float notches) {
  // The values fill Event's members by position, so a new member placed before text would shift
  // them.
  arriving.push_back({Event::Scroll, nextMouse, 0, false, notches});
}
void Input::Type(const std::string& text) {
  arriving.push_back({Event::Text, nextMouse, 0, false, 0, text});
}
void Input::TouchDown(int finger, Vec2 position) {
  arriving.push_back({Event::TouchDown, position, finger});
}
void Input::TouchMove(int finger, Vec2 position) {
  arriving.push_back({Event::TouchMove, position, finger});
}
void Input::TouchUp(int finger, Vec2 position) {
  arriving.push_back({Event::TouchUp, position, finger});
}

void Input::BeginFrame() {
  // The window is read before the swap below, so its events still count in this frame and line up
  // behind those already waiting.
  if (Window()) ReadWindow(*Stage::Get().GetScreen());
  down.reset();
  up.reset();
  scroll = 0;
  // An ended touch stays visible for one frame and is dropped at the start of the next.
  std::erase_if(touches, [](const Touch& touch) { return touch.phase == Touch::Phase::Ended; });
  for (Touch& touch : touches) touch.phase = Touch::Phase::Stationary;

  events.clear();
  // events was just cleared, so arriving is empty after the swap and can take new input.
  events.swap(arriving);
  for (size_t i = 0; i < events.size(); ++i) {
    // The modifiers are taken before the event itself is applied. With shift down, A, shift up in
    // one frame, A still carries shift, though IsHeld no longer reports it afterwards.
    events[i].shift = IsHeld(Key::LeftShift) || IsHeld(Key::RightShift);
    events[i].control = IsHeld(Key::LeftControl) || IsHeld(Key::RightControl);
    // Whoever looks at the touches once a frame must see each begin where it was put down.
    auto isNew = [&](const Touch& touch) {
      return touch.finger == events[i].code && touch.phase == Touch::Phase::Began;
    };
    if ((events[i].kind == Event::TouchMove || events[i].kind == Event::TouchUp) &&
        std::any_of(touches.begin(), touches.end(), isNew)) {
      // This event and all behind it wait a frame, even those of other fingers or keys, so the
      // order holds. Down, move, up of one finger shows Began now; next frame the touch is first
      // made Stationary, so the move and the up go through and it shows Ended.
      arriving.assign(events.begin() + ptrdiff_t(i), events.end());
      events.resize(i);
      return;
    }
    Apply(events[i]);
  }
}

void Input::Apply(const Event& event) {
  auto touch = std::find_if(touches.begin(), touches.end(),
                            [&](const Touch& known) { return known.finger == event.code; });
  switch (event.kind) {
    case Event::Move:
      mouse = event.position;
      break;
    case Event::Press:
      // A repeat stays in Events for text fields and the like, but does not count as going down
      // again. Codes that are no key change nothing, so an unknown device key may be queued.
      if (!IsKey(event.code) || event.repeated) break;
      down[size_t(event.code)] = held[size_t(event.code)] = true;
      break;
    case Event::Release:
      if (!IsKey(event.code)) break;
      up[size_t(event.code)] = true;
      held[size_t(event.code)] = false;
      break;
    case Event::Scroll:
      scroll += event.notches;
      break;
    // Text changes no state; it is read from Events.
    case Event::Text:
      break;
    case Event::TouchDown:
      touches.push_back({event.code, Touch::Phase::Began, event.position});
      break;
    case Event::TouchMove:
    case Event::TouchUp:
      // A finger that was never put down, or whose touch is already gone, is ignored.
      if (touch == touches.end()) break;
      touch->position = event.position;
      if (event.kind == Event::TouchUp)
        touch->phase = Touch::Phase::Ended;
      else if (touch->phase == Touch::Phase::Stationary)
        touch->phase = Touch::Phase::Moved;
  }
}

void Input::ReadWindow(const Screen& screen) {
  const float scale = screen.PixelsPerPoint();
  const Vec2 size = screen.Size();
  // SDL counts window points from the top, Input counts pixels from the bottom. At scale 1 and
  // height 600, y 0 becomes 599 and y 599 becomes 0.
  auto point = [&](int x, int y) { return Vec2{float(x) * scale, size.y - 1 - float(y) * scale}; };
  auto place = [&](const SDL_TouchFingerEvent& touch) {
    // SDL gives finger places as fractions of the window, so y 0.25 of 600 pixels becomes 450.
    return Vec2{touch.x * size.x, (1 - touch.y) * size.y};
  };
  // The platform counts left, middle, right.
  auto button = [](int number) {
    // SDL numbers left 1, middle 2, right 3, whereas Key puts right before middle. Left becomes
    // 323 + 1 - 1 = 323, and a fourth button 326.
    return number == SDL_BUTTON_RIGHT    ? Key::Mouse1
           : number == SDL_BUTTON_MIDDLE ? Key::Mouse2
                                         : Key::Mouse0 + number - 1;
  };
  World& world = World::Current();
  for (SDL_Event event; SDL_PollEvent(&event);) {
    switch (event.type) {
      case SDL_QUIT:
        world.Quit();
        break;
      case SDL_WINDOWEVENT:
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) world.focusChanged(true);
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) world.focusChanged(false);
        break;
      case SDL_APP_WILLENTERBACKGROUND:
        world.pauseChanged(true);
        break;
      case SDL_APP_DIDENTERFOREGROUND:
        world.pauseChanged(false);
        break;
      case SDL_MOUSEMOTION:  // a touch comes as itself, not as a mouse too
        if (event.motion.which != SDL_TOUCH_MOUSEID)
          MoveMouse(point(event.motion.x, event.motion.y));
        break;
      case SDL_MOUSEBUTTONDOWN:
      case SDL_MOUSEBUTTONUP:
        if (event.button.which == SDL_TOUCH_MOUSEID) break;
        // The move comes first because Press and Release take their position from nextMouse.
        MoveMouse(point(event.button.x, event.button.y));
        if (event.type == SDL_MOUSEBUTTONDOWN)
          Press(button(event.button.button));
        else
          Release(button(event.button.button));
        break;
      case SDL_MOUSEWHEEL:
        if (event.wheel.which != SDL_TOUCH_MOUSEID) Turn(event.wheel.preciseY);
        break;
      case SDL_KEYDOWN:
        Press(Key::FromDevice(event.key.keysym.sym), event.key.repeat != 0);
        break;
      case SDL_KEYUP:
        Release(Key::FromDevice(event.key.keysym.sym));
        break;
      case SDL_TEXTINPUT:
        Type(event.text.text);
        break;
      case SDL_FINGERDOWN:
        TouchDown(int(event.tfinger.fingerId), place(event.tfinger));
        break;
      case SDL_FINGERMOTION:
        TouchMove(int(event.tfinger.fingerId), place(event.tfinger));
        break;
      case SDL_FINGERUP:
        TouchUp(int(event.tfinger.fingerId), place(event.tfinger));
        break;
    }
  }
}
