/*
 * Runs a server and several clients in one process and checks how objects, synced fields, calls
 * and messages travel between them. Hull, Hold and Deck are small components that write down what
 * happens to them, mostly as words in a string, so that a test can compare the order of events as
 * well as the values. A test changes the server's copy, steps the shared sea until the news has
 * arrived, and looks at the client's copy through At. Commands go the other way and need the
 * WorldScope of the client that issues them. The last test feeds a NetworkClock with simulated
 * answers and needs no sea.
 */
#include "engine/fields.h"
#include "net/shared_sea.h"

namespace {

// Has one synced field or call of the sorts under test. Its hooks append to events, whose content
// is compared as a whole, so a hook that runs twice, too early or not at all shows up.
struct Hull : NetComponent {
  Synced<int> hp{this, 100, &Hull::OnHpChanged};
  Synced<Vec3> place{this};
  Synced<std::string> flag{this, "none", &Hull::OnFlagChanged};
  Command<int> CmdRepair{this, &Hull::ServerRepair};
  Command<Ref<NetIdentity>> CmdHail{this, &Hull::ServerHail, NetCall::AnyClient};
  Command<> CmdAsk{this, &Hull::ServerAnswer, NetCall::OwnerAnyTime};
  ToObservers<int> RpcSpray{this, &Hull::ShowSpray, Channel::Unreliable};
  ToObservers<int, std::string> RpcSunk{this, &Hull::ShowSunk};
  ToClient<float> TargetCooldown{this, &Hull::SetCooldown};

  void Fields(FieldVisitor& field) override { field("hp", hp); }
  // Assigns where the later hooks append, so the string begins with creation.
  void OnCreate() override { events = IsLocalPlayer() ? "own " : ""; }
  void OnClientStart() override { events += "start "; }
  void OnLocalPlayerStart() override { events += "player "; }
  void OnClientStop() override { ++*stops; }
  void WriteSpawnPayload(Writer& out) override {
    // A synced field is changed while the object is being written for a client, and the tests
    // expect the client to get a usable state all the same.
    place = GetObject().Position();
    out.Write(std::string("crew"));
  }
  void ReadSpawnPayload(Reader& in) override {
    if (in.BytesLeft()) in.Read(crew);
    // Bytes that are left after the own string would belong to something else, and "more" makes
    // them visible.
    events += "payload ";
    if (in.BytesLeft()) events += "more ";
  }

  void OnHpChanged(const int& before, const int& now) {
    // The flag is written along to show which value it had when this hook ran.
    events += "hp" + std::to_string(before) + ">" + std::to_string(now) + "(" + flag.Get() + ") ";
  }
  void OnFlagChanged(const std::string&, const std::string&) {
    if (flag == "burning") throw std::runtime_error("fire");
  }
  void ServerRepair(int amount) { hp += amount; }
  void ServerAnswer() { ++questions; }
  // A call that is open to any client gets the sender's connection as its first parameter, since
  // the owner of the object can't be taken for the sender.
  void ServerHail(Connection& sender, Ref<NetIdentity> other) {
    hailedBy = sender.id;
    hailedFrom = other;
  }
  void ShowSpray(int height) { spray = height; }
  void ShowSunk(int depth, const std::string& by) {
    events += "sunk" + std::to_string(depth) + by + " ";
  }
  void SetCooldown(float seconds) { cooldown = seconds; }

  std::string events, crew;
  float cooldown = 0;
  ConnectionId hailedBy = 0;
  Ref<NetIdentity> hailedFrom;
  int spray = 0;
  int questions = 0;
  // Counts per world and outlives the components, so it can still be read when the ships of a
  // client are gone.
  static inline PerWorld<int> stops;
};

struct Cargo {
  std::string id;
  int count = 0;
  bool operator==(const Cargo&) const = default;
};
struct Hold : NetComponent {
  SyncedList<Cargo> cargo{this};
  Synced<int> gold{this};
  int changes = 0;
  // Other clients keep an empty hold, with the values it was created with.
  void OnCreate() override { syncToOwnerOnly = true; }
  void OnClientStart() override {
    // Subscribes at the start, so that changes counts the edits that come after the object has
    // appeared.
    cargo.changed.Add(*this, [this] { ++changes; });
  }
};
struct Deck : NetComponent {
  Synced<int> guns{this, 0, &Deck::OnGunsChanged};
  int changes = 0;
  void OnCreate() override { syncInterval = 0.5; }
  void OnGunsChanged(const int&, const int&) { ++changes; }
};
const Registered<Hull> hull;
const Registered<Hold> hold;
const Registered<Deck> deck;

struct Shout {
  std::string text;
};

template <class T>
T* At(World& client, uint32_t netId) {
  // Gives null when the client doesn't know the object, which tests use to wait for its coming and
  // going. The search includes children, as the Deck sits on a child of the ship.
  NetIdentity* identity = SharedSea::Client(client).objects.Find(netId);
  return identity ? identity->GetObject().GetBelow<T>(true) : nullptr;
}

struct Way {
  SharedSea::Way way;
  double delay, jitter, loss;
};
struct SeaTest : testing::TestWithParam<Way> {};
INSTANTIATE_TEST_SUITE_P(Ways, SeaTest,
                         testing::Values(Way{SharedSea::Memory, 0, 0, 0},
                                         Way{SharedSea::Memory, 0.08, 0.02, 0.03},
                                         Way{SharedSea::Network, 0, 0, 0}),
                         [](auto& info) {
                           // The names have to differ from one another and consist of letters and
                           // digits, as GoogleTest demands.
                           return info.param.way == SharedSea::Network ? "Network"
                                  : info.param.loss                    ? "LossyMemory"
                                                                       : "Memory";
                         });

TEST_P(SeaTest, ThreeClientsShareShips) {
  SharedSea sea(GetParam().way);
  sea.network.delay = GetParam().delay;
  sea.network.jitter = GetParam().jitter;
  sea.network.loss = GetParam().loss;
  sea.StartServer();
  // Spawned before anyone has joined, so the clients learn of it from what they get on entering.
  const uint32_t lone = sea.Spawn("sloop", {3, 4}).Get<NetIdentity>()->NetId();
  World* clients[] = {&sea.Join(), &sea.Join(), &sea.Join()};
  auto all = [&](auto&& test) {
    return sea.Until([&] {
      return std::all_of(std::begin(clients), std::end(clients), [&](auto* c) { return test(*c); });
    });
  };
  // Three ships of players and the lone one.
  ASSERT_TRUE(all([](World& c) { return SharedSea::Client(c).objects.Count() == 4; }));
  // There is no word of hp here: the ship arrives with the 90 that the client's new copy has too,
  // so the hook has no change to report.
  EXPECT_EQ(At<Hull>(*clients[2], lone)->events, "payload start ");
  EXPECT_EQ(At<Hull>(*clients[2], lone)->GetObject().Position(), Vec3(3, 4));
  EXPECT_EQ(At<Hull>(*clients[2], lone)->crew, "crew");

  const uint32_t first = SharedSea::Client(*clients[0]).LocalPlayer()->NetId();
  auto* ship = sea.Server().objects.Find(first)->Get<Hull>();
  // The order on which components can rely: creation, payload, start, and then the start as local
  // player.
  EXPECT_EQ(At<Hull>(*clients[0], first)->events, "own payload start player ");

  // Ships move, and the owner alone sees its hold.
  for (int i = 1; i <= 30; ++i) {
    // The value is replaced in step after step, and what counts at the end is the last one, even
    // where packets get lost.
    sea.server.ForEach<Hull>([&](Hull& moving) { moving.place = Vec3(float(i), 1); });
    sea.Step();
  }
  ship->Get<Hold>()->cargo.Add({"rum", 3});
  ship->Get<Hold>()->cargo.Add({"salt", 1});
  ship->Get<Hold>()->cargo.Set(0, {"rum", 2});
  ship->Get<Hold>()->gold = 7;
  ship->GetObject().Child("Deck")->Get<Deck>()->guns = 12;
  EXPECT_TRUE(all([&](World& c) {
    return At<Hull>(c, lone)->place == Vec3(30, 1) && At<Deck>(c, first)->guns == 12;
  }));
  auto* ownHold = At<Hold>(*clients[0], first);
  EXPECT_EQ(ownHold->cargo.Items(), (std::vector<Cargo>{{"rum", 2}, {"salt", 1}}));
  EXPECT_EQ(ownHold->gold, 7);
  // Three edits within one frame arrive together and are reported once.
  EXPECT_EQ(ownHold->changes, 1);
  EXPECT_TRUE(At<Hold>(*clients[1], first)->cargo.IsEmpty());
  EXPECT_EQ(At<Hold>(*clients[1], first)->gold, 0);

  // A command of the owner, calls to observers and to one client.
  for (int amount = 5; World * client : clients) {
    WorldScope scope(*client);
    At<Hull>(*client, first)->CmdRepair(std::exchange(amount, 1000));
    // The second client isn't the owner, but this command is open to any client.
    if (client == clients[1]) At<Hull>(*client, first)->CmdHail(*LocalPlayer());
  }
  EXPECT_TRUE(sea.Until([&] { return ship->hp == 95 && ship->hailedBy; }));
  EXPECT_EQ(ship->hailedBy, sea.ConnectionOf(*clients[1]).id);
  EXPECT_EQ(ship->hailedFrom, sea.ConnectionOf(*clients[1]).Player());
  ship->RpcSunk(9, "gale");
  // Called plainly it reaches the owner, and with To it reaches the given connection instead. The
  // client in between keeps 0.
  ship->TargetCooldown(1.5f);
  ship->TargetCooldown.To(sea.ConnectionOf(*clients[2]), 2.5f);
  // Either order is accepted, because the change of hp and the call may leave the server in the
  // same frame.
  EXPECT_TRUE(all([&](World& c) {
    return At<Hull>(c, first)->events.ends_with("hp90>95(none) sunk9gale ") ||
           At<Hull>(c, first)->events.ends_with("sunk9gale hp90>95(none) ");
  }));
  EXPECT_EQ(At<Hull>(*clients[0], first)->cooldown, 1.5f);
  EXPECT_EQ(At<Hull>(*clients[1], first)->cooldown, 0);
  EXPECT_EQ(At<Hull>(*clients[2], first)->cooldown, 2.5f);

  // Who comes late gets everything as it is now.
  World& late = sea.Join();
  ASSERT_TRUE(sea.Until([&] { return At<Hull>(late, first); }));
  // Here hp differs from the 90 of a fresh copy, so its hook runs, and it does so before payload
  // and start. The call that was made earlier isn't repeated for latecomers.
  EXPECT_EQ(At<Hull>(late, first)->events, "hp90>95(none) payload start ");
  EXPECT_EQ(At<Deck>(late, first)->guns, 12);
  // The local time plus the measured difference gives the server's time.
  EXPECT_NEAR(SharedSea::Client(late).clock.Difference() + late.time, sea.server.time, 0.1);

  // Who leaves takes the own ship along.
  ASSERT_TRUE(all([](World& c) { return SharedSea::Client(c).objects.Count() == 5; }));
  SharedSea::Client(*clients[0]).Disconnect();
  EXPECT_TRUE(sea.Until([&] { return !At<Hull>(late, first); }));
  EXPECT_EQ(SharedSea::Client(*clients[0]).objects.Count(), 0u);
  EXPECT_EQ(sea.Server().objects.Find(first), nullptr);
  // The counter is kept per world, so the scope decides whose number is read.
  WorldScope scope(*clients[0]);
  EXPECT_EQ(*Hull::stops, 5);  // one per ship that it knew
}

TEST(NetObjects, WhatIsIssuedInOneFrameArrivesInOrder) {
  SharedSea sea;
  sea.network.delay = 0.05;
  sea.network.loss = 0.1;
  sea.StartServer();
  World& client = sea.Join();
  ASSERT_TRUE(sea.Until([&] { return SharedSea::Client(client).IsReady(); }));
  auto* own = SharedSea::Client(client).LocalPlayer()->Get<Hull>();
  auto* ship = sea.Server().objects.Find(own->NetId())->Get<Hull>();
  SharedSea::Client(client).Handle<Shout>(*own, [&](Shout& shout) {
    // The number of known objects is noted with the text, which shows whether the spawn came
    // before or after the message.
    own->events += shout.text + std::to_string(SharedSea::Client(client).objects.Count()) + " ";
  });
  own->events.clear();
  ship->hp = 1;
  sea.Server().SendToAll(Shout{"a"});
  sea.Spawn("sloop");
  sea.Server().SendToObservers(*ship->Identity(), Shout{"b"});
  ship->RpcSunk(1, "x");
  sea.ConnectionOf(client).Send(Shout{"c"});
  ship->flag = "red";
  EXPECT_TRUE(sea.Until([&] { return own->hp == 1; }));
  // Messages, the spawn and the call keep the order in which they were issued: "a" meets one
  // object, "b" and "c" meet two. Synced fields follow at the end of the frame, although hp was
  // set first. The hook of hp already sees the red flag, so the values are in place before the
  // hooks run.
  EXPECT_EQ(own->events, "a1 b2 sunk1x c2 hp90>1(red) ");
}

// Lets a test choose by hand who sees an object. It adds a connection twice on purpose: an
// observer set has to cope with duplicates.
struct Lookout : InterestManager {
  std::vector<Connection*> seeing;
  bool MayObserve(const NetIdentity&, const Connection&) override { return false; }
  void Rebuild(NetIdentity&, ObserverSet& observers) override {
    for (Connection* connection : seeing) {
      observers.Add(*connection);
      observers.Add(*connection);
    }
  }
};

TEST(NetObjects, HalfADayAtSeaPassesInAMoment) {
  SharedSea sea;
  sea.network.delay = 0.05;
  sea.StartServer();
  World* clients[] = {&sea.Join(), &sea.Join(), &sea.Join()};
  ASSERT_TRUE(sea.Until([&] { return SharedSea::Client(*clients[2]).objects.Count() == 3; }));
  const uint32_t netId = SharedSea::Client(*clients[0]).LocalPlayer()->NetId();
  Hull& ship = *sea.Server().objects.Find(netId)->Get<Hull>();
  const double start = sea.time;
  // Twelve hours in steps of one second are about 43,200 rounds, and hp changes in each of them.
  // Lost changes, or a clock that drifts, would have added up by the end.
  while (sea.time < start + 12 * 3600) {
    sea.Step(1);
    ship.hp += 1;
  }
  sea.StepFor(5);
  for (World* client : clients) {
    ASSERT_TRUE(At<Hull>(*client, netId));
    EXPECT_EQ(At<Hull>(*client, netId)->hp, ship.hp);
    EXPECT_NEAR(client->time + SharedSea::Client(*client).clock.Difference(), sea.server.time,
                0.02);
  }
}

TEST(NetObjects, ObserversComeAndGoAndGetTheStateAnewInPlace) {
  SharedSea sea;
  sea.StartServer();
  auto& lookout = sea.AddTo<Lookout>(sea.server);
  sea.Server().SetInterest(&lookout);
  World &near = sea.Join(), &far = sea.Join();
  ASSERT_TRUE(sea.Until(
      [&] { return SharedSea::Client(near).IsReady() && SharedSea::Client(far).IsReady(); }));
  // The list of observers is empty, yet the client has its own ship: owners see theirs whatever
  // the interest manager says.
  EXPECT_EQ(SharedSea::Client(near).objects.Count(), 1u);

  auto* own = SharedSea::Client(near).LocalPlayer()->Get<Hull>();
  auto& identity = *sea.Server().objects.Find(own->NetId());
  auto* ship = identity.Get<Hull>();
  lookout.seeing = {&sea.ConnectionOf(far)};
  sea.Server().RebuildObservers(identity);
  EXPECT_TRUE(sea.Until([&] { return At<Hull>(far, own->NetId()); }));

  // The edit waits for its turn while the whole state overtakes it: it must not count twice.
  ship->Get<Hold>()->cargo.Add({"rum", 1});
  ship->hp = 50;
  own->events.clear();
  // Kept to prove below that the repeated state fills the existing object rather than creating
  // another one.
  auto* copy = own->GetObject().Get<Hull>();
  sea.Server().RepeatState(identity, sea.ConnectionOf(near));
  sea.StepFor(0.5);
  // Neither "own" nor "start" appears again: the repeated state brings the changed values and the
  // payload, but the object doesn't start anew.
  EXPECT_EQ(own->events, "hp90>50(none) payload ");
  EXPECT_EQ(SharedSea::Client(near).LocalPlayer()->Get<Hull>(), copy);
  EXPECT_EQ(own->Get<Hold>()->cargo.Size(), 1u);
  // Would go wrong on the client if its list had ended up with a different length than the
  // server's.
  ship->Get<Hold>()->cargo.RemoveAt(0);
  sea.StepFor(0.5);
  EXPECT_TRUE(own->Get<Hold>()->cargo.IsEmpty());

  auto& cargo = ship->Get<Hold>()->cargo;
  cargo.Add({"rum", 1});
  cargo.Add(cargo[0]);  // moves its source while the list grows
  sea.StepFor(0.5);
  EXPECT_EQ(own->Get<Hold>()->cargo.Items(), cargo.Items());

  // Copied now, because the far client's copy is about to go and the id is what it is looked up
  // by.
  const uint32_t netId = own->NetId();
  lookout.seeing.clear();
  sea.Server().RebuildObservers(identity);
  EXPECT_TRUE(sea.Until([&] { return !At<Hull>(far, netId); }));
  // The owner keeps its ship even though the last observer was taken from the list.
  EXPECT_TRUE(At<Hull>(near, netId));
}

TEST(NetObjects, ChangesKeepTheirInterval) {
  SharedSea sea;
  sea.StartServer();
  World& client = sea.Join();
  ASSERT_TRUE(sea.Until([&] { return SharedSea::Client(client).IsReady(); }));
  auto* own = SharedSea::Client(client).LocalPlayer()->Get<Hull>();
  auto* ship = sea.ConnectionOf(client).Player()->Get<Hull>();
  auto* deck = ship->GetObject().GetBelow<Deck>();
  for (int i = 1; i <= 90; ++i) {
    deck->guns = i;
    // The call is sent at once and without a guarantee, while the field beside it has to wait for
    // its interval of half a second.
    ship->RpcSpray(i);
    sea.Step();
  }
  // Longer than the interval, so that the last value has its turn.
  sea.StepFor(0.6);
  EXPECT_EQ(own->spray, 90);
  EXPECT_EQ(own->GetObject().GetBelow<Deck>()->guns, 90);
  // Of 90 values few are sent. Those in between are skipped, and the last one arrives nonetheless.
  EXPECT_LE(own->GetObject().GetBelow<Deck>()->changes, 5);
}

TEST(NetObjects, DetachedPlayersOutliveTheirConnection) {
  SharedSea sea;
  sea.StartServer();
  World &leaver = sea.Join(), &witness = sea.Join();
  ASSERT_TRUE(sea.Until([&] {
    return SharedSea::Client(witness).objects.Count() == 2 &&
           SharedSea::Client(leaver).objects.Count() == 2;
  }));
  // Read before the player is detached, since the client has no local player afterwards.
  const uint32_t netId = SharedSea::Client(leaver).LocalPlayer()->NetId();
  sea.Server().DetachPlayer(sea.ConnectionOf(leaver));
  EXPECT_TRUE(sea.Until([&] { return !SharedSea::Client(leaver).LocalPlayer(); }));
  SharedSea::Client(leaver).Disconnect();
  EXPECT_TRUE(sea.Until([&] { return sea.Server().ConnectionCount() == 1; }));
  // With its connection gone the ship still belongs to the server, and its changes go on reaching
  // those who see it.
  sea.Server().objects.Find(netId)->Get<Hull>()->hp = 3;
  EXPECT_TRUE(sea.Until([&] { return At<Hull>(witness, netId)->hp == 3; }));
}

TEST(NetObjects, VisibilityGroupsSeparate) {
  SharedSea sea;
  sea.StartServer();
  World &one = sea.Join(), &two = sea.Join();
  auto counts = [&](size_t first, size_t second) {
    return sea.Until([&] {
      return SharedSea::Client(one).objects.Count() == first &&
             SharedSea::Client(two).objects.Count() == second;
    });
  };
  ASSERT_TRUE(counts(2, 2));
  auto& identity = *sea.ConnectionOf(one).Player();
  {
    WorldScope scope(one);
    // Groups are the server's to decide, so a client that tries is stopped by an exception.
    EXPECT_THROW(LocalPlayer()->SetGroup({{1}}), std::logic_error);
  }
  WorldScope scope(sea.server);
  identity.SetGroup({{1}});
  // Ships in different groups don't see each other, and what remains for either client is its own.
  EXPECT_TRUE(counts(1, 1));
  sea.ConnectionOf(two).Player()->SetGroup({{1}});
  EXPECT_TRUE(counts(2, 2));
}

// Speaks to the server without a well-behaved client behind it.
struct Forger {
  explicit Forger(SharedSea& sea) : transport(sea.network.MakeClient()) {
    transport->Connect("127.0.0.1", sea.Server().Port());
    // This transport belongs to no world that would step it, so it is polled and flushed by hand
    // while the sea moves the server's side.
    while (!transport->IsConnected()) {
      sea.Step();
      transport->Poll();
      transport->Flush();
    }
  }
  void Send(std::span<const uint8_t> bytes) {
    transport->Send(Channel::Reliable, bytes);
    transport->Flush();
  }
  std::unique_ptr<ClientTransport> transport;
};

TEST(NetObjects, ForgedAndBrokenMessagesAreDropped) {
  SharedSea sea;
  sea.StartServer();
  World& client = sea.Join();
  ASSERT_TRUE(sea.Until([&] { return SharedSea::Client(client).IsReady(); }));
  // The ship belongs to the regular client. The forger has a connection and no ship, and so no
  // right to order repairs.
  auto* ship = sea.ConnectionOf(client).Player()->Get<Hull>();
  int shouts = 0;
  sea.Server().Handle<Shout>(
      [&](Connection&, Shout& shout) {
        ++shouts;
        if (shout.text == "mutiny") throw std::runtime_error("mutiny");
      },
      MessageAccess::Anyone);
  Forger forger(sea);
  LogCapture log;
  Writer out;
  // Builds the head of a call: the kind of packet, the object, the component on it and the call
  // within the component. The writer is shared, so the bytes must be sent before the next head is
  // built.
  auto command = [&](uint32_t netId, uint8_t component, uint8_t call) -> Writer& {
    out.Clear();
    out.Write(PacketKind::Call);
    out.Write(netId);
    out.Write(component);
    out.Write(call);
    return out;
  };
  Writer& repair = command(ship->NetId(), 1, 0);
  repair.Write(1000);
  forger.Send(repair.Bytes());
  // An object with this id doesn't exist. Like the order from a stranger it is dropped without a
  // line in the log, since it can happen when an object has just gone.
  forger.Send(command(4711, 1, 0).Bytes());
  sea.StepFor(0.1);
  EXPECT_EQ(ship->hp, 90);
  EXPECT_TRUE(log.Lines().empty());

  sea.Server().messagesPerSecond = 1e6;  // the forger would be closed soon
  // The fixed seed makes a failure repeatable.
  std::minstd_rand random(3);
  Writer good;
  EncodeMessage(good, Shout{"ahoy"});
  for (int i = 0; i < 3000; ++i) {
    std::vector<uint8_t> bytes;
    // A third of the messages are well-formed shouts with one byte replaced. The others have a
    // proper head with component and call from 0 to 5, which may or may not exist, followed by up
    // to 19 random bytes.
    if (i % 3 == 0) {
      bytes.assign(good.Bytes().begin(), good.Bytes().end());
      bytes[random() % bytes.size()] = uint8_t(random());
    } else {
      Writer& start = command(ship->NetId(), uint8_t(random() % 6), uint8_t(random() % 6));
      bytes.assign(start.Bytes().begin(), start.Bytes().end());
      for (size_t more = random() % 20; more > 0; --more) bytes.push_back(uint8_t(random()));
    }
    forger.Send(bytes);
  }
  sea.StepFor(0.5);
  EXPECT_EQ(ship->hp, 90);
  // Thousands of broken messages leave a single line, so that the log stays readable.
  EXPECT_EQ(log.Lines().size(), 1u);

  forger.Send(EncodeMessage(good, Shout{"mutiny"}));
  sea.StepFor(0.1);
  // Read after the mutiny, because the handler counts a shout before it throws.
  const int before = shouts;
  forger.Send(EncodeMessage(good, Shout{"ahoy"}));
  sea.StepFor(0.1);
  // The exception of a handler costs neither the connection nor the handler: the next shout is
  // heard.
  EXPECT_EQ(shouts, before + 1);
}

TEST(NetObjects, NoOrderCountsBeforeTheGameTakesIt) {
  struct Whisper {
    int volume = 0;
  };
  SharedSea sea;
  sea.StartServer();
  World &client = sea.Join(), &other = sea.Join(), &visitor = sea.Join(false);
  ASSERT_TRUE(sea.Until([&] {
    return SharedSea::Client(client).objects.Count() == 2 && SharedSea::Client(other).IsReady() &&
           SharedSea::Client(visitor).IsConnected();
  }));
  auto* ship = sea.ConnectionOf(client).Player()->Get<Hull>();
  auto* foreign = sea.ConnectionOf(other).Player()->Get<Hull>();
  bool isLoaded = false;
  // Just the first client's player is held back until isLoaded is set. The other player is taken
  // from the start, so a dropped hail must be due to its sender.
  sea.Server().takesOrders = [&](const NetIdentity& player) {
    return isLoaded || &player != ship->Identity();
  };
  int shouts = 0, whispers = 0;
  sea.Server().Handle<Shout>([&](Connection&, Shout&) { ++shouts; });
  sea.Server().Handle<Whisper>([&](Connection&, Whisper&) { ++whispers; }, MessageAccess::Anyone);
  // The first round runs before the player is taken and the second after. The counters aren't
  // reset, so the expected numbers are totals: whispers come from two senders, making 2 and then
  // 4, while questions get through in both rounds.
  for (int accepted : {0, 1}) {
    isLoaded = accepted;
    {
      WorldScope scope(client);
      At<Hull>(client, ship->NetId())->CmdRepair(1);
      At<Hull>(client, ship->NetId())->CmdAsk();
      At<Hull>(client, foreign->NetId())->CmdHail(*LocalPlayer());
    }
    for (World* sender : {&client, &visitor}) {
      SharedSea::Client(*sender).Send(Shout{});
      SharedSea::Client(*sender).Send(Whisper{});
    }
    sea.StepFor(0.1);
    EXPECT_EQ(ship->hp, 90 + accepted);
    EXPECT_EQ(bool(foreign->hailedFrom), bool(accepted));
    EXPECT_EQ(shouts, accepted) << "who has no ship isn't heard either";
    EXPECT_EQ(ship->questions, 1 + accepted);
    EXPECT_EQ(whispers, 2 + 2 * accepted);
  }
}

TEST(NetObjects, AMessageHasOneHandler) {
  struct Listener : Component {};
  SharedSea sea;
  NetServer& net = sea.Server();
  std::string heard;
  auto handle = [&](Component& owner, const char* name) {
    // The component that registers a handler is its owner, and the handler lives as long as the
    // owner does.
    net.Handle<Shout>(owner, [&heard, name](Connection&, Shout&) { heard += name; });
  };
  auto &first = sea.AddTo<Listener>(sea.server), &second = sea.AddTo<Listener>(sea.server);
  handle(first, "first");
  // The same owner may register again and replaces its earlier handler. Another owner gets an
  // exception, so that nobody loses messages to a stranger unnoticed.
  handle(first, "first anew");
  EXPECT_THROW(handle(second, "second"), std::logic_error);
  sea.StartServer();
  World& client = sea.Join();
  const auto shout = [&] {
    SharedSea::Client(client).Send(Shout{});
    sea.StepFor(0.1);
    return std::exchange(heard, "");
  };
  ASSERT_TRUE(sea.Until([&] { return SharedSea::Client(client).IsReady(); }));
  EXPECT_EQ(shout(), "first anew");
  sea.server.Destroy(&first);
  EXPECT_EQ(shout(), "");
  // With the first owner destroyed the message is free again, and the second may take it.
  handle(second, "second");
  EXPECT_EQ(shout(), "second");
}

TEST(NetObjects, FailuresStayWhereTheyHappen) {
  SharedSea sea;
  sea.StartServer();
  World& client = sea.Join();
  ASSERT_TRUE(sea.Until([&] { return SharedSea::Client(client).IsReady(); }));
  auto* own = SharedSea::Client(client).LocalPlayer()->Get<Hull>();
  auto* ship = sea.Server().objects.Find(own->NetId())->Get<Hull>();
  LogCapture log;
  ship->flag = "burning";  // its hook throws
  ship->hp = 1;
  sea.StepFor(0.2);
  // The hook of flag has thrown, and hp, which was changed in the same frame, arrives all the
  // same.
  EXPECT_EQ(own->hp, 1);
  EXPECT_TRUE(log.Contains("Hull on \"Object\", change hook: fire"));
  ship->flag = std::string(70000, 'x');  // cannot travel
  ship->Get<Hold>()->gold = 2;
  sea.StepFor(0.2);
  // Another component of the same object isn't held up by the one whose state can't be sent.
  EXPECT_EQ(own->Get<Hold>()->gold, 2);
  ship->hp = 2;
  sea.StepFor(0.2);
  // The component itself recovers too: its later changes arrive.
  EXPECT_EQ(own->hp, 2);

  // The set of components is fixed when an object is spawned. One that is added later gets a
  // message in the log, and setting its field must do no harm.
  auto& added = ship->GetObject().Add<Deck>();
  added.guns = 1;
  EXPECT_TRUE(log.Contains("Deck was added to"));
  WorldScope scope(client);
  // The scope makes the client's world the current one, in which no server runs, so the check
  // fails and leaves a warning.
  EXPECT_FALSE(ServerOnly());
  EXPECT_TRUE(log.Contains("[Server] function '"));
  EXPECT_TRUE(log.Contains("called when server was not active"));
}

struct Harbour : NetworkManager {
  std::string log;
  bool isClosed = false;
  bool OnConnectionOpening(Connection&) override { return !isClosed; }
  // The words tell whether the connection has its player at that moment. A player is expected
  // while closing, and "still" would reveal one that wasn't removed by the time it is closed.
  void OnConnectionClosing(Connection& c) override { log += c.Player() ? "closing " : "refused "; }
  void OnConnectionClosed(Connection& c) override { log += c.Player() ? "still " : "closed "; }
  void OnServerStop() override { log += "stop "; }
};

TEST(NetObjects, ConnectionsEndInOrder) {
  SharedSea sea;
  auto& harbour = sea.AddTo<Harbour>(sea.server);
  sea.StartServer();
  World& client = sea.Join();
  ASSERT_TRUE(sea.Until([&] { return SharedSea::Client(client).IsReady(); }));
  sea.Server().connectionClosed.Add(harbour, [&](Connection&) { harbour.log += "heard "; });
  sea.Server().Handle<Shout>([&](Connection& from, Shout&) {
    from.Send(Shout{"last words"});
    // What was sent before the closing still arrives, followed by the reason. What is sent
    // afterwards is dropped.
    from.Close("enough");
    from.Send(Shout{"never"});
  });
  std::string heard;
  auto& listener = sea.AddTo<NetworkManager>(client);
  SharedSea::Client(client).Handle<Shout>([&](Shout& shout) { heard += shout.text + ", "; });
  SharedSea::Client(client).disconnected.Add(listener, [&](auto& why) { heard += why; });
  SharedSea::Client(client).Send(Shout{});
  EXPECT_TRUE(sea.Until([&] { return !SharedSea::Client(client).IsActive(); }));
  sea.Step();
  EXPECT_EQ(heard, "last words, enough");
  // The manager hears of it first, with the player and then without, and the subscribers come
  // after it.
  EXPECT_EQ(harbour.log, "closing closed heard ");

  // The same client comes again, is refused, and comes back once more.
  harbour.log.clear();
  harbour.isClosed = true;
  SharedSea::Client(client).Connect("127.0.0.1", sea.Server().Port());
  // A refused connection runs through the same steps, but it never had a player.
  EXPECT_TRUE(sea.Until([&] { return harbour.log == "refused closed heard "; }));
  // Gives the client time to learn of the refusal before it tries again.
  sea.StepFor(0.1);
  harbour.isClosed = false;
  SharedSea::Client(client).Connect("127.0.0.1", sea.Server().Port());
  EXPECT_TRUE(sea.Until([&] { return SharedSea::Client(client).IsReady(); }));
  harbour.log.clear();
  sea.server.Quit();
  // No step is needed: quitting closes the connections before it returns, and the stop is reported
  // ahead of them.
  EXPECT_EQ(harbour.log, "stop closing closed heard ");
  EXPECT_TRUE(sea.Until([&] { return !SharedSea::Client(client).IsActive(); }));
}

// The clocks start at different times, and frames of the two sides are out of step.
TEST(NetworkClock, IsRightAndSmooth) {
  std::minstd_rand random(5);
  auto share = [&] { return double(random()) / 2147483647.0; };
  NetworkClock clock;
  // The jitter is larger than the error that is allowed at the end, so passing on the latest
  // answer as it comes wouldn't be enough.
  const double ahead = 1234.5, delay = 0.05, jitter = 0.03, frame = 1 / 60.0;
  struct Answer {
    double arrival, asked, serverTime;
  };
  std::vector<Answer> underway;
  double now = 0, nextQuestion = 0, last = 0, worst = 0, worstStep = 0;
  // One minute of 60 frames a second.
  for (int i = 0; i < 60 * 60; ++i) {
    now += frame;
    clock.Advance(frame);
    std::erase_if(underway, [&](Answer& answer) {
      if (answer.arrival > now) return false;
      clock.AddAnswer(answer.asked, answer.serverTime, now);
      return true;
    });
    if (now >= nextQuestion) {
      // Questions are frequent until the clock has settled and come once a second from then on.
      nextQuestion = now + (clock.IsSettled() ? 1 : 0.1);
      const double arrival = now + ahead + delay + jitter * share();
      const double serverTime = std::ceil(arrival / frame) * frame;  // it waits for a frame
      // The answer leaves at serverTime, which is turned back into the client's time by
      // subtracting ahead, and then it travels with a delay of its own.
      underway.push_back({serverTime - ahead + delay + jitter * share(), now, serverTime});
    }
    const double estimate = now + clock.Difference();
    // The first five seconds or so are for settling and aren't judged.
    if (i > 300) {
      worst = std::max(worst, std::abs(estimate - (now + ahead)));
      // The estimate should advance by one frame per frame. A correction may bend this by 5% of a
      // frame, about 0.8 milliseconds, so the time neither jumps nor runs backwards.
      worstStep = std::max(worstStep, std::abs(estimate - last - frame));
    }
    last = estimate;
  }
  EXPECT_LT(worst, 0.010);
  EXPECT_LT(worstStep, 0.05 * frame);
}

}  // namespace
