/*
 * Colours controls by their state and carries out what a button is meant to do. Pointer events
 * only set flags; ShowState, called while drawing, turns them into a tint and fades to it. Click
 * asks IsInteractable, which looks through the groups above, whereas ShowState is told the result
 * of that walk.
 */
#include "engine/ui/selectable.h"

#include "engine/draw/curve.h"
#include "engine/fields.h"
#include "engine/ui/canvas.h"
#include "engine/ui/ui.h"
#include "engine/world.h"

static const Registered<Button> registered;

void Tints::Fields(FieldVisitor& field) {
  field("normal", normal);
  field("highlighted", highlighted);
  field("pressed", pressed);
  field("selected", selected);
  field("disabled", disabled);
  field("multiplier", multiplier);
  field("fadeSeconds", fadeSeconds);
}

void Selectable::Fields(FieldVisitor& field) {
  field("interactable", interactable);
  field("tinted", tinted);
  field("tints", tints);
  field("graphic", graphic);
}

bool Selectable::IsInteractable() const {
  if (!interactable || !IsEnabled()) return false;
  // The walk starts at the object itself. One enabled group that is locked is enough, and an inner
  // group cannot unlock what an outer one locks.
  for (const Object* at = &GetObject(); at; at = at->Parent())
    if (const auto* group = at->Get<CanvasGroup>(); group && group->IsEnabled())
      if (!group->interactable) return false;
  return true;
}

void Selectable::ShowState(bool unlocked) {
  if (!tinted) return;
  Graphic* shownOn = graphic ? graphic.Get() : Get<Graphic>();
  if (!shownOn) return;
  const bool usable = interactable && unlocked;
  // The first that holds wins, so a locked control looks disabled even while it is pressed.
  const Color& state = !usable                                ? tints.disabled
                       : pressed                              ? tints.pressed
                       : hovered                              ? tints.highlighted
                       : Ui::Get().Selected() == &GetObject() ? tints.selected
                                                              : tints.normal;
  const float k = tints.multiplier;
  const Color wanted = state * Color{k, k, k, k};
  const double now = GetWorld().time;
  if (!shown) {  // what appears does not fade in
    shown = true;
    fadeFrom = fadeTo = wanted;
  } else if (fadeTo != wanted) {
    // Starts from the tint now on show, so a change in the middle of a fade does not jump. Since
    // fadeTo is compared first, the clock restarts only for a new goal.
    fadeFrom = shownOn->tint;
    fadeTo = wanted;
    fadeStart = now;
  }
  // With a fade of 0.1 seconds, 0.05 passed gives the middle colour. A fadeSeconds of 0 never
  // reaches the division.
  const double passed = now - fadeStart;
  shownOn->tint = passed < tints.fadeSeconds
                      ? Lerp(fadeFrom, fadeTo, float(passed) / tints.fadeSeconds)
                      : fadeTo;
}

void Selectable::OnPointerDown(const PointerEvent& event) {
  pressed = event.button == PointerButton::Left;
}

// Ui sends nothing to disabled components, so the exit or release that would clear these flags may
// not arrive. Clearing shown makes the next appearance start without a fade.
void Selectable::OnDisable() { hovered = pressed = shown = false; }

void Button::Fields(FieldVisitor& field) {
  Selectable::Fields(field);
  field("action", action);
  field("shows", shows);
  field("hides", hides);
}

void Button::OnPointerClick(const PointerEvent& event) {
  if (event.button == PointerButton::Left) Click();
}

void Button::Click() {
  if (!IsInteractable()) return;
  const Ref<Object> toShow = shows, toHide = hides;  // listeners may end this button
  action(GetObject());
  clicked();
  // Hiding comes before showing, so an object named by both ends up active.
  if (toHide) toHide->SetActive(false);
  if (toShow) toShow->SetActive(true);
}
