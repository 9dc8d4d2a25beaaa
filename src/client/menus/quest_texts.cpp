/*
 * Builds the quest texts and finds the captain pictures that the quest windows use. Objectives
 * asks the quest which kinds of objective it has and writes a line for each, coloured once the
 * progress reaches the required amount. Names and numbers pass through AsWritten before the whole
 * English phrase goes to the translation.
 */
#include "client/menus/quest_texts.h"

#include "client/shell/localization_manager.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "quests/quest_manager.h"

static std::string T(std::string_view english) { return LocalizationManager::T(english); }

std::string QuestTexts::Coloured(const char* color, std::string_view text) {
  return Concat("<color=", color, ">", text, "</color>");
}

std::string QuestTexts::Objectives(const QuestData& quest, const QuestProgress& progress) {
  std::string lines;
  // The line break goes before every line but the first, so the text never ends in one. A quest
  // without objectives gives an empty string.
  const auto add = [&](const std::string& line, bool isFull) {
    if (!lines.empty()) lines += '\n';
    lines += isFull ? Coloured(green, line) : line;
  };
  // For 3 done of 10 and the name "Shark" this gives "10 x Shark (3/10)".
  const auto count = [](int done, int required, const std::string& what) {
    return Concat(required, " x ", what, " (", done, "/", required, ")");
  };
  if (quest.HasKillObjective())
    add(T("Defeat " + AsWritten(count(progress.kills, quest.requiredKills, quest.targetNpcName))),
        progress.kills >= quest.requiredKills);
  if (quest.HasKillObjective2())
    add(T("Defeat " +
          AsWritten(count(progress.kills2, quest.requiredKills2, quest.targetNpcName2))),
        progress.kills2 >= quest.requiredKills2);
  if (quest.HasCollectObjective()) {
    // Only this target name has a translation of its own; others are inserted as the quest gives
    // them.
    const bool isGlitter = quest.collectTargetName == "glitter";
    const std::string what = isGlitter ? T("Glitters") : quest.collectTargetName;
    add(T("Collect " + AsWritten(count(progress.collects, quest.requiredCollects, what))),
        progress.collects >= quest.requiredCollects);
  }
  if (quest.HasDamageObjective()) {
    // Damage doesn't use count, because its figures are grouped and the required amount isn't
    // repeated before the name.
    const std::string what = Concat(quest.damageTargetNpcName, " (", FormatGrouped(progress.damage),
                                    "/", FormatGrouped(quest.requiredDamage), ")");
    add(T("Damage " + AsWritten(what)), progress.damage >= quest.requiredDamage);
  }
  return lines;
}

Sprite QuestTexts::Captain(const std::string& mapId, const std::string& otherPath) {
  // Map "3" looks for "iconsmap/pirati3img"; an empty sprite leads to the other path.
  const Sprite own = Sprites::Load("iconsmap/pirati" + mapId + "img");
  return own ? own : Sprites::Load(otherPath);
}
