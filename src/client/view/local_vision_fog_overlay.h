#pragma once
#include "engine/component.h"
#include "engine/vector.h"

class Camera;
class MeshRenderer;

// Drifting clouds over the sea beyond what the own ship sees: the server shows nothing there. It
// belongs on the own ship only. The player can switch it off in the settings.
class LocalVisionFogOverlay : public Component {
 public:
  static void ApplyEnabledToAll(bool enabled);
  void SetFogVisible(bool visible);
  Vec2 ClearRadius() const;  // of the oval around the ship that stays clear

  void OnCreate() override;
  void OnStart() override;
  void OnLateUpdate() override;

 private:
  Vec2 ClearCenter() const;
  void Spread(const Camera& camera);

  Ref<MeshRenderer> clouds;
  Ref<Object> picture;  // of the ship
};
