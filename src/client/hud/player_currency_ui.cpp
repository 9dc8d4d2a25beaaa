/*
 * Each update copies the own player's gold, pearls and experience into the HUD's texts and sets
 * the bar to the share of experience that the level's trial asks for. The values are read from
 * components of the local player's object, so nothing changes while that object or its purse is
 * absent.
 */
#include "client/hud/player_currency_ui.h"

#include "engine/fields.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/net_identity.h"
#include "player/player_currency.h"
#include "quests/quest_manager.h"

static const Registered<PlayerCurrencyUI> registered;

static constexpr Color expColor{0.1f, 0.4f, 1, 0.6f};

void PlayerCurrencyUI::Fields(FieldVisitor& field) {
  field("goldText", goldText);
  field("pearlsText", pearlsText);
  field("expText", expText);
}

// What the trial of the player's level asks for; 0 if there is none.
static int RequiredExp(const QuestManager* quests) {
  // Without a quest manager the result is 0 as well, which OnUpdate shows as a full bar and
  // "(MAX)".
  if (quests)
    for (const auto& level : quests->Levels())
      if (level.level == quests->playerLevel) return level.trialRequiredExp;
  return 0;
}

void PlayerCurrencyUI::OnUpdate() {
  const NetIdentity* player = LocalPlayer();
  const auto* purse = player ? player->Get<PlayerCurrency>() : nullptr;
  if (!purse) return;
  if (goldText) goldText->SetText(FormatGrouped(purse->gold));
  if (pearlsText) pearlsText->SetText(FormatGrouped(purse->pearls));

  const int required = RequiredExp(player->Get<QuestManager>());
  const std::string goal = required > 0 ? Concat(" / ", FormatGrouped(required)) : " (MAX)";
  if (expText) expText->SetText(FormatGrouped(purse->exp) + goal);

  // Looked for again on each update until it is found, then kept.
  if (!expBar)
    if (Object* frame = GetWorld().FindActive("Exp"))
      if (Object* picture = frame->Child("expimage")) expBar = FillBar::On(*picture);
  // 250 of 1,000 points fill a quarter. With nothing required the bar is full, and the division by
  // 0 is avoided.
  if (expBar) expBar->Show(required > 0 ? float(purse->exp) / float(required) : 1, expColor);
}
