#pragma once
#include "market/elite_def.h"
#include "net/synced.h"
#include "net/synced_list.h"
#include "persistence/player_snapshot.h"
#include "player/elite_sprite_set.h"

// The ships that a player owns: one gives the stats, one the look, which may be the same. Everybody
// owns the starter ship, level 99, without its being listed. Elite points are earned in fights and
// unlock ships. Who changes something for a request marks the player dirty.
class PlayerElite final : public NetComponent, public SavedPart {
 public:
  Synced<int> equippedElite{this};                                   // 0 = the starter ship's stats
  Synced<int> wornElite{this, 0, &PlayerElite::OnWornEliteChanged};  // 0 = as equipped
  Synced<int> elitePoints{this};
  SyncedList<int> ownedElites{this};

  bool OwnsElite(int level) const;
  int GetVisualEliteLevel() const { return wornElite > 0 ? wornElite : equippedElite; }

  static EliteSpriteSet LoadSpriteSet(int level);  // empty for 0

  // What the equipped ship gives.
  int GetTotalHp() const;
  float GetAttackDamageBonus() const;  // percent
  int GetCannonCapacity() const;
  float GetSpeedMultiplier() const;

  // On the server. Ships that the player doesn't own are refused without a word.
  void SetEquippedElite(int level);  // a design is worn instead
  void SetWornElite(int level);
  void UnlockElite(int level);
  void AddElitePoints(int amount);  // and unlocks what they now suffice for
  void RemoveElitePoints(int amount);

  void Apply(const PlayerState& stored);
  void AddTo(PlayerSavePayload& player) const override;
  bool Keeps(const Goods& goods) const override;
  void TakeOver(const PlayerState& player, bool) override { Apply(player); }

  void Fields(FieldVisitor& field) override;
  void OnServerStart() override;
  void OnClientStart() override;

 private:
  const EliteDef* GetEquippedStatDef() const;
  void UnlockWhatPointsSufficeFor();
  bool IsStillOwned(int level) const;
  void OnWornEliteChanged(const int&, const int&) { ShowLook(); }
  void ShowLook();

  std::vector<EliteDef> eliteDefs;
  bool enforceEliteOwnershipByPointsOnLoad = true;
};
