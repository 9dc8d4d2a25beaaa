/*
 * Shows the chosen option and lets the player pick another from a list. Open copies the hidden
 * `list`, makes a row for each option out of its first button and keeps the copy in `opened`;
 * Close destroys it. A click on a row ends in SetValue, which refreshes the label and raises
 * `changed` if the value is new.
 */
#include "engine/ui/dropdown.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/ui/canvas.h"
#include "engine/ui/ui.h"
#include "engine/world.h"

static const Registered<Dropdown> registered;

void Dropdown::Fields(FieldVisitor& field) {
  Selectable::Fields(field);
  field("options", options);
  field("value", value);
  field("label", label);
  field("list", list);
}

void Dropdown::OnCreate() {
  FindPart(*this, "Label", label);
  FindPart(*this, "List", list);
  if (list) list->SetActive(false);
  Show();
}

void Dropdown::Show() {
  // A negative value becomes huge as size_t, so one comparison catches both ends.
  if (label)
    label->SetText(size_t(value) < options.size() ? options[size_t(value)] : std::string());
}

void Dropdown::SetOptions(std::vector<std::string> next) {
  if (options == next) return;
  options = std::move(next);
  // With value 4 and three options left it becomes 2; without options the upper bound is held at
  // 0. `changed` isn't raised.
  value = std::clamp(value, 0, std::max(int(options.size()) - 1, 0));
  Show();
}

void Dropdown::SetValue(int next, bool notify) {
  next = std::clamp(next, 0, std::max(int(options.size()) - 1, 0));
  if (next == value) return;
  value = next;
  Show();
  if (notify) changed(value);
}

void Dropdown::OnPointerClick(const PointerEvent& event) {
  if (event.button == PointerButton::Left && IsInteractable()) opened ? Close() : Open();
}

void Dropdown::Open() {
  if (opened || !list) return;
  World& world = GetWorld();
  Object& copy = world.Instantiate(*list, list->Parent());
  copy.name = "_List";
  opened = copy;
  auto* pattern = copy.GetBelow<Button>(true);
  if (!pattern) return;
  for (int i = 0; i < int(options.size()); ++i) {
    Object& row = world.Instantiate(pattern->GetObject(), pattern->GetObject().Parent());
    if (auto* text = row.GetBelow<Text>(true)) text->SetText(options[size_t(i)]);
    row.SetActive(true);
    row.Get<Button>()->clicked.Add(*this, [this, i] {
      Close();
      SetValue(i);
    });
  }
  pattern->GetObject().SetActive(false);
  copy.GetOrAdd<Canvas>().order = 30000;  // over every window
  copy.SetActive(true);
  Ui::Get().pressed.Add(*this, [this](const PointerEvent& event) {
    // A press on the dropdown itself is left to OnPointerClick; closing here would let the click
    // that follows open the list again.
    for (const Object* at = event.target.Get(); at; at = at->Parent())
      if (at == &GetObject()) return;
    Close();
  });
}

void Dropdown::Close() {
  GetWorld().Destroy(opened.Get());
  opened = nullptr;
  Ui::Get().pressed.Remove(*this);
}

void Dropdown::OnDisable() {
  Selectable::OnDisable();
  Close();
}
