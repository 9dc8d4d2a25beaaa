#pragma once
#include <string_view>

#include "engine/draw/sprite.h"
#include "net/net_component.h"
#include "persistence/player_save.h"
#include "persistence/player_snapshot.h"

struct PointerEvent;

// Lets its owner see the ranges of the own ship's weapons and the exact hit points of ships there.
// While the player is away, its time goes on.
class SeersVisionAbility : public NetComponent, public SavedPart {
 public:
  static SeersVisionAbility* LocalInstance() { return nullptr; }  // the own ship's
  static bool IsSeerVision(std::string_view itemId) { return itemId == "seer_vision"; }
  // Whether the own ship's vision is on and reaches this place.
  static bool ShouldShowHpAt(const Vec3&) { return false; }

  bool IsVisionActive() const { return false; }
  float GetClientTimeRemaining() const { return 0; }
  Sprite GetSeerIconSprite() const { return {}; }
  void TryActivateVision() {}

  // On the hotbar, as the speed stone.
  void ActivateVisionFromHotbar() {}
  void MoveUIToHotbarSlot(Object& /*slot*/) {}
  void MoveUIBackToKutibosh() {}
  static bool IsDragging() { return false; }
  static std::string GetDraggingItemId() { return {}; }
  static void StartSeerDrag(const std::string& /*itemId*/, const Sprite& /*icon*/,
                            const PointerEvent&) {}
  static void UpdateSeerDrag(const PointerEvent&) {}
  static void EndSeerDrag(const PointerEvent&) {}

  void Apply(const PlayerState& stored) { endUtc = stored.seerVisionRemaining; }
  void AddTo(PlayerSavePayload& player) const override { player.seerVisionRemaining = endUtc; }
  void OnLocalPlayerStart() override;

 private:
  double endUtc = 0;  // Unix seconds, on the server
};
