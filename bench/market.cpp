// What the shop costs a player's client, and the server when many players buy, bid and redeem
// vouchers as fast as they may: in an ordinary hour, at its end, and while the database stands
// still for 20 seconds:
//   market [--players 200] [--seconds 20]
// Without GAME_DB_CONNECTION there is a database for the occasion. The server's time is that in
// which its frame worked or waited for the database, but not for a processor.
#include "arguments.h"
#include "cabin.h"
#include "engine/clock.h"
#include "engine/frame_pacer.h"
#include "engine/text.h"
#include "fleet.h"
#include "market/bid_market_system.h"
#include "market/market_ui.h"
#include "own_database.h"
#include "persistence/database_manager.h"
#include "persistence/schema.h"
#include "player/loaded_player.h"
#include "world/ship_route_move.h"

namespace {
constexpr int framesBetweenOrders = 3;  // until the server has heard one

// Gives each player the ship that the database describes, if there is one.
struct Shipyard : NetworkManager {
  // The connection's id doubles as the player's id, so each client gets the stored state of that
  // number. The ship joins the game at once and its data follows later.
  void OnPlayerRequest(Connection& connection) override {
    const int id = int(connection.id);
    Object& ship = GetWorld().Instantiate(*GetWorld().Template("Player"), Vec3(0, 0.25f));
    ship.Get<ShipRouteMove>()->SetPlayerInfo(Concat("Captain ", id), id);
    NetServer::Current().AddPlayer(connection, ship);
    auto* database = GetWorld().FindFirst<DatabaseManager>();
    // In a world without a DatabaseManager the ship stays as the template and SetPlayerInfo have
    // made it.
    if (!database) return;
    // Begin and Finish enclose the asynchronous load: the first runs before the question goes out,
    // the second only after the answer has been applied to the ship.
    database->BeginStoredState(ship, id);
    database->LoadAllPlayerDataAsync(id, [database, ship = Ref(ship)](const auto& stored) {
      ApplyLoadedPlayerData(*ship, stored);
      database->FinishStoredState(*ship, stored);
    });
  }
};

// The kernel adds this figure up over the thread's whole life, so callers take the difference of
// two readings. If the file can't be read it stays 0, and nothing is subtracted.
double MillisecondsInQueue() {      // for a processor
  double running = 0, waiting = 0;  // nanoseconds
  std::ifstream("/proc/thread-self/schedstat") >> running >> waiting;
  return waiting / 1e6;
}

class Market {
 public:
  // Ten seconds of play give the clients time to come in before anything is measured. Their frames
  // remain in busy until a measurement clears it.
  explicit Market(int players) : fleet(players), customers(size_t(players)) {
    fleet.server.Create("DatabaseManager").Add<DatabaseManager>();
    fleet.server.Create("BidMarket").Add<BidMarketSystem>();
    Play(10);
  }

  // Sorts the frame times, so afterwards busy is no longer in order of time. With 1200 frames the
  // median is entry 600 and the 99 % figure entry 1188. At least one frame must have run, so
  // seconds has to be above zero.
  void Measure(const char* when, double seconds) {
    busy.clear();
    answers = 0;
    Play(seconds);
    std::ranges::sort(busy);
    std::printf(
        "%s: server busy %.2f ms a frame (median), %.2f (99 %%), %.2f (most); %.0f purchases and "
        "bids a second\n",
        when, busy[busy.size() / 2], busy[busy.size() * 99 / 100], busy.back(), answers / seconds);
  }
  // Sets the clock to one second before the next full hour and plays four seconds across it. At
  // 10:20:00 the first shift is 2400 - 1 = 2399 seconds, which gives 10:59:59. Only the busiest
  // frame of each round is kept.
  void MeasureEndsOfHours() {
    std::vector<double> busiest;
    for (int hour = 0; hour < 5; ++hour) {
      ShiftUtc(BidMarketSystem::GetNextHourUnix(UtcSeconds()) - UtcSeconds() - 1);
      busy.clear();
      Play(4);
      busiest.push_back(std::ranges::max(busy));
    }
    std::ranges::sort(busiest);
    std::printf("When an hour ends: busiest frame %.2f ms (median of 5), %.2f (most)\n", busiest[2],
                busiest[4]);
  }

 private:
  struct Customer {
    Cooldown buying, redeeming;
    // The number of the last code tried. Each customer counts up from V1 on his own, so many
    // players redeem the same codes.
    int vouchers = 0;
    bool isKnown = false;
  };

  void Play(double seconds) {
    for (double end = fleet.time + seconds; fleet.time < end;) {
      // A longer pause counts as 0.1 seconds, so the worlds never take a bigger step. Play then
      // lasts longer than asked.
      const double passed = std::min(pacer.WaitForFrame(60), 0.1);
      fleet.time += passed;
      const double queued = MillisecondsInQueue();
      const Stopwatch watch;
      fleet.server.Step(passed);
      const double frame = watch.Milliseconds();
      // Time in the processor's queue is taken off, while sleeping for the database stays in: a
      // frame of 12 ms with 3 ms in the queue counts as 9.
      busy.push_back(frame - (MillisecondsInQueue() - queued));
      for (size_t i = 0; i < customers.size(); ++i) {
        fleet.clients[i].Step(passed);
        // Adding i spreads the orders: of 200 clients, 66 or 67 have their turn in each frame.
        if ((fleet.server.frame + i) % framesBetweenOrders == 0)
          Order(fleet.clients[i], customers[i]);
      }
    }
  }
  // One turn of a customer: ammunition if its cooldown is over, otherwise a voucher, otherwise a
  // bid. Bids thus fill the turns between the other two.
  void Order(World& client, Customer& customer) {
    WorldScope scope(client);
    if (!IsClientReady()) return;
    auto& market = *LocalPlayer()->Get<MarketUI>();
    // exchange returns the old value, so the handler is added at the first turn only. Added again,
    // it would count each answer several times.
    if (!std::exchange(customer.isKnown, true))
      market.answered.Add(market, [this](const std::string& text, bool) {
        answers += text.starts_with("Bought") || text.starts_with("Bid submitted");
      });
    {
      // The guard is asked in the server's world, and the brace returns to the client's world
      // before a command is sent. A refusal ends the turn before it uses up one of the customer's
      // cooldowns.
      WorldScope server(fleet.server);
      if (!ServerEconomyActionGuard::TryBegin(market.Get<ShipRouteMove>()->playerId)) return;
    }
    const auto auctions = BidMarketAuctionDef::All();
    if (customer.buying.TryBegin(MarketUI::BuyCooldown + 0.1)) {
      market.CmdBuyAmmo("ammo_explosive", 10);
    } else if (customer.redeeming.TryBegin(MarketUI::VoucherCooldown + 0.1)) {
      market.CmdRedeemVoucher(Concat('V', ++customer.vouchers));
    } else {
      // All customers share this counter, so each bid is higher than every one before it, whoever
      // made it. The remainder moves on to the next auction each time.
      ++highestBid;
      market.CmdSubmitBidMarketBid(auctions[size_t(highestBid) % auctions.size()].itemId,
                                   highestBid);
    }
  }

  Fleet<Shipyard> fleet;
  std::vector<Customer> customers;
  FramePacer pacer;
  std::vector<double> busy;
  int answers = 0, highestBid = 0;
};
}  // namespace

int main(int, char** argv) {
  int players = 200;
  double seconds = 20;
  ReadArguments(argv, {{"--players", &players}, {"--seconds", &seconds}});
  // May start the program anew, so it goes before all other work. It returns only if
  // GAME_DB_CONNECTION is set, which the unchecked getenv below relies on.
  EnsureDatabase(argv);
  Cabin<Shipyard>().Measure({"Shop", "Marketi", {"BidMarketBtn", "VoucherBtn"}});

  const std::string connectionString = std::getenv("GAME_DB_CONNECTION");
  EnsureTables(connectionString);
  {
    DatabaseConnection db(connectionString);
    db.Execute("INSERT INTO voucher_codes (code) SELECT CONCAT('V', seq) FROM seq_1_to_10000");
    db.Execute("INSERT INTO voucher_rewards SELECT code, 'gold', '', 10000 FROM voucher_codes");
  }
  Market market(players);
  market.Measure("In an ordinary hour", seconds);
  market.MeasureEndsOfHours();
  // HoldStill blocks for its 20 seconds, so it has a thread of its own, and the measurement beside
  // it is equally long.
  std::jthread hold(HoldStill, DatabaseProcess(connectionString), 20);
  market.Measure("While the database stands still", 20);
  market.Measure("Afterwards", seconds);
  std::printf("%d vouchers were redeemed\n",
              *DatabaseConnection(connectionString)
                   .SelectValue<int>("SELECT COUNT(*) FROM voucher_claims"));
}
