#pragma once
#include "engine/signal.h"
#include "engine/ui/graphic.h"
#include "engine/ui/operation.h"
#include "engine/ui/pointer.h"

// Unless a part is set, it is the object with this name somewhere below its owner.
template <class T>
void FindPart(const Component& owner, const char* name, Ref<T>& part) {
  Object* found = part ? nullptr : owner.GetObject().FindBelow(name);
  if (!found) return;
  if constexpr (std::is_same_v<T, Object>)
    part = found;
  else
    part = found->Get<T>();
}

// What a control multiplies its graphic's colour by. Tints may exceed 1.
struct Tints {
  Color normal, highlighted{1.18f, 1.18f, 1.18f, 1}, pressed{0.78f, 0.78f, 0.78f, 1}, selected,
      disabled{0.6f, 0.6f, 0.6f, 0.7f};
  float multiplier = 1, fadeSeconds = 0.1f;
  void Fields(FieldVisitor& field);
};

// A control: something that the player can use, or not.
class Selectable : public Component, public HoverReceiver, public PressReceiver {
 public:
  bool interactable = true;
  bool tinted = true;
  Tints tints;
  Ref<Graphic> graphic;  // that is tinted; the object's own if none is set

  bool IsInteractable() const;  // and not locked by a group above

  // Called when it is drawn; `unlocked` says that no group above locks it.
  void ShowState(bool unlocked);

  void OnPointerEnter(const PointerEvent&) override { hovered = true; }
  void OnPointerExit(const PointerEvent&) override { hovered = false; }
  void OnPointerDown(const PointerEvent& event) override;
  void OnPointerUp(const PointerEvent&) override { pressed = false; }
  void OnDisable() override;
  void Fields(FieldVisitor& field) override;

 private:
  bool hovered = false, pressed = false, shown = false;
  Color fadeFrom, fadeTo;
  double fadeStart = 0;
};

// A button. A scene may name what a click does: "action" an operation ("LoginManager.Login"),
// "shows" and "hides" an object.
class Button : public Selectable, public ClickReceiver {
 public:
  Signal<> clicked;
  void Click();  // as if the player did

  void OnPointerClick(const PointerEvent& event) override;
  void Fields(FieldVisitor& field) override;

 private:
  NamedOperation action;
  Ref<Object> shows, hides;
};
