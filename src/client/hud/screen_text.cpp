/*
 * Keeps one text object for reuse. Show makes it if there is none, then sets words and colour and
 * activates it; Hide only deactivates it, and Remove destroys it. All of this hangs on `label`,
 * and the other methods do nothing, or give null, while it is empty.
 */
#include "client/hud/screen_text.h"

#include "client/shell/localization_manager.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "engine/world.h"

void ScreenText::Show(std::string_view text, Color color) {
  World& world = World::Current();
  if (!label) {
    auto* canvas = world.FindFirst<Canvas>();
    // Nothing is made or remembered without a canvas, so a later call tries again.
    if (!canvas) return;
    Object& object = world.Create(name, &canvas->GetObject());
    auto& place = object.Add<RectTransform>();
    place.SetAnchors(anchor);
    place.SetAnchoredPosition(position);
    place.SetSizeDelta(box);
    auto& edge = object.Add<Outline>();
    edge.color.a = 0.8f;
    if (isTitle) edge.distance = {2, 2};
    label = object.Add<Text>();
    label->SetStyle({.size = size,
                     .bold = !isTitle,
                     .title = isTitle,
                     .wrap = false,
                     .align = TextAlign::Center});
  }
  label->SetText(LocalizationManager::T(text));
  label->color = color;
  // An earlier Hide may have left the object inactive.
  label->GetObject().SetActive(true);
}

void ScreenText::Hide() {
  if (label) label->GetObject().SetActive(false);
}
void ScreenText::Remove() {
  if (label) label->GetWorld().Destroy(&label->GetObject());
}
RectTransform* ScreenText::Place() const { return label ? label->Get<RectTransform>() : nullptr; }
