#pragma once
#include "net/synced.h"
#include "persistence/player_snapshot.h"

// A player's gold, pearls and experience. The server changes them; only the player's own client
// sees a copy. What is paid for is taken with RemoveGold and RemovePearls, after a look at the
// balance. What a player earns comes through DatabaseManager::AddPlayerRewardAsync.
class PlayerCurrency final : public NetComponent, public SavedPart, public Purse {
 public:
  Synced<int> gold{this}, pearls{this}, exp{this};

  void RemoveGold(int amount);  // down to 0
  void RemovePearls(int amount);
  void Receive(int gold, int pearls, int exp) override;

  // When the server last did something that may change a player suddenly, on its clock. Whoever
  // looks for cheaters accepts that.
  double lastLegitimateRewardTime = 0, lastLegitimateExpTime = 0;
  double lastLegitimateTeleportTime = 0, lastSpeedBoostActivationTime = 0;

  void Apply(const PlayerState& stored);
  void AddTo(PlayerSavePayload& player) const override;
  bool Keeps(const Goods& goods) const override;
  void TakeOver(const PlayerState& player, bool isGain) override;
  void OnCreate() override { syncToOwnerOnly = true; }

 private:
  void Change(int gold, int pearls, int exp, bool isGain);
  void ReportGain(const char* currency, int amount, int balance) const;
};
