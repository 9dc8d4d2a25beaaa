#pragma once
#include <unordered_map>

#include "engine/component.h"
#include "engine/cooldown.h"
#include "engine/vector.h"
#include "net/transport.h"

class NetIdentity;

// Sends players away who have neither sailed nor fought for a while: they get the countdown of a
// logout, and any move ends it.
class ServerAfkSystem final : public Component {
 public:
  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnUpdate() override;

 private:
  struct Player {
    double lastActivity;
    Vec3 position;
    bool isToldToLeave = false;
  };
  void NoteActivity(Player& player, const NetIdentity& ship) const;

  float afkTimeout = 90;
  float afkCheckInterval = 10;
  Cooldown check;
  std::unordered_map<ConnectionId, Player> players;
};
