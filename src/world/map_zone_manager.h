#pragma once
#include <string>

#include "engine/digest.h"
#include "net/net_call.h"
#include "net/synced.h"
#include "persistence/player_snapshot.h"
#include "world/map_followers.h"
#include "world/zone_def.h"

class BoxCollider;

// On which sea map a player's ship is, and how it gets to another: its owner jumps at the map's
// edge, or the server puts it somewhere. Only the server decides; the owner's client then shows the
// new map. Players see only what is on their own map.
class MapZoneManager final : public NetComponent, public MapResident, public SavedPart {
 public:
  Synced<std::string> currentMapId{this, "1-1", &MapZoneManager::OnMapIdChanged};
  std::string deathZoneId = "Revor";  // where the sunk wait

  // Maps on which players can't hurt each other. Nobody may flee there from a fight.
  static constexpr double jumpLockAfterDamage = 6;  // seconds
  static bool IsPveMapId(const std::string& mapId);
  // The visibility group of all that is on a map.
  static Guid MapIdToGuid(const std::string& mapId);
  static int GetRequiredLevelForMap(const std::string& mapId);
  // The box whose edges are the map's edges, or none.
  static BoxCollider* GetMapBounds(const std::string& zoneId);
  // Not at the edge. (0, 0), which stands for the middle, on a map without bounds.
  static Vec2 RandomPlaceOn(const std::string& mapId);

  const ZoneDef* FindZone(const std::string& zoneId) const;
  bool IsSameOrNeighborMap(const std::string& sourceMapId) const;
  bool IsInDeathZone() const;
  int PlayerLevel() const;

  // On the server. Each takes the ship to the nearest free water. (0, 0) stands for where the ship
  // is in ServerSetMap, for the middle of the map in ServerTeleportToMap.
  void ServerSetMap(const std::string& mapId, float posX, float posY);
  void ServerTeleportToMap(const std::string& mapId, float posX, float posY);  // and saves it
  void ServerTeleportToRevor();
  Vec3 GetSafeSpawnPositionInMap(const std::string& mapId, Vec3 candidate) const;

  // On the owner's client.
  const MapEdge* ReachedEdge() const;  // that leads to another map; none in the open sea
  void TryJump();                      // asks the server
  Command<std::string, std::string> CmdRequestJump{this, &MapZoneManager::OnJumpRequest};
  float JumpRequestCooldown() const { return jumpRequestCooldown; }

  // On clients: the map that they show. Before there is one, everything is shown.
  static const std::string& LocalPlayerMapId();
  static bool ShouldShowObjectForLocalMap(const std::string& objectMapId);

  const std::string& HomeMapId() const override { return currentMapId; }
  void ClientSetVisibleForMap(bool visible) override;

  void AddTo(PlayerSavePayload& player) const override;

  void Fields(FieldVisitor& field) override;
  void OnServerStart() override;
  void OnServerStop() override;
  void OnClientStart() override;

 private:
  void OnJumpRequest(std::string targetZoneId, std::string spawnSide);
  void MoveTo(const std::string& mapId, Vec3 position);
  void SavePosition() const;
  void SwitchBounds() const;
  void ServerDropConnectionFromObservedObjectsInMap(const std::string& oldMapId) const;

  void OnMapIdChanged(const std::string& before, const std::string& now);
  void OnTeleported(std::string newMapId, Vec3 newPos, uint32_t serverTeleportEpoch);
  void OnJumpBlockedByLevel(std::string, int, int) {}  // the jump bar has said so by its absence
  void OnJumpBlockedByDamage(std::string targetMap, int remainingSeconds);
  void ShowMap();

  ToClient<std::string, Vec3, uint32_t> TargetOnTeleported{this, &MapZoneManager::OnTeleported};
  ToClient<std::string, int, int> TargetMapJumpBlocked{this, &MapZoneManager::OnJumpBlockedByLevel};
  ToClient<std::string, int> TargetMapJumpBlockedByRecentPvpDamage{
      this, &MapZoneManager::OnJumpBlockedByDamage};

  std::vector<ZoneDef> zones = DefaultZones();
  float borderThreshold = 0.8f;  // this near to an edge a ship may jump
  float serverBorderCheckMinTolerance = 0.8f;
  float spawnInset = 4;
  float jumpRequestCooldown = 0.25f;
};
