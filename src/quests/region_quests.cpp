/*
 * Generates the quests of levels 2 to 10 from a table of names and stories plus formulas that grow
 * with the level. RegionQuests calls QuestsOf for each level, which sets objectives and rewards
 * and passes them through Tell to add ids, texts, maps and captains. Each level gets three quests
 * that unlock one after the other, and a trial if its region has one. The result is in the form
 * that QuestTable takes, which later adds the levels and trial marks to the quests themselves.
 */
#include "quests/region_quests.h"

#include "engine/text.h"

namespace {
struct Tale {
  const char *title, *story;
};
// QuestsOf unpacks this by position, so a change in the order of the members must be made there
// too.
struct Region {
  const char* targetNpcName;
  const char* captains[2];  // on its first and its second map
  Tale tales[3], trial;
};

// The row is the level minus 2, so the first belongs to level 2 and the ninth to level 10. Adding
// or removing a row means changing the loop in RegionQuests as well. The last row leaves out its
// trial, whose title is then null.
constexpr Region regions[] = {
    {.targetNpcName = "Gull Raiders",
     .captains = {"Maud Kestrel", "Tobias Wrack"},
     .tales = {{"Songs of the Deep",
                "\"The orcas drive wrecks onto our shore. Thin them out and save the cargo.\""},
               {"Gull Hunt",
                "\"The Gull Raiders rob every boat that fishes here. Clip their "
                "wings.\""},
               {"A Quiet Night", "\"I want one night without cannon fire. See to it.\""}},
     .trial = {"★ Trial of the Deckhand ★",
               "\"Calm water makes no sailor. Show me what you do in a storm.\""}},
    {.targetNpcName = "Ironhook Corsairs",
     .captains = {"Isolde Thorne", "Bram Oakum"},
     .tales = {{"Rust and Bones",
                "\"Ironhook feeds the beasts so that they guard his bay. Empty it.\""},
               {"Blunt the Hook",
                "\"His corsairs wear iron hooks. Bring me enough for an anchor chain.\""},
               {"Hammer and Anvil", "\"Iron bends if you strike it long enough. So strike.\""}},
     .trial = {"★ Trial of the Helmsman ★",
               "\"A good helmsman feels the wind before it turns. What do you feel?\""}},
    {.targetNpcName = "Saltfang Reavers",
     .captains = {"Nan Saltmarsh", "Corvin Hale"},
     .tales = {{"Salt in the Wound", "\"Salt preserves meat, and grudges. I have both.\""},
               {"Pull Their Teeth", "\"The Reavers bite whoever sleeps. Don't sleep.\""},
               {"No Quarter", "\"They burned my first ship. Pay them back, plank by plank.\""}},
     .trial = {"★ Trial of the Gunner ★", "\"Anyone can light a fuse. I need someone who hits.\""}},
    {.targetNpcName = "Ashen Privateers",
     .captains = {"Seraphine Cole", "Ezra Cinderby"},
     .tales = {{"Ashes on the Tide",
                "\"When ash drifts in, the beasts go mad. Stop them before they tear our nets.\""},
               {"Letters of Marque",
                "\"The privateers carry papers from a dead king. Tear them up.\""},
               {"Burn the Ledger",
                "\"Lady Ash keeps a list of captains to sink. I'm on it. So are you.\""}},
     .trial = {"★ Trial of the Privateer ★",
               "\"Half the way is behind you. The other half bites.\""}},
    {.targetNpcName = "Stormcrow Fleet",
     .captains = {"Rook Marrable", "Hattie Squall"},
     .tales = {{"Before the Storm",
                "\"The beasts flee and the gulls are silent. Something is coming.\""},
               {"Crow's Nest",
                "\"The Stormcrows always see you first. Let them wish they hadn't.\""},
               {"Thunder Answers", "\"They hide behind thunder. Be louder.\""}},
     .trial = {"★ Trial of the Storm ★",
               "\"I tied myself to the mast for this one. You will stand.\""}},
    {.targetNpcName = "Gravetide Marauders",
     .captains = {"Silas Grey", "Ottilie Barrow"},
     .tales = {{"What the Tide Returns",
                "\"The tide brings back what we buried. Send it down again.\""},
               {"Grave Robbers",
                "\"The Marauders dig where sailors rest. Give them graves of their own.\""},
               {"Last Rites",
                "\"I have prayed for them long enough. Now you speak, with cannons.\""}},
     .trial = {"★ Trial of the Drowned ★", "\"The drowned are watching. Don't join them.\""}},
    {.targetNpcName = "Embermast Raiders",
     .captains = {"Jory Flintlock", "Vesper Lund"},
     .tales = {{"Sparks at Sea", "\"Burning masts drive the beasts toward us. Clear the way.\""},
               {"Put Out the Fire",
                "\"You know an Embermast ship by its glow. So hunt at night.\""},
               {"Smoke and Cinders", "\"Leave nothing of them that still glows.\""}},
     .trial = {"★ Trial of Fire ★",
               "\"Gold melts, courage doesn't. Let's see what you are made of.\""}},
    {.targetNpcName = "Abyss Wardens",
     .captains = {"Ambrose Fathom", "Ondine Pell"},
     .tales = {{"The Sea Has No Floor",
                "\"I dropped a line here once. It never touched the ground.\""},
               {"Jailers of the Deep", "\"The Wardens let nobody pass. You are not nobody.\""},
               {"Break the Seal", "\"Whatever they guard, they fear it. Break through.\""}},
     .trial = {"★ Trial of the Abyss ★",
               "\"Beyond this water there are no charts. Earn the right to draw them.\""}},
    {.targetNpcName = "Nameless Fleet",
     .captains = {"Wren Lastlight", "Cassian Vane"},
     .tales =
         {{"The Edge of the Map", "\"Out here even the beasts are lost. Show them the way down.\""},
          {"Names for the Nameless", "\"They gave up their names to be feared. Teach them fear.\""},
          {"Legend", "\"Someday they will sing of this battle. Make sure the song is long.\""}}},
};

// Taken on the region's map `from`, where alone it counts, and handed in on its map `to`.
QuestData Tell(int level, int from, int to, const char* name, const Tale& tale, QuestData quest) {
  // The level must be from 2 to 10, or this reads outside the table.
  const auto& captains = regions[level - 2].captains;
  // Maps are named by level and number, so level 3 and number 2 give "3-2".
  const auto map = [&](int number) { return Concat(level, '-', number); };
  const auto portrait = [&](int number) { return Concat("iconsmap/pirati", map(number), "img"); };
  // The second quest of level 3 becomes "quest_3_2", and its trial "quest_3_test". Prerequisites
  // refer to these ids, so they must stay unique.
  quest.questId = Concat("quest_", level, '_', name);
  quest.questTitle = tale.title;
  quest.storyText = tale.story;
  quest.takeMapId = quest.objectiveMapId = map(from);
  // Maps count from 1, the captains from 0.
  quest.captainName = captains[from - 1];
  quest.captainImageResource = portrait(from);
  // If both maps are the same, HasDeliverLocation is false and the quest goes back to the captain
  // who gave it, although the delivery fields are filled.
  quest.deliverMapId = map(to);
  quest.deliverCaptainName = captains[to - 1];
  quest.deliverCaptainImageResource = portrait(to);
  return quest;
}

QuestLevelData QuestsOf(int level) {
  static constexpr char beast[] = "5_iconship_bmpref0", pirate[] = "pirat/pirate",
                        treasure[] = "glitters/1";
  const auto& [pirates, captains, tales, trial] = regions[level - 2];
  QuestLevelData made{.level = level};
  // The quests lead from map 1 to 2, back from 2 to 1, and then stay on 1. On level 2 the first
  // asks for 6 Orcas and 4 glitter and gives 60000 gold; the second asks for 6 of the region's
  // pirates and 3 Serena; the third for 5 Trankus and 60000 damage to the pirates. Names of
  // targets must match those reported with kills and damage exactly, or nothing counts.
  made.quests = {Tell(level, 1, 2, "1", tales[0],
                      {.targetNpcName = "Orcas",
                       .targetIconResource = beast,
                       .requiredKills = level + 4,
                       .collectTargetName = "glitter",
                       .collectIconResource = treasure,
                       .requiredCollects = level + 2,
                       .goldReward = 30000 * level,
                       .pearlsReward = 5000 * level,
                       .expReward = 2500 * level,
                       .rewardAmmoId = "ammo_flares",
                       .rewardAmmoQuantity = 5000}),
                 Tell(level, 2, 1, "2", tales[1],
                      {.targetNpcName = pirates,
                       .targetIconResource = pirate,
                       .requiredKills = level + 4,
                       .targetNpcName2 = "Serena",
                       .targetIconResource2 = beast,
                       .requiredKills2 = level + 1,
                       .goldReward = 70000 * level,
                       .pearlsReward = 12000 * level,
                       .expReward = 3500 * level,
                       .rewardAmmoId = "ammo_explosive",
                       .rewardAmmoQuantity = 5000}),
                 Tell(level, 1, 1, "3", tales[2],
                      {.targetNpcName = "Trankus",
                       .targetIconResource = beast,
                       .requiredKills = level + 3,
                       .damageTargetNpcName = pirates,
                       .requiredDamage = 30000 * level,
                       .goldReward = 100000 * level,
                       .pearlsReward = 15000 * level,
                       .expReward = 4000 * level})};
  // Starts at the second quest, so the first has no prerequisite: quest_2_2 needs quest_2_1, and
  // quest_2_3 needs quest_2_2. This has to follow Tell, which makes the ids.
  for (size_t i = 1; i < made.quests.size(); ++i)
    made.quests[i].prerequisiteQuestId = made.quests[i - 1].questId;
  // Without a title the trial keeps its empty id, by which QuestTable knows to leave it out.
  if (!trial.title) return made;
  // Grows faster than the level: 85500 for level 2, but 1282500 for level 9. QuestTable copies it
  // into the trial.
  made.trialRequiredExp = 14250 * level * (level + 1);
  // The trial combines both kill objectives with collecting. On level 2 that is 6 Trankus, 4
  // pirates and 11 glitter, all on the first map, with the reward waiting on the second.
  made.trial = Tell(level, 1, 2, "test", trial,
                    {.targetNpcName = "Trankus",
                     .targetIconResource = beast,
                     .requiredKills = level + 4,
                     .targetNpcName2 = pirates,
                     .targetIconResource2 = pirate,
                     .requiredKills2 = level + 2,
                     .collectTargetName = "glitter",
                     .collectIconResource = treasure,
                     .requiredCollects = level + 9,
                     .goldReward = 200000 * level,
                     .pearlsReward = 20000 * level,
                     .expReward = 5000 * level,
                     .rewardAmmoId = "ammo_explosive",
                     .rewardAmmoQuantity = 10000});
  return made;
}
}  // namespace

std::vector<QuestLevelData> RegionQuests() {
  std::vector<QuestLevelData> levels;
  // In rising order, because QuestTable numbers the quests in the order in which they come. Level
  // 1 gets none here.
  for (int level = 2; level <= 10; ++level) levels.push_back(QuestsOf(level));
  return levels;
}
