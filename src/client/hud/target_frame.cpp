/*
 * Fills a frame with the picture, name and hit points of whoever Show is given. Bind has to supply
 * the frame first; until then Show does nothing. Picture and name are set by Introduce when the
 * person changes, while the bar is set on each call and the numbers only when they differ from
 * those last written.
 */
#include "client/hud/target_frame.h"

#include "client/kit/element.h"
#include "client/view/ship_visual_anim8_dir_from_npc.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "npc/animal_entity.h"
#include "npc/npc_ship.h"
#include "world/ship_identity.h"

static std::string NameOf(const NetIdentity& who) {
  if (const auto* ship = who.Get<NpcShip>()) return ship->npcName;
  if (const auto* animal = who.Get<AnimalEntity>()) return animal->animalName;
  const auto* player = who.Get<ShipIdentity>();
  return player && !player->playerName.empty() ? player->playerName : "Player";
}

// A computer ship's own sprite comes first, then the first upright sprite below the object. With
// neither the sprite is empty, and Element::Picture switches the image off.
static Sprite PictureOf(const NetIdentity& who) {
  const Object& object = who.GetObject();
  if (const auto* ship = object.GetBelow<ShipVisualAnim8Dir_FromNpc>(true))
    return ship->originalSprite;
  for (const auto* part : object.GetAllBelow<SpriteRenderer>(true))
    if (part->isUpright) return part->GetSprite();  // not the foam around it
  return {};
}

void TargetFrame::Bind(Object* newFrame) {
  frame = newFrame;
  if (!frame) return;
  const Element parts(*frame);
  hitPoints = parts("_HpText").Get<Text>();
  bar = FillBar::On(*parts("_BarFill").Get());
  frame->SetActive(false);
}

void TargetFrame::Show(const NetIdentity* who, const Color* barColor) {
  if (!frame) return;
  // Nobody hides the frame, but `shown` is kept: if the same one comes back, he is not introduced
  // again.
  frame->SetActive(who);
  if (!who) return;
  if (shown != who) Introduce(*who);
  const auto* health = who->Get<WorldHealthBar>();
  if (!health) return;
  const auto now = health->ReadHitPoints();
  const float fraction = now.Fraction();
  bar->Show(fraction, barColor ? *barColor : WorldHealthBar::GetHealthColor(fraction));
  // The bar comes before this test because its colour can change while the hit points stay the
  // same.
  if (now == written) return;
  written = now;
  hitPoints->SetText(Concat(FormatGrouped(now.now), " / ", FormatGrouped(now.most)));
}

void TargetFrame::Introduce(const NetIdentity& who) {
  shown = who;
  const Element parts(*frame);
  parts("imazhinpc").Picture(PictureOf(who));
  const std::string name = Nfkc(NameOf(who));
  if (who.Get<NpcShip>())
    parts("_EmriText").Get<Text>()->SetText(name);  // with the colours in it
  else
    parts("_EmriText").Write(name);
}
