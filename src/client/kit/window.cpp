/*
 * Opens and closes windows by switching their objects, and keeps the open ones of a world in order
 * on a shared Desk. OnEnable and OnDisable enter and remove a window there and send the signals,
 * so it makes no difference who switched the object. The place in the Desk's list sets the canvas
 * order and decides which window Escape closes.
 */
#include "client/kit/window.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "engine/ui/selectable.h"
#include "engine/ui/ui.h"
#include "engine/world.h"
#include "net/net_client.h"

static const Registered<Window> registered;

namespace {

constexpr int lowestOrder = 40;  // above the menu bar

// The open windows, the one in front last.
class Desk {
 public:
  // With those that opened inside it.
  void PutInFront(Window& window) {
    std::erase_if(windows, [](auto& other) { return !other; });
    if (!std::ranges::count(windows, &window)) windows.push_back(window);
    // Moves the window and those below it in the object tree to the end, each group in its old
    // order. If B is inside A, then A, B, C becomes C, A, B, with the canvas orders 40, 41 and 42.
    std::stable_partition(windows.begin(), windows.end(), [&](auto& other) {
      const Object* at = &other->GetObject();
      while (at && at != &window.GetObject()) at = at->Parent();
      return !at;
    });
    for (size_t i = 0; i < windows.size(); ++i)
      windows[i]->Get<Canvas>()->order = lowestOrder + int(i);
  }
  void Remove(const Window& window) {
    std::erase_if(windows, [&](auto& other) { return other == &window; });
  }
  bool LiesOver(const Rect& place) const {
    // Looks at the window's own graphic and those of its direct children, not deeper.
    const auto covers = [&](const Object& part) {
      return part.IsActiveSelf() && part.Get<Graphic>() &&
             part.Get<RectTransform>()->ScreenBounds().Overlaps(place);
    };
    return std::ranges::any_of(windows, [&](auto& window) {
      return window && (covers(window->GetObject()) ||
                        std::ranges::any_of(window->GetObject().Children(),
                                            [&](const Object* part) { return covers(*part); }));
    });
  }
  void HearEscape() {
    const uint64_t frame = World::Current().frame;
    // Each open window calls this in its update. Without the check, the next one would find the
    // key still down in the same frame and close the window behind.
    if (std::exchange(heardIn, frame) == frame) return;  // one window a key
    if (!Input::Get().WentDown(Key::Escape) || Ui::Get().IsTyping()) return;
    const auto front = std::find_if(windows.rbegin(), windows.rend(),
                                    [](auto& window) { return window && window->closesOnEscape; });
    if (front != windows.rend()) (*front)->Close();
  }

 private:
  std::vector<Ref<Window>> windows;
  uint64_t heardIn = 0;
};

const PerWorld<Desk> desk;

}  // namespace

void Window::Fields(FieldVisitor& field) {
  field("closesOnEscape", closesOnEscape);
  field("closeButton", closeButton);
}

void Window::OnCreate() {
  GetObject().GetOrAdd<Canvas>();
  FindPart(*this, "CloseBtn", closeButton);
  if (closeButton) closeButton->clicked.Add(*this, [this] { Close(); });
  NetClient::Current().disconnected.Add(*this, [this](auto&) { Close(); });
  Ui::Get().pressed.Add(*this, [this](const PointerEvent& event) {
    // Only the nearest window above the target answers, so a press in an inner window doesn't
    // bring the outer one forward.
    if (IsOpen() && event.target && event.target->GetAbove<Window>() == this) ComeToFront();
  });
}

void Window::OnEnable() {
  desk->PutInFront(*this);
  opened();
}

void Window::OnUpdate() { desk->HearEscape(); }

void Window::OnDisable() {
  desk->Remove(*this);
  closed();
}

bool Window::LiesOver(const Rect& place) { return desk->LiesOver(place); }

void Window::Open() {
  if (IsOpen()) return ComeToFront();
  GetObject().SetActive(true);
}

// OnDisable does the rest, which is why closed is not sent here.
void Window::Close() { GetObject().SetActive(false); }

void Window::Toggle() { IsOpen() ? Close() : Open(); }

void Window::ComeToFront() { desk->PutInFront(*this); }
