#pragma once
#include <string>
#include <vector>

#include "engine/draw/sprite.h"
#include "net/net_call.h"
#include "net/synced.h"
#include "npc/loot.h"
#include "npc/sinking_look.h"
#include "world/map_followers.h"

class Connection;

// An animal of the sea, which players hunt with harpoons. It stays where it is and never fights
// back, pays all who helped to kill it, and returns somewhere else on its map. Who creates one sets
// its values before it is spawned.
class AnimalEntity : public NetComponent, public MapResident {
 public:
  Synced<std::string> animalName{this, "Whale"};
  Synced<std::string> mapId{this};
  Synced<int> hp{this, 500}, maxHp{this, 500};
  Synced<int> selectedSpawnSpriteIndex{this, -1, &AnimalEntity::OnSpriteChosen};
  Synced<bool> isDead{this, false, &AnimalEntity::OnDeadChanged};

  // On the server.
  int minGoldReward = 0, maxGoldReward = 0, minExpReward = 0, maxExpReward = 0;
  float respawnTime = 60;  // seconds with players on the map
  float combatPauseDuration = 7;
  void ServerChooseRandomSpawnSprite();

  void TakeDamage(int damage, Connection& attacker);
  bool IsInCombat() const;  // somebody has just hit it
  void ServerTickAnimal(float seconds);

  const std::string& HomeMapId() const override { return mapId; }
  void ClientSetVisibleForMap(bool visible) override { look.SetVisibleForMap(visible); }

  void Fields(FieldVisitor& field) override;
  void OnServerStart() override;
  void OnServerStop() override;
  void OnClientStart() override { look.OnClientStart(mapId); }

 private:
  void Die(Connection& killer);
  void Respawn();

  void OnSpriteChosen(const int& before, const int& now);
  void OnDeadChanged(const bool&, const bool& now) { look.OnDeadChanged(now); }
  void ShowDamage(int damage);
  void ShowReward(int gold, int exp, bool isKiller);
  void ShowSinking();
  void ShowRespawn(Vec3 place);

  ToObservers<int> RpcShowDamageOnAnimal{this, &AnimalEntity::ShowDamage};
  ToObservers<> RpcSinkAnimal{this, &AnimalEntity::ShowSinking};
  ToObservers<Vec3> RpcRespawnAnimal{this, &AnimalEntity::ShowRespawn};
  ToClient<int, int, bool> TargetShowReward{this, &AnimalEntity::ShowReward};

  DamageShares damage;
  double lastHitTime = -INFINITY;
  float respawnTimer = 0;

  std::vector<Sprite> spawnSprites;                               // one of them is its picture
  SinkingLook look{*this, {"Body", "AnimalWaterOverlay"}, 0.7f};  // on a client
};
