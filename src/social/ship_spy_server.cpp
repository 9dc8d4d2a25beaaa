/*
 * Answers requests for the place of another player's ship and takes pearls for a found one. A
 * request passes a pause per connection, then Spy checks the purse, finds the ship and only then
 * charges. FindShip looks among connected players first and among offline ships after that. The
 * answer carries the map and a coordinate, or flags that tell why there is none.
 */
#include "social/ship_spy_server.h"

#include "client/view/sea_squares.h"
#include "engine/colliders.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "net/record.h"
#include "persistence/player_snapshot.h"
#include "player/player_currency.h"
#include "player/server_economy_action_guard.h"
#include "protocol/chat_messages.h"
#include "server/server_login_system.h"
#include "world/map_zone_manager.h"
#include "world/ship_identity.h"

static const Registered<ShipSpyServer> registered;

static constexpr int pearlCost = 1000;
static constexpr double pauseBetweenRequests = 3;

// A query that parses as a number is compared with ids only, so a player named "123" is not found
// by that name. Other queries must equal the whole name, in upper or lower case.
static Object* FindShip(std::string_view query) {
  const auto playerId = ParseNumber<int>(query);
  const auto isWanted = [&](const Object& ship) {
    const auto* identity = ship.Get<ShipIdentity>();
    return identity && identity->playerId > 0 && HasItsStoredState(ship) &&
           (playerId ? identity->playerId == playerId
                     : EqualsIgnoreCase(identity->playerName, query));
  };
  Object* found = nullptr;
  NetServer::Current().ForEachConnection([&](Connection& client) {
    // A connection may have no player yet.
    if (client.Player() && isWanted(client.Player()->GetObject()))
      found = &client.Player()->GetObject();
  });
  if (found) return found;
  std::vector<Object*> left;
  ServerLoginSystem::GetOfflineShipsSnapshot(left);
  const auto ship = std::ranges::find_if(left, [&](auto* ship) { return isWanted(*ship); });
  return ship == left.end() ? nullptr : *ship;
}

// As the screen of the ship's own player has it.
static std::string CoordinateOf(const Object& ship, const std::string& mapId) {
  const BoxCollider* sea = MapZoneManager::GetMapBounds(mapId);
  if (!sea) return "?/?";
  const SeaSquares squares(sea->WorldBounds(), 1);
  const Vec2 place = ship.Position().XY();
  // Columns count from 0 inside but from 1 in the answer: column 4 is given as 5, followed by the
  // letter code of the row.
  return Concat(squares.ColumnAt(place.x) + 1, '/',
                SeaSquares::GetLetterCode(squares.RowAt(place.y)));
}

// Each way out without a result comes before the payment, so a failed search costs nothing. The
// purse is checked first: with 999 pearls the answer is notEnoughPearls, whatever the query.
static ShipSpyResponseMessage Spy(Object& spy, std::string_view query) {
  auto* purse = spy.Get<PlayerCurrency>();
  if (!purse || purse->pearls < pearlCost) return {.notEnoughPearls = true};
  const Object* ship = query.empty() ? nullptr : FindShip(query);
  if (!ship) return {};
  if (ship == &spy) return {.selfTargetBlocked = true};
  const auto action = ServerEconomyActionGuard::TryBegin(ShipIdentity::PlayerIdOf(*purse));
  if (!action) return {};

  purse->RemovePearls(pearlCost);
  MarkDirty(spy);
  const auto& identity = *ship->Get<ShipIdentity>();
  const std::string& mapId = ship->Get<MapZoneManager>()->currentMapId;
  return {.found = true,
          .playerId = identity.playerId,
          .playerName = identity.playerName,
          .mapId = mapId,
          .coordinate = CoordinateOf(*ship, mapId)};
}

void ShipSpyServer::OnStart() {
  NetServer::Current().Handle<ShipSpyRequestMessage>(
      *this, [](Connection& client, ShipSpyRequestMessage& request) {
        // A request within 3 seconds of the last accepted one gets no answer at all.
        if (client.cooldowns["spy"].TryBegin(pauseBetweenRequests))
          client.Send(Spy(client.Player()->GetObject(), Trim(request.searchQuery.value_or(""))));
      });
}
