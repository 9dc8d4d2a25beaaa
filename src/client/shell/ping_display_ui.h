#pragma once
#include "engine/component.h"
#include "engine/cooldown.h"

class Text;

// Shows how long a message takes to the server, if the player has asked for it.
class PingDisplayUI : public Component {
 public:
  static void SetVisibleWhenInGame(bool visible);
  static bool IsEnabledByPreference();
  static void SetPlayerPreference(bool enabled);

  void Fields(FieldVisitor& field) override;
  void OnEnable() override { refresh = {}; }
  void OnUpdate() override;

 private:
  Ref<Text> pingText;
  float refreshInterval = 1;
  bool showOneWayLatency = true;
  Cooldown refresh;
};
