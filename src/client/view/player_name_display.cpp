/*
 * Shows a ship's identity as two text labels and two medal pictures, made in OnCreate and filled
 * from the ShipRouteMove that OnStart looks up. OnUpdate compares the identity with the one last
 * shown and rewrites texts and medals only after a change. OnLateUpdate places the labels anew
 * when the label scale changes. OnStart also adds a health bar where the ship has health but no
 * bar yet.
 */
#include "client/view/player_name_display.h"

#include <cstdio>

#include "client/view/label_scale.h"
#include "client/view/player_world_health_bar.h"
#include "combat/player_health.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/draw/world_text.h"
#include "engine/fields.h"
#include "engine/text.h"
#include "engine/world.h"
#include "world/ship_route_move.h"

static const Registered<PlayerNameDisplay> registered;

void PlayerNameDisplay::Fields(FieldVisitor& field) {
  field("nameOffset", nameOffset);
  field("nameFontSize", nameFontSize);
  field("nameColor", nameColor);
  field("idOffset", idOffset);
  field("idFontSize", idFontSize);
  field("idColor", idColor);
  field("seerHpOffset", seerHpOffset);
  field("serverName", serverName);
  field("barOffset", barOffset);
  field("barWidth", barWidth);
  field("barHeight", barHeight);
}

void PlayerNameDisplay::OnCreate() {
  if (GetWorld().headless) return SetEnabled(false);
  name = AddLabel(GetObject(), "PlayerNameLabel", nameFontSize, 100);
  medal = AddMedal("MedalSprite");
  bpMedal = AddMedal("BpMedalSprite");
  id = AddLabel(GetObject(), "PlayerIdLabel", idFontSize, 100);
}

SpriteRenderer& PlayerNameDisplay::AddMedal(const char* called) {
  // The medals are children of the name label and so move and scale with it, which is why OnCreate
  // must make the name first.
  auto& picture = GetWorld().Create(called, &name->GetObject()).Add<SpriteRenderer>();
  picture.SetOrder(101);
  picture.SetEnabled(false);
  return picture;
}

void PlayerNameDisplay::OnStart() {
  ship = GetObject().GetAbove<ShipRouteMove>();
  // A bar that is already there keeps its own offsets and sizes.
  if (!Get<PlayerHealth>() || Get<PlayerWorldHealthBar>()) return;
  auto& bar = GetObject().Add<PlayerWorldHealthBar>();
  bar.barOffset = barOffset;
  bar.seerHpOffset = seerHpOffset;
  bar.barWidth = barWidth;
  bar.barHeight = barHeight;
}

void PlayerNameDisplay::OnUpdate() {
  if (!ship) return;
  // std::tie only refers to the fields, so a frame without a change copies no strings; the copy is
  // made when shown is assigned.
  const auto now =
      std::tie(ship->playerName, ship->guildTag, ship->playerId, ship->medalIndex,
               ship->bpMedalSpriteId, ship->bpMedalVisible, ship->earlyPirateBadgeVisible);
  if (shown == now) return;
  shown = now;
  ShowIdentity();
}

static std::string Colored(const Color& color, std::string_view text) {
  const Pixel pixel = color;
  // The longest tag, such as <#FF0000FF> for opaque red, takes 11 characters and the closing zero.
  char tag[16];
  std::snprintf(tag, sizeof tag, "<#%02X%02X%02X%02X>", pixel.r, pixel.g, pixel.b, pixel.a);
  return Concat(tag, text, "</color>");
}

std::string PlayerNameDisplay::BadgePicture(const ShipIdentity& ship) {
  // This badge goes before the one for battle points: player 100 gets it when it is visible, while
  // player 101 falls through to the check below.
  if (ship.earlyPirateBadgeVisible && ship.playerId >= 1 && ship.playerId <= 100)
    return "specialmedal/1of100players";
  const int badge = ship.bpMedalSpriteId;
  return ship.bpMedalVisible && badge >= 101 && badge <= 161 ? Concat("BattlePointsMedal/", badge)
                                                             : "";
}

static void ShowPicture(SpriteRenderer& medal, const std::string& path) {
  medal.SetSprite(path.empty() ? Sprite() : Sprites::Load(path));
  // A path that yields no sprite leaves the medal switched off, and PlaceMedals skips it.
  medal.SetEnabled(bool(medal.GetSprite()));
}

void PlayerNameDisplay::ShowIdentity() {
  // NFKC turns compatibility forms, such as full-width letters, into their plain ones. Without a
  // name the guild is left out too.
  const std::string tag = Nfkc(ship->guildTag), called = Nfkc(ship->playerName);
  const std::string guild = tag.empty() ? "" : Concat("<color=#FFD700>[", tag, "]</color> ");
  name->SetText(called.empty() ? "" : guild + Colored(nameColor, called));
  const int number = ship->playerId;
  id->SetText(number > 0 ? Colored(idColor, Concat(serverName, "-", number)) : "");

  const int rank = ship->medalIndex;
  ShowPicture(*medal, rank >= 1 && rank <= 18 ? Concat("medal/", rank) : "");
  ShowPicture(*bpMedal, BadgePicture(*ship));
  PlaceMedals();
}

// Beside the name. Short names leave the medals where they are, long ones push them outwards.
void PlayerNameDisplay::PlaceMedals() {
  if (name->Text().empty()) return;
  const Rect text = name->TextBounds();
  const float top = name->Ascender(), height = top - name->Descender();
  const float middle = top - height / 2 + height * 0.05f, least = height * 2.6f;
  auto place = [&](SpriteRenderer& picture, float side, float edge) {
    if (!picture.GetSprite()) return;
    const Vec2 size = picture.GetSprite()->Size();
    const float fit = height * 2.2f / size.y;
    // With a text height of 1 and a square picture, a name reaching 2 to the side counts as 2.6,
    // so the medal's middle lies at 2.6 + 0.35 + 1.1 = 4.05. A name reaching 5 pushes it to 6.45.
    const float away = std::max(edge * side, least) + height * 0.35f + size.x * fit / 2;
    picture.GetObject().SetLocalPosition({side * away, middle});
    picture.GetObject().SetLocalScale({fit, fit, 1});
  };
  place(*medal, -1, text.x);
  place(*bpMedal, 1, text.x + text.width);
}

void PlayerNameDisplay::OnLateUpdate() {
  const float now = LabelScale();
  // The stored scale starts at 0, so the first other value places both labels.
  if (now == scale) return;
  scale = now;
  PlaceLabel(name->GetObject(), nameOffset, scale);
  PlaceLabel(id->GetObject(), idOffset, scale);
}
