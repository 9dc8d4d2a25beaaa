#pragma once
#include <string_view>

#include "net/net_call.h"
#include "net/synced.h"
#include "persistence/player_save.h"
#include "persistence/player_snapshot.h"

class Line;
class WorldText;

// Lets its owner see the ranges of the own ship's weapons and the exact hit points of ships there.
// While the player is away, its time goes on.
class SeersVisionAbility : public NetComponent, public SavedPart {
 public:
  static constexpr std::string_view seerVisionId = "seer_vision";
  static constexpr float visionDuration = 180;  // seconds
  static bool IsSeerVision(std::string_view itemId) { return itemId == seerVisionId; }
  // Whether the own ship's vision is on and reaches this place.
  static bool ShouldShowHpAt(const Vec3& place);

  bool IsVisionActive() const { return GetTimeRemaining() > 0; }
  float GetTimeRemaining() const;  // seconds, on both sides
  void TryActivateVision() const;  // on the owner's client

  void Apply(const PlayerState& stored);
  void AddTo(PlayerSavePayload& player) const override;

  void OnCreate() override { syncToOwnerOnly = true; }
  void OnLocalPlayerStart() override;
  void OnLateUpdate() override;

 private:
  // An oval on the sea around the ship, with its name below.
  struct RangeRing {
    Ref<Line> line;
    Ref<WorldText> caption;
    float range = 0;
  };
  void Activate();
  float CannonRange() const;
  float HarpoonRange() const;
  void ShowRing(RangeRing& ring, const char* name, bool isShown);
  static void SetRange(RangeRing& ring, float range);

  Synced<double> endTime{this};  // on the server's clock
  // What is stored: by the calendar, which goes on while neither the player nor the server is
  // there.
  double endUtc = 0;
  Command<> CmdActivateVision{this, &SeersVisionAbility::Activate};
  RangeRing cannons, harpoons;
};
