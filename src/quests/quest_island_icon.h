#pragma once
#include "engine/component.h"
#include "engine/cooldown.h"
#include "engine/vector.h"

class QuestManager;
class QuestNpcUI;
class SpriteRenderer;

// The hut of a quest giver on the shore of an island. It is grey while it has nothing for the own
// player or he is too far away, and a sign beside it shows what he can do there.
class QuestIslandIcon : public Component {
 public:
  std::string mapId = "1-1";
  float activationDistance = 4;  // within which a player may talk to the giver

  bool IsInReachOf(const Object& player) const;
  // Whether a click there is meant for the giver: on his hut, or on the sign of one in reach.
  bool IsAt(Vec2 place) const;
  bool IsSignAt(Vec2 place) const;  // one that can be seen

  // As if the hut itself were clicked: opens the dialog, or tells why not. True, because the click
  // is used up.
  bool TryHandleClickFromWorldInput();

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;

 private:
  enum class Sign { Nothing, HandInElsewhere, HandInHereLater, ActNow };  // the most urgent last

  void Refresh();
  void ShowSign(Sign sign);
  Sign SignFor(const QuestManager& quests, int questIndex) const;

  Color inRangeColor, outOfRangeColor{0.55f, 0.55f, 0.55f};
  double nextRefresh = 0;
  bool isInRange = false;
  Cooldown clicks;
  SpriteRenderer *hut = nullptr, *signpost = nullptr;
  Sign shownSign = Sign::Nothing;
  Ref<QuestNpcUI> dialog;
};
