/*
 * Takes a single frame longer than the threshold for a freeze. It then marks the ships for a hard
 * resync, keeps a window open in the world's time for those that appear later, and asks the server
 * for the present state. Long frames within a second after focus or a pause ends are ignored.
 */
#include "client/view/client_freeze_detector.h"

#include <algorithm>

#include "client/view/local_ship_click_input.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/numbers.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/record.h"
#include "protocol/presence_messages.h"
#include "world/npc_route_move.h"
#include "world/ship_route_move.h"

static const Registered<ClientFreezeDetector> registered;
static const PerWorld<double> resyncWindowEnd;

// Windows never shorten each other: if one ends at 10, a new one ending at 8 leaves it at 10.
// Anything below 0.1 seconds counts as 0.1.
void ClientFreezeDetector::ActivateWorldHardResyncWindow(float seconds) {
  World& world = World::Current();
  *resyncWindowEnd = std::max(*resyncWindowEnd, world.time + std::max(seconds, 0.1f));
  world.ForEach<ShipRouteMove>([](auto& ship) { ship.MarkAnyClientHardResyncPending(); });
  world.ForEach<NpcRouteMove>([](auto& ship) { ship.MarkHardResyncPending(); });
}

bool ClientFreezeDetector::IsWorldHardResyncWindowActive() {
  return World::Current().time <= *resyncWindowEnd;
}

void ClientFreezeDetector::Fields(FieldVisitor& field) {
  field("freezeThreshold", freezeThreshold);
  field("resyncCooldown", resyncCooldown);
}

void ClientFreezeDetector::OnStart() {
  const auto ignore = [this](bool isBack) {
    if (isBack) ignoredUntil = GetWorld().time + 1;
  };
  GetWorld().focusChanged.Add(*this, ignore);
  // Focus reports true on coming back, pause reports true on leaving, hence the negation.
  GetWorld().pauseChanged.Add(*this, [ignore](bool isPaused) { ignore(!isPaused); });
}

void ClientFreezeDetector::OnUpdate() {
  const double now = GetWorld().time;
  // TryBegin has to stand last: it starts the cooldown, which a frame that is short or ignored
  // must not use up.
  if (!IsClientReady() || GetWorld().deltaTime <= freezeThreshold || now < ignoredUntil ||
      !resync.TryBegin(resyncCooldown))
    return;
  Log("[ClientFreezeDetector] Freeze detected! Duration: ", FormatFixed(GetWorld().deltaTime, 1),
      "s. Requesting resync...");
  ActivateWorldHardResyncWindow(3);
  NetClient& net = NetClient::Current();
  // The own ship may not exist yet; the request goes out all the same.
  if (NetIdentity* ship = net.LocalPlayer())
    if (auto* clicks = ship->Get<LocalShipClickInput>()) clicks->ResetLocalSendStateAfterResync();
  net.Send(ResyncRequestMessage{});
  net.clock.Reset();
}
