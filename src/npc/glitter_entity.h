#pragma once
#include <string>
#include <unordered_map>

#include "engine/cooldown.h"
#include "net/net_call.h"
#include "net/synced.h"
#include "world/map_followers.h"

// How flotsam is collected, and what it is worth.
struct GlitterValues {
  // Within the smaller of these a resting ship collects it.
  float pickupRadius = 3, stopPickupRadius = 0.55f;
  float respawnTime = 5;  // seconds
  // Of one of its five rewards.
  int pearlsMin = 49, pearlsMax = 55, expMin = 100, expMax = 200, goldMin = 800, goldMax = 1000;
  int speedStoneMin = 1, speedStoneMax = 3, steelHarpoonMin = 1, steelHarpoonMax = 2;

  void Fields(FieldVisitor& field);
};

// Flotsam that players collect by stopping on it. It then comes up somewhere else on its map. Who
// creates one sets its values before it is spawned.
class GlitterEntity : public NetComponent, public MapResident, public GlitterValues {
 public:
  Synced<std::string> mapId{this, "1-1"};
  Synced<bool> isActive{this, true, &GlitterEntity::OnActiveChanged};  // it can be collected

  static Vec3 FindPlace(const std::string& map);
  bool IsWithinReach(Vec3 ship) const;

  // Asks for the own ship, which rests on it.
  Command<> CmdRequestPickup{this, &GlitterEntity::OnPickupRequest, NetCall::AnyClient};

  void ServerTickGlitter(float seconds);
  bool TryPickupForConnection(Connection& player);

  const std::string& HomeMapId() const override { return mapId; }
  void ClientSetVisibleForMap(bool visible) override;

  void Fields(FieldVisitor& field) override;
  void OnServerStart() override;
  void OnServerStop() override;
  void OnClientStart() override;

 private:
  void OnPickupRequest(Connection& player);
  void TryAutoPickupNearbyPlayer();
  std::string GiveRandomReward(NetIdentity& ship) const;
  void Reappear();

  void Show();
  Routine FadeIn();
  void OnActiveChanged(const bool& before, const bool& now);
  void ShowReward(std::string text);
  void MoveTo(Vec3 place);

  ToObservers<Vec3> RpcTeleport{this, &GlitterEntity::MoveTo};
  ToClient<std::string> TargetShowReward{this, &GlitterEntity::ShowReward};

  // On the server.
  float respawnTimer = 0;
  Cooldown lookout;
  std::unordered_map<ConnectionId, Cooldown> requests;  // since it appeared

  // On a client.
  bool isOnShownMap = true;
  RoutineHandle fading;
};
