#pragma once
#include <functional>
#include <optional>
#include <string>
#include <unordered_map>

#include "npc/npc_ship_spawner.h"
#include "persistence/player_load.h"
#include "world/calm_countdown.h"

class Connection;
class NetIdentity;
struct TropicalStateMessage;

// The event on the map TropicalMap. Players come with a ticket and go when they like, each time
// after a countdown, and return to where they were. Pirates sunk there are counted: enough of them
// call the boss.
class ServerTropicalSystem final : public Component {
 public:
  static constexpr char mapId[] = "TropicalMap";
  static constexpr int killTarget = 75;

  static ServerTropicalSystem* Instance();  // none without a server

  // Takes the player there after a countdown, then calls back; a countdown that is broken off never
  // does. False if it can't begin.
  bool RequestEnter(Connection& client, std::function<void()> onFinishSuccess);
  // Takes a player who is there back at once. False if he isn't, or waits for his respawn.
  bool SendBack(Connection& client);
  // The same for one who logs in after his ship has left the world.
  void SendBack(PlayerLoadResult& player);

  std::optional<MapPlace> TryGetPreviousMapForRespawn(const Connection& client) const;
  void OnPlayerRespawnedOutOfTropical(const Connection& client);

  void OnTropicalNpcKilled(Vec3 deathPosition);
  void OnTropicalBossKilled();

  void Fields(FieldVisitor& field) override;
  void OnStart() override;

 private:
  void OnLeaveRequest(Connection& client);
  void OnCancel(Connection& client);
  bool CountDown(Connection& client, uint8_t kind, CalmCountdown::Leave leave);
  void Enter(Connection& client);
  void ForgetWayBack(int playerId);
  bool IsBossAfloat() const;
  void SpawnBoss(Vec3 wreck);
  TropicalStateMessage StateFor(bool isInside) const;

  float enterRequestCooldown = 1.5f, leaveRequestCooldown = 1.5f;  // seconds
  float tropicalSpawnRadius = 50;
  NpcType bossType{.npcName = "Tropical Leviathan",
                   .hp = 1'500'000,
                   .gold = 0,
                   .pearls = 5000,
                   .exp = 50'000,
                   .npcDamage = 250,
                   .npcMinDamage = 0,
                   .npcMaxDamage = 0,
                   .npcAttackCooldown = 3,
                   .npcAttackRange = 8};

  CalmCountdown countdown{*this};
  std::unordered_map<int, MapPlace> waysBack;  // by player
  int killCount = 0;
  Ref<NpcShip> boss;
};
