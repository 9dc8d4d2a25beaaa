#pragma once
#include <unordered_map>
#include <vector>

#include "engine/component.h"
#include "engine/cooldown.h"
#include "engine/vector.h"
#include "net/transport.h"

class Connection;
class PlayerCurrency;
class PlayerHealth;
class ShipRouteMove;

// Looks at all players in turn, some at a time. What changed since the last look and can't have
// come about by playing is written down and undone, and who keeps doing it is disconnected. The
// game says what it did by stamps: PlayerCurrency and PlayerHealth have them.
class AntiCheatSystem : public Component {
 public:
  static constexpr const char* Kicked = "You were kicked.";  // what a kicked player reads

  // Administrators change these.
  float maxSpeedCellsPerSecond = 6;  // no rule reads it
  float maxDistancePerFrame = 2;     // world units
  int maxGoldPerSecond = 0;          // besides rewards
  bool autoKickEnabled = true, autoLogEnabled = true;

  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnUpdate() override;

 private:
  // What a player was like at the last look, and how often he broke which rule.
  struct Record {
    double graceEnd = 0;  // until then nothing is judged
    double time = 0, moneyTime = 0;
    Vec3 position;
    std::string mapId;
    float pace = 0;  // the fastest of late, in cells a second
    bool wasMoving = false;
    double moveChange = 0;  // when it set sail or stopped
    int gold = 0, pearls = 0, exp = 0, hp = 0;
    int speedViolations = 0, teleportViolations = 0, healthViolations = 0;
    int goldViolations = 0, pearlViolations = 0, expViolations = 0;
    Cooldown decay;
  };
  struct Look;

  void Check(Connection& player);
  bool IsHonestVoyage(Look& look);
  bool IsHonestMoney(Look& look);
  bool IsHonestHealth(Look& look);
  bool Punish(Look& look, int violations, int most, const char* reason);
  void Decay(Record& record);

  float teleportMinDistance = 0.5f;  // world units
  int maxPearlsPerSecond = 0, maxExpPerSecond = 0;
  int healthViolationsBeforeKick = 2;  // 0: hit points are not looked at
  int speedViolationsBeforeKick = 5, teleportViolationsBeforeKick = 10;
  int goldViolationsBeforeKick = 2, pearlViolationsBeforeKick = 2, expViolationsBeforeKick = 2;
  int playersPerFrame = 15;
  float checkIntervalSec = 0.1f;
  float violationDecayTime = 60;  // seconds after which one of each is forgotten

  std::unordered_map<ConnectionId, Record> records;
  std::vector<Ref<Connection>> turns;  // whom to look at; filled anew once everybody had his
  size_t next = 0;
  Cooldown batches;
};
