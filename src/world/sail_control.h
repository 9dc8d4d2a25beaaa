#pragma once
#include "engine/draw/sprite.h"
#include "net/synced.h"

class SpriteRenderer;

// A ship that is badly hurt lowers its sails and is slower. The server decides that, and works out
// the ship's whole speed factor from its sails, the speed stone and Elmo's fire.
class SailControl : public NetComponent {
 public:
  // After a change of hit points. `forceRefresh` works the speed out anew in any case.
  void CheckHealthAndUpdateSails(bool forceRefresh);
  void ApplySpeedMultiplier();
  bool AreSailsLowered() const { return !sailsRaised; }
  float OriginalSpeedMultiplier() const { return originalSpeedMultiplier; }

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnServerStart() override;
  void OnClientStart() override;

 private:
  void OnSailStateChanged(const bool&, const bool&) { ShowSails(); }
  void ShowSails();

  Synced<bool> sailsRaised{this, true, &SailControl::OnSailStateChanged};
  Sprite sailsRaisedSprite, sailsLoweredSprite;
  float loweredSpeedMultiplier = 0.5f;
  float healthThreshold = 0.26f;  // the share of hit points above which sails stay up
  float originalSpeedMultiplier = 1;
  Ref<SpriteRenderer> sailRenderer;
};
