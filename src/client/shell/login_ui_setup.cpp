/*
 * Brings a login panel into one fixed layout, whatever its scene gave it. The panel and its
 * background fill their parents, then a table supplies place, size and a set-up function for each
 * named child. Scale and rotation are reset before a child is placed, so that its numbers mean the
 * same in every scene.
 */
#include "client/shell/login_ui_setup.h"

#include "engine/object.h"
#include "engine/ui/graphic.h"
#include "engine/ui/text.h"

namespace {
// Undoes whatever turned or scaled an element and those below it.
void Straighten(Object& element) {
  for (auto* rect : element.GetAllBelow<RectTransform>(true)) {
    rect->GetObject().SetLocalScale({1, 1, 1});
    rect->GetObject().SetLocalRotation(0);
  }
}

void SetUpInput(Object& field) {
  Object* area = field.Child("Text Area");
  if (!area) return;
  area->Get<RectTransform>()->SetPlace(RectPlace::Filling());
  // Shrinks the filled area, so it must follow SetPlace: a field of 600 by 60 leaves 584 by 50 for
  // text.
  area->Get<RectTransform>()->SetSizeDelta({-16, -10});
  for (const char* name : {"Placeholder", "Text"}) {
    Object* child = area->Child(name);
    Text* text = child ? child->Get<Text>() : nullptr;
    if (!text) continue;
    child->Get<RectTransform>()->Fill();
    text->SetSize(24);
    // Only the placeholder goes on; the typed text keeps its own alignment and overflow.
    if (name[0] != 'P') continue;
    text->SetAlign(TextAlign::Left);
    text->SetOverflow(TextOverflow::Ellipsis);
  }
}

void SetUpButton(Object& button) {
  // An image that is practically invisible becomes opaque; one with an alpha of 0.3 stays as it
  // is.
  if (auto* image = button.Get<Image>(); image && image->color.a < 0.01f) image->color.a = 1;
  Text* caption = button.GetBelow<Text>(true);
  if (!caption) return;
  caption->Get<RectTransform>()->Fill();
  caption->SetAlign(TextAlign::Center);
  caption->SetAutoSize(12, 28);
  caption->SetOverflow(TextOverflow::Truncate);
}

void SetUpStatus(Object& status) {
  Text* text = status.Get<Text>();
  if (!text) return;
  text->SetAlign(TextAlign::Center);
  text->SetAutoSize(10, 24);
}

// Offsets run downwards from the centre. The inputs at 80 and 0, each 60 high, leave a gap of 20.
constexpr struct {
  const char* name;
  float y, height;
  void (*setUp)(Object&);
} elements[] = {{"EmriLogin", 80, 60, SetUpInput},
                {"PasswordiLogin", 0, 60, SetUpInput},
                {"Login", -90, 60, SetUpButton},
                {"Register", -170, 60, SetUpButton},
                {"StatusiMesazhi", -260, 50, SetUpStatus}};
}  // namespace

void LoginUISetup::Setup(Object* panel) {
  auto* whole = panel ? panel->Get<RectTransform>() : nullptr;
  if (!whole) return;
  whole->Fill();
  panel->SetLocalScale({1, 1, 1});
  if (Object* image = panel->Child("Image")) {
    image->Get<RectTransform>()->Fill();
    image->SetLocalScale({1, 1, 1});
  }
  for (auto& [name, y, height, setUp] : elements) {
    Object* element = panel->Child(name);
    if (!element) continue;
    Straighten(*element);
    RectPlace place;
    place.position = {0, y};
    place.sizeDelta = {600, height};
    element->Get<RectTransform>()->SetPlace(place);
    setUp(*element);
  }
}
