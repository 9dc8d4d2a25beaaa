#pragma once
#include <string>

#include "admin/load_bot_settings.h"
#include "engine/component.h"
#include "engine/cooldown.h"

class NetIdentity;
class PlayerHealth;
class ShipRouteMove;
struct LoginResponseMessage;

// A player without a person, to put a load on a server: it registers, logs in, and from then on
// sails about, uses its speed stones and fires at whom it meets. A process runs one; a test or a
// benchmark runs many, each in its own world.
class HeadlessLoadBotClient : public Component {
 public:
  PlayerHealth* GetAttackTarget(const NetIdentity& ship);  // none in range, or not known yet

  void Fields(FieldVisitor& field) override;
  void OnStart() override;

 private:
  Routine Join();
  void Begin();
  void AskForNonce();
  void OnNonce(const std::string& nonce);
  void OnLoginResponse(const LoginResponseMessage& answer);
  void OnPlayerDataReady();

  void SailSomewhere(ShipRouteMove& ship);
  void Attack(ShipRouteMove& ship);

  bool requireLoadbotArg = true;
  float managerWaitTimeoutSeconds = 20;
  LoadBotSettings settings;

  double lastNonce = 0;
  bool isSailing = false;
  Ref<PlayerHealth> target;
  Cooldown targetSearch;
};

// Makes the load-test client when the command line asks for one.
struct HeadlessLoadBotBootstrap {
  static void EnsureLoadBotObjectExists();
};
