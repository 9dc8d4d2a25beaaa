#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "engine/component.h"
#include "engine/cooldown.h"
#include "protocol/ranking_messages.h"
#include "rankings/standings.h"

// Ranks all players by what they have done, in seven lists and by their total. It reads the
// players' deeds once a minute and answers everybody from that; the lists change every half hour.
class HallOfFameSystem : public Component {
 public:
  static int GetMedalForRank(int rank);  // 18 for the first, 0 for none

  void LoadPlayerMedal(int playerId);  // and shows it on the ship

  void OnStart() override;
  void OnUpdate() override;

 private:
  void ReadStandings();
  void Receive(std::shared_ptr<const Standings> standings);

  // Later if he is so new that his deeds have to be read first.
  void WithPlayer(int playerId, std::function<void(const RankedPlayer&)> use);
  int RankOf(const RankedPlayer& player) const;
  HallOfFameMyRankResponseMessage RankReply(const RankedPlayer& player);
  HallOfFameResponseMessage ListReply(int category, int playerId) const;

  BestRank BestOf(const RankedPlayer& player, int rankNow);
  void SaveBestRanks();

  std::shared_ptr<const Standings> latest, listed;
  double nextRead = 0, nextLists = 0;
  bool isReading = false;

  std::map<int, BestRank> bestRanks, unsavedBestRanks;  // by player; reached since the start
  Cooldown savingBestRanks;
};
