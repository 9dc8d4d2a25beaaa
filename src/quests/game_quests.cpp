/*
 * Builds the quest table that a QuestManager works with. Texts, targets and rewards stand in
 * designated initializers, From and FromTo add the captains, and the default constructor of
 * QuestTable joins the first level, the levels from RegionQuests and the daily quests. Progress
 * and commands refer to a quest by its place and saved data by its id, so a changed order shifts
 * what an index means, and a changed id cuts the tie to what is stored. The initializers must
 * follow the order of QuestData's members, as C++20 demands.
 */
#include "quests/quest_table.h"
#include "quests/region_quests.h"

// The quests that the game comes with.

static constexpr char seaIcon[] = "5_iconship_bmpref0", pirateIcon[] = "pirat/pirate",
                      glitterIcon[] = "glitters/1", tropicalIcon[] = "iconsmap/PirateTropical";

struct Captain {
  const char *mapId, *name, *picture;
};
static constexpr Captain arion{"1-1", "Captain Arion Flint", "iconsmap/pirati1-1img"};
static constexpr Captain ned{"1-2", "Tarry Ned Crowse", "iconsmap/pirati1-2img"};
static constexpr Captain tropical{"TropicalMap", "PiratiTropical", ""};

// Fills in the giver and leaves the deliver fields as they came. quest_1_3 and quest_1_5 use it
// alone and name no separate taker.
static QuestData From(const Captain& giver, QuestData quest) {
  quest.takeMapId = giver.mapId;
  quest.captainName = giver.name;
  quest.captainImageResource = giver.picture;
  return quest;
}
// Sets the taker, then lets From set the giver. quest_1_1 is taken from Arion on 1-1 and handed in
// to Ned on 1-2; quest_1_2 leads back.
static QuestData FromTo(const Captain& giver, const Captain& taker, QuestData quest) {
  quest.deliverMapId = taker.mapId;
  quest.deliverCaptainName = taker.name;
  quest.deliverCaptainImageResource = taker.picture;
  return From(giver, std::move(quest));
}

// Five quests in a chain, and the trial of the level. Each quest after the first names the one
// before it as its prerequisite, and QuestManager looks that up by id. An id it can't find counts
// as no prerequisite, so the spelling has to match exactly.
static QuestLevelData FirstLevel() {
  QuestLevelData level;
  level.level = 1;
  // The five quests below grant 1000 + 1500 + 2000 + 2500 + 3000 = 10000 EXP, 18500 less than
  // this, so they alone don't bring a new player this far.
  level.trialRequiredExp = 28500;
  level.quests = {
      FromTo(arion, ned,
             {.questId = "quest_1_1",
              .questTitle = "First Blood",
              .questDescription = "The sea is no longer calm. Prove you can survive.",
              .storyText = "\"The sea is no longer calm. Prove you can survive.\"",
              .targetNpcName = "Orcas",
              .targetIconResource = seaIcon,
              .requiredKills = 5,
              .collectTargetName = "glitter",
              .collectIconResource = glitterIcon,
              .requiredCollects = 3,
              .goldReward = 10000,
              .expReward = 1000,
              .rewardAmmoId = "ammo_flares",
              .rewardAmmoQuantity = 5000}),
      FromTo(ned, arion,
             {.questId = "quest_1_2",
              .questTitle = "Into Dangerous Waters",
              .questDescription = "You've got courage... but can you handle real danger?",
              .storyText = "\"You've got courage... but can you handle real danger?\"",
              .prerequisiteQuestId = "quest_1_1",
              .targetNpcName = "Serena",
              .targetIconResource = seaIcon,
              .requiredKills = 6,
              .collectTargetName = "glitter",
              .collectIconResource = glitterIcon,
              .requiredCollects = 5,
              .goldReward = 20000,
              .expReward = 1500,
              .rewardAmmoId = "ammo_explosive",
              .rewardAmmoQuantity = 5000}),
      From(arion, {.questId = "quest_1_3",
                   .questTitle = "Heavy Waters",
                   .questDescription = "Something big is moving beneath the surface…",
                   .storyText = "\"Something big is moving beneath the surface…\"",
                   .prerequisiteQuestId = "quest_1_2",
                   .targetNpcName = "Trankus",
                   .targetIconResource = seaIcon,
                   .requiredKills = 4,
                   .targetNpcName2 = "Orcas",
                   .targetIconResource2 = seaIcon,
                   .requiredKills2 = 3,
                   .goldReward = 100000,
                   .pearlsReward = 10000,
                   .expReward = 2000}),
      FromTo(ned, ned,
             {.questId = "quest_1_4",
              .questTitle = "Pirate Threat",
              .questDescription = "Now you're not just fighting beasts… you're fighting pirates.",
              .storyText = "\"Now you're not just fighting beasts… you're fighting pirates.\"",
              .prerequisiteQuestId = "quest_1_3",
              .targetNpcName = "Coalbrow's Pirates",
              .targetIconResource = pirateIcon,
              .requiredKills = 5,
              .targetNpcName2 = "Serena",
              .targetIconResource2 = seaIcon,
              .requiredKills2 = 2,
              .goldReward = 70000,
              .pearlsReward = 12000,
              .expReward = 2500}),
      From(ned, {.questId = "quest_1_5",
                 .questTitle = "Hunter of the Sea",
                 .questDescription = "You're becoming useful… let's see if you're worthy.",
                 .storyText = "\"You're becoming useful… let's see if you're worthy.\"",
                 .prerequisiteQuestId = "quest_1_4",
                 .targetNpcName = "Trankus",
                 .targetIconResource = seaIcon,
                 .requiredKills = 3,
                 .collectTargetName = "glitter",
                 .collectIconResource = glitterIcon,
                 .requiredCollects = 8,
                 .pearlsReward = 10000,
                 .expReward = 3000,
                 .rewardAmmoId = "ammo_flares",
                 .rewardAmmoQuantity = 10000})};
  // Without a prerequisite, because QuestManager opens a trial by a rule of its own: the level's
  // normal quests and all earlier trials rewarded, and enough EXP.
  level.trial = FromTo(
      arion, ned,
      {.questId = "quest_1_test",
       .questTitle = "★ Trial of the Rookie ★",
       .questDescription = "Prove you're ready for deeper waters. Only EXP matters.",
       .storyText = "\"The sea tests all who dare to sail. Show me you're worthy of Level 2.\"",
       .targetNpcName = "Trankus",
       .targetIconResource = seaIcon,
       .requiredKills = 5,
       .targetNpcName2 = "Coalbrow's Pirates",
       .targetIconResource2 = pirateIcon,
       .requiredKills2 = 3,
       .collectTargetName = "glitter",
       .collectIconResource = glitterIcon,
       .requiredCollects = 10,
       .goldReward = 200000,
       .pearlsReward = 20000,
       .expReward = 5000,
       .rewardAmmoId = "ammo_explosive",
       .rewardAmmoQuantity = 10000});
  return level;
}

// These need no prerequisite: for a daily quest IsQuestUnlocked looks only at the player's level
// and at whether it is already rewarded. objectiveMapId repeats the captain's map as a literal, so
// a new name for that map has to go into both places.
static std::vector<QuestData> DailyQuests() {
  return {FromTo(tropical, tropical,
                 {.questId = "daily_tropical_1",
                  .questTitle = "Tropical Hunt",
                  .questDescription = "Defeat PiratiTropical inside TropicalMap.",
                  .storyText = "\"Keep the tropical waters clear.\"",
                  .targetNpcName = "PiratiTropical",
                  .targetIconResource = tropicalIcon,
                  .requiredKills = 15,
                  .objectiveMapId = "TropicalMap",
                  .goldReward = 120000,
                  .pearlsReward = 2000,
                  .expReward = 3000}),
          FromTo(tropical, tropical,
                 {.questId = "daily_tropical_2",
                  .questTitle = "Tropical Boss Breaker",
                  .questDescription = "Deal 1,000,000 damage inside TropicalMap.",
                  .storyText = "\"Show me your firepower in tropical waters.\"",
                  .targetIconResource = tropicalIcon,
                  .damageTargetNpcName = "Tropical Leviathan",
                  .requiredDamage = 1000000,
                  .objectiveMapId = "TropicalMap",
                  .goldReward = 100000,
                  .pearlsReward = 1500,
                  .expReward = 2500})};
}

QuestTable::QuestTable() {
  // Built at the first call and kept, then copied into each table made this way. The lambda uses
  // the constructor with two arguments; the default one would come back to this static while it is
  // still being initialized.
  static const QuestTable own = [] {
    auto levels = RegionQuests();
    // In front, so that the first level comes before the region levels: place in the table decides
    // which quests must be rewarded earlier.
    levels.insert(levels.begin(), FirstLevel());
    return QuestTable(std::move(levels), DailyQuests());
  }();
  *this = own;
}
