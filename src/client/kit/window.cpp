#include "client/kit/window.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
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
  Desk() {
    Ui::Get();  // whose text fields hear of a key first
    World::Current().OnFrame(FrameStep::Input, [this] { HearEscape(); });
  }

  void PutInFront(Window& window) {
    Remove(window);
    windows.push_back(window);
    for (size_t i = 0; i < windows.size(); ++i)
      windows[i]->Get<Canvas>()->order = lowestOrder + int(i);
  }
  void Remove(const Window& window) {
    std::erase_if(windows, [&](auto& other) { return !other || other == &window; });
  }

 private:
  void HearEscape() {
    if (!Input::Get().WentDown(Key::Escape) || Ui::Get().IsTyping()) return;
    const auto front = std::find_if(windows.rbegin(), windows.rend(),
                                    [](auto& window) { return window && window->closesOnEscape; });
    if (front != windows.rend()) (*front)->Close();
  }

  std::vector<Ref<Window>> windows;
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
    if (IsOpen() && event.target && event.target->GetAbove<Window>() == this) ComeToFront();
  });
}

void Window::OnEnable() {
  desk->PutInFront(*this);
  opened();
}

void Window::OnDisable() {
  desk->Remove(*this);
  closed();
}

void Window::Open() {
  if (IsOpen()) return ComeToFront();
  GetObject().SetActive(true);
}

void Window::Close() { GetObject().SetActive(false); }

void Window::Toggle() { IsOpen() ? Close() : Open(); }

void Window::ComeToFront() { desk->PutInFront(*this); }
