/*
 * Looks around the local player's ship every 0.12 seconds at most and, once the ship rests, asks
 * for one piece within reach, then waits a second before asking again.
 */
#include "npc/glitter_click_handler.h"

#include "combat/player_health.h"
#include "engine/world.h"
#include "net/net_identity.h"
#include "npc/glitter_entity.h"
#include "world/ship_route_move.h"

static const Registered<GlitterClickHandler> registered;

static constexpr double lookoutPause = 0.12, requestPause = 1;  // seconds

void GlitterClickHandler::OnStart() { SetEnabled(IsLocalPlayer() && !GetWorld().headless); }

void GlitterClickHandler::OnUpdate() {
  if (!IsClientReady() || !lookout.TryBegin(lookoutPause) || request.IsRunning() ||
      Get<ShipRouteMove>()->IsMovingForVisual() || Get<PlayerHealth>()->isDead)
    return;
  const Vec3 ship = GetObject().Position();
  GetWorld().ForEach<GlitterEntity>([&](const GlitterEntity& glitter) {
    // TryBegin stands last, so that only a piece within reach starts the pause; the pause then
    // turns down further pieces in the same pass.
    if (!glitter.isActive || !glitter.IsWithinReach(ship) || !request.TryBegin(requestPause))
      return;
    glitter.CmdRequestPickup();
  });
}
