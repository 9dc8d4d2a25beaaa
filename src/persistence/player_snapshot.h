#pragma once
#include <memory>
#include <vector>

#include "engine/component.h"

struct Goods;
struct OpenDeal;
struct PlayerSavePayload;
struct PlayerState;
struct PlayerSums;

// How a player object and the database find each other, without knowing each other's classes.
//
// Every component with values that last implements SavedPart and writes its own into the snapshot:
//
//   class PlayerElite : public NetComponent, public SavedPart {
//     void AddTo(PlayerSavePayload& player) const override { player.wornElite = wornElite; ... }
//
// It runs on the main thread for each save, so it only copies. What no component fills in stays as
// a new player has it; an empty map, ammunition or harpoon leaves the stored one.
//
//   ShipRouteMove        bpMedalVisible, earlyPirateBadgeVisible
//   MapZoneManager       mapId, posX, posY: where the ship is, or for a dead one where it sank
//   PlayerHealth         hp
//   PlayerCurrency       gold, pearls, exp (it is also the Purse)
//   PlayerInventory      the ten item lists, pirates, premium, gunpowder and armour
//   PlayerElite          ownedElites, equippedElite, elitePoints, wornElite
//   QuestManager         questData, playerLevel
//   NpcClickAttack, HarpoonAttackSystem, SeersVisionAbility    selectedAmmo, selectedHarpoon,
//                                                              seerVisionRemaining
class SavedPart {
 public:
  virtual void AddTo(PlayerSavePayload& player) const = 0;
  // Whether some of these goods are among its values, which it takes over after a deal in them.
  // What comes back to a player who had paid it is no gain.
  virtual bool Keeps(const Goods&) const { return false; }
  virtual void TakeOver(const PlayerState&, bool /*isGain*/) {}

 protected:
  ~SavedPart() = default;
};

// Who changes such a value calls this: the player is saved within the next 15 seconds, as it is
// then.
void MarkDirty(Object& player);

// The component that holds a player's gold, pearls and experience. Only DatabaseManager pays into
// it this way; everybody else grants through DatabaseManager::AddPlayerRewardAsync.
class Purse {
 public:
  virtual void Receive(int gold, int pearls, int exp) = 0;

 protected:
  ~Purse() = default;
};

// Whose stored state a player object stands for, and whether it has all of it yet. DatabaseManager
// adds it at a login and sets the mark at its end.
class StoredPlayer : public Component {
 public:
  int playerId = 0;
  bool isApplied = false;
  std::vector<SavedPart*> parts;                     // all of the object, once it is applied
  bool isDirty = false;                              // changed since its last snapshot
  std::vector<std::shared_ptr<OpenDeal>> openDeals;  // it has paid, and waits for the outcome
};

// False between a login and the end of its loading. Until then nothing may save, pay or charge the
// object, and the server takes no orders from its client. An object without a stored state is
// always ready.
bool HasItsStoredState(const Object& player);

// All that is to be saved of a player now. None if a part of him fails, which is logged.
std::shared_ptr<PlayerSavePayload> TakeSnapshot(const StoredPlayer& player,
                                                const PlayerSums& granted);
