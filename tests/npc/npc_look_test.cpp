/*
 * Spawns computer ships on the server and inspects the client's copies: pictures, wake, fading,
 * labels, damage numbers and the panel of attackers. Changes made to a server ship need some steps
 * of the sea before the client shows them, while other tests alter the client's copy directly to
 * get an exact position, course or map. The client's world is current throughout, so server calls
 * that depend on the current world open a scope of their own.
 */
#include "client/hud/combat_target_ui.h"
#include "client/hud/floating_damage_text.h"
#include "client/view/ship_visual_anim8_dir_from_npc.h"
#include "client/view/world_health_bar.h"
#include "combat/entity_fade_effect.h"
#include "engine/draw/camera.h"
#include "engine/draw/particles.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/draw/world_text.h"
#include "engine/ui/text.h"
#include "net/record.h"
#include "npc/npc_auto_wander.h"
#include "npc/npc_selection_ring.h"
#include "npc/npc_ship.h"
#include "world/map_zone_manager.h"
#include "world/npc_route_move.h"
#include "world/sea_test.h"

namespace {

// What a player sees of computer ships: the client's world is the current one.
struct NpcLookTest : testing::Test {
  NpcLookTest() {
    client.Create("MainCamera").Add<Camera>().halfHeight = 7;
    client.Instantiate(*client.Template("screens/hud"));
    sea.StepFor(0.1);
  }
  // One that stays where it is, as the server has it.
  NpcShip& Spawn(Vec2 place, const char* hull = "NpcSloop") {
    // The ship must be created and announced in the server's world. Its wandering is removed and
    // its map and health are set before Spawn, so that the client's first sight of it is already
    // complete.
    WorldScope scope(sea.server);
    Object& object = sea.server.Instantiate(*sea.server.Template(hull), Vec3(place));
    sea.server.Destroy(object.Get<NpcAutoWander_UseShipRouteMove>());
    auto& ship = *object.Get<NpcShip>();
    ship.mapId = "1-1";
    ship.hp = ship.maxHp = 3000;
    NetServer::Current().Spawn(object);
    return ship;
  }
  // Looks in the current world and does not check for null, so the ship must have reached the
  // client and the client's scope must be in force.
  NpcShip& Seen(const NpcShip& ship) { return *FindSpawned(ship.NetId())->Get<NpcShip>(); }
  static SpriteRenderer& Picture(const NpcShip& seen) {
    return *seen.GetObject().Child("Ship")->Get<SpriteRenderer>();
  }
  template <class T = Visual>
  static T& Part(const Component& seen, const char* name) {
    return *seen.GetObject().FindBelow(name)->Get<T>();
  }
  Object& Hud(const std::string& name) { return *client.FindAny(name); }

  Sea sea;
  World& client = sea.Join({.headless = false});
  // Declared last, so it is opened once the client exists and closed before the sea goes away.
  WorldScope scope{client};
};

TEST_F(NpcLookTest, TurnsWithItsCourseAndBurnsWhenBadlyHurt) {
  NpcShip& ship = Spawn({3, 2});
  sea.StepFor(0.5);
  NpcShip& seen = Seen(ship);
  const auto frameAt = [&](float degrees) {
    const float angle = degrees * 0.0174533f;
    Writer out;
    // The course is handed to the client's copy as if it had come with a spawn message, which
    // gives exact angles without having to sail them on the server.
    out.Write(NpcCourse{.place = {3, 2}, .heading = {std::cos(angle), std::sin(angle)}});
    Reader in(out.Bytes());
    seen.Get<NpcRouteMove>()->ReadSpawnPayload(in);
    sea.Step();
    return Picture(seen).GetSprite()->name;
  };
  // The order matters, because the picture holds on to its direction: going up, 33 degrees still
  // shows right1 and 36 switches to upRight, but on the way back 22 keeps upRight and 20 is needed
  // to return.
  const std::pair<float, const char*> courses[] = {{20, "right1"},  {33, "right1"}, {36, "upRight"},
                                                   {22, "upRight"}, {20, "right1"}, {-91, "down1"}};
  for (const auto& [degrees, frame] : courses) EXPECT_EQ(frameAt(degrees), frame) << degrees;
  // The damaged picture begins at 720 of 3000, which is 24 percent. The last course above left the
  // ship facing down.
  for (const auto& [hp, frame] : {std::pair{721, "down1"}, {720, "dmg_down1"}}) {
    ship.hp = hp;
    sea.StepFor(0.2);
    EXPECT_EQ(Picture(seen).GetSprite()->name, frame) << hp;
  }
}

TEST_F(NpcLookTest, LeavesAWakeWhileItSails) {
  NpcShip& ship = Spawn({-4, 2});
  sea.StepFor(0.5);
  // A wake without foam has bounds of no width. The copy is looked up again at each call.
  const auto hasFoam = [&] { return Part(Seen(ship), "Wake").WorldBounds().halfSize.x > 0; };
  EXPECT_FALSE(hasFoam());
  {
    WorldScope server(sea.server);
    ship.Get<NpcRouteMove>()->ServerSetTarget({2, 2});
  }
  sea.StepFor(1);
  EXPECT_TRUE(hasFoam());
  // By now the six units are sailed and the foam left behind has vanished too.
  sea.StepFor(5);
  EXPECT_FALSE(hasFoam());
}

TEST_F(NpcLookTest, FadesInOnceWhenItComesIntoSight) {
  NpcShip& ship = Spawn({-3, 2});
  ship.npcName = "Pirate";
  EXPECT_TRUE(sea.Until([&] { return FindSpawned(ship.NetId()); }));
  // The fade takes about 1.6 seconds: half the opacity is reached after 0.8, and after 1.65 it is
  // over. It must be called right after the ship appears, while the picture is still almost
  // invisible.
  const auto expectFadeIn = [&] {
    NpcShip& seen = Seen(ship);
    EXPECT_LT(Picture(seen).opacity, 0.02f) << "it may not flash";
    sea.StepFor(0.8);
    for (const Visual* part : {&Part(seen, "NpcNameLabel"), &Part(seen, "HealthBarFill")})
      EXPECT_NEAR(part->opacity, 0.5f, 0.02f);
    EXPECT_TRUE(seen.Get<EntityFadeEffect>()->IsFading());
    sea.StepFor(0.85);
    EXPECT_EQ(Picture(seen).opacity, 1);
    EXPECT_FALSE(seen.Get<EntityFadeEffect>()->IsFading());
  };
  expectFadeIn();

  {
    WorldScope server(sea.server);
    NetServer& net = NetServer::Current();
    // Sends the ship's state once more to each player. The check runs at each step, so even a
    // short flicker would be caught.
    net.ForEachConnection([&](Connection& player) { net.RepeatState(*ship.Identity(), player); });
  }
  sea.StepFor(0.5, [&] { EXPECT_EQ(Picture(Seen(ship)).opacity, 1) << "after a resync"; });

  // Changed on the client's copy alone: one step on another map is enough to count as gone, so its
  // return starts a new fade.
  Seen(ship).mapId = "1-2";
  sea.Step();
  Seen(ship).mapId = "1-1";
  sea.Step();
  expectFadeIn();
}

TEST_F(NpcLookTest, FadesTowardsTheEndOfItsRange) {
  NpcShip& ship = Spawn({0, 5});
  // Longer than the fade-in, which would otherwise lower the opacities measured below.
  sea.StepFor(2);
  NpcShip& seen = Seen(ship);
  seen.Get<EntityFadeEffect>()->interestRange = 10;
  const Vec3 own = sea.OwnShip(client).GetObject().Position();
  // With a range of 10 the ship is still solid at 5.3, half faded at 8 and gone at 10. The name
  // goes much earlier: it is hidden at 5.3 and back at 5.2. One copy is moved through the places
  // in this order.
  const struct {
    float distance, ship, name;
  } places[] = {{5, 1, 1}, {8, 0.5f, 0}, {5.3f, 1, 0}, {5.2f, 1, 1}, {10, 0, 0}};
  for (const auto& place : places) {
    seen.GetObject().SetPosition(own + Vec3(0, place.distance));
    sea.StepFor(0.1);
    EXPECT_NEAR(Picture(seen).opacity, place.ship, 0.001f) << place.distance;
    EXPECT_NEAR(Part(seen, "NpcNameLabel").opacity, place.name, 0.001f) << place.distance;
  }
}

TEST_F(NpcLookTest, LabelsKeepTheirSizeUnderShipsOfAnySize) {
  const NpcShip* ships[] = {&Spawn({-3, 2}), &Spawn({3, 2}, "TropicalLeviathan")};
  // Half of the 3000 that Spawn gives, so the filled part must be half as wide as its background
  // and start at the same left edge.
  for (const NpcShip* ship : ships) const_cast<NpcShip*>(ship)->hp = 1500;
  for (const float halfHeight : {3.f, 7.f, 12.f}) {
    Camera::Main()->halfHeight = halfHeight;
    sea.StepFor(0.5);
    for (const NpcShip* ship : ships) {
      const NpcShip& seen = Seen(*ship);
      // Turns half a width in world units into a whole width in pixels, hence the 2. PixelsPerUnit
      // follows the camera, so the bar's size in the world has to change with each zoom to stay at
      // 44.
      const float pixels = 2 * Camera::Main()->PixelsPerUnit() * 720 / 1080;
      const Bounds bar = Part(seen, "HealthBarBG").WorldBounds();
      const Bounds fill = Part(seen, "HealthBarFill").WorldBounds();
      const Bounds name = Part(seen, "NpcNameLabel").WorldBounds();
      EXPECT_NEAR(bar.halfSize.x * pixels, 44, 0.1f) << halfHeight;
      EXPECT_NEAR(fill.halfSize.x * 2, bar.halfSize.x, 0.001f);
      EXPECT_NEAR(fill.Min().x, bar.Min().x, 0.001f);
      EXPECT_EQ(Part(seen, "HealthBarFill").Tint(), (Color{0.95f, 0.65f, 0, 1}));
      // From top to bottom come hull, name and bar, with small overlaps allowed.
      EXPECT_LT(bar.Max().y, name.Min().y + 0.1f);
      EXPECT_LT(name.Max().y, Picture(seen).WorldBounds().Min().y + 0.4f) << "over the hull";
    }
  }
}

TEST_F(NpcLookTest, NumbersRiseAndFade) {
  const float perUnit = Camera::Main()->PixelsPerUnit() * 720 / 1080;
  FloatingDamageText::Spawn({}, 1234, {1, 1, 1, 0.2f});
  Object& number = *client.FindActive("DmgText");
  // Both icons join the number that is already there, one on each side, and gunpowder also
  // replaces its colour, including the low alpha it was spawned with.
  FloatingDamageText::SpawnIcon({}, "equipment/gunpowder", {});
  FloatingDamageText::SpawnIcon({}, "equipment/armor", {});
  const auto& text = *number.Get<WorldText>();
  EXPECT_EQ(text.Text(), "1234");
  EXPECT_EQ(text.Tint(), (Color{0.9f, 0.42f, 0, 1})) << "gunpowder colours a plain number";
  EXPECT_NEAR(number.Scale().y * perUnit, 20, 0.01f) << "the digits' height in pixels";
  const float left = number.Children()[0]->Position().x, right = number.Children()[1]->Position().x;
  EXPECT_LT(left, -0.3f);
  EXPECT_GT(right, 0.3f);

  // The number is solid until about 0.65 seconds and has lost half its opacity at 0.85. At that
  // rate it is gone at 1.05, just before the check at 1.07. Meanwhile it climbs 0.18 a second from
  // 0.75.
  sea.StepFor(0.65);
  EXPECT_NEAR(text.opacity, 1, 0.01f);
  sea.StepFor(0.2);
  EXPECT_NEAR(text.opacity, 0.5f, 0.01f);
  EXPECT_NEAR(number.Position().y, 0.75f + 0.85f * 0.18f, 0.01f);
  sea.StepFor(0.22);
  EXPECT_FALSE(client.FindActive("DmgText"));

  // A critical hit takes another colour from gunpowder than a plain number does.
  FloatingDamageText::SpawnCrit({}, 99);
  FloatingDamageText::SpawnIcon({}, "equipment/gunpowder", {});
  EXPECT_EQ(client.FindActive("CritText")->Get<WorldText>()->Tint(),
            (Color{0.78f, 0.63f, 0.02f, 1}));
}

TEST_F(NpcLookTest, ThePanelShowsTheLastSixAttackers) {
  std::vector<NpcShip*> ships;
  for (int i = 0; i < 7; ++i) {
    ships.push_back(&Spawn({-6.f + 2 * float(i), 3}));
    ships.back()->npcName = "Pirate " + std::to_string(i);
  }
  sea.StepFor(0.5);
  Object& own = sea.OwnShip(client).GetObject();
  client.Destroy(own.Get<CombatTargetUI>());  // it came before the frames that it shows
  auto& panel = own.Add<CombatTargetUI>();
  sea.Step();
  // Expects the first count rows to show consecutive ships, oldest attacker on top, and the
  // remaining rows to be hidden. The first row's name has no number.
  const auto readsFrom = [&](int first, int count) {
    for (int row = 0; row < 6; ++row) {
      Object& frame = Hud(row ? "megjuan" + std::to_string(row) : "megjuan");
      EXPECT_EQ(frame.IsActive(), row < count) << row;
      if (row >= count) continue;
      const std::string name = frame.FindBelow("_EmriText")->Get<Text>()->GetText();
      EXPECT_NE(name.find("Pirate " + std::to_string(first + row)), name.npos) << name;
    }
  };
  const auto hasRing = [&](int i) {
    return Seen(*ships[i]).Get<NpcSelectionRing>()->IsAttackVisible();
  };
  readsFrom(0, 0);
  // Seven attackers for six rows: the oldest one drops out and loses its ring as well.
  for (NpcShip* ship : ships) panel.OnBeingAttackedBy(Seen(*ship));
  sea.Step();
  readsFrom(1, 6);
  EXPECT_FALSE(hasRing(0));
  EXPECT_TRUE(hasRing(1));

  // Sunk on the server, the ship leaves the panel and the rows below it move up.
  ships[1]->hp = 0;
  sea.StepFor(0.1);
  readsFrom(2, 5);
  sea.StepFor(3);
  // The last ship's attack is renewed, so after another 3.2 seconds it is still listed, while the
  // others, last heard of more than 6 seconds ago, have expired.
  panel.OnBeingAttackedBy(Seen(*ships[6]));
  sea.StepFor(3.2);
  readsFrom(6, 1);
  EXPECT_FALSE(hasRing(5));

  panel.OnRepairingPlayer(*Seen(*ships[2]).Identity());
  sea.Step();
  EXPECT_TRUE(Hud("igjuaj").IsActive());
  // Removed from the client alone, without any notice to the panel, which has to find out by
  // itself.
  client.Destroy(&Seen(*ships[2]).GetObject());
  sea.Step();
  EXPECT_FALSE(Hud("igjuaj").IsActive()) << "whoever is gone is not shown";

  panel.OnRepairingPlayer(*Seen(*ships[3]).Identity());
  sea.Step();
  // The frames belong to the HUD and outlive the component, so it must hide them when it goes.
  // From here on panel is a dead reference.
  client.Destroy(&panel);
  sea.Step();
  EXPECT_FALSE(Hud("igjuaj").IsActive());
  readsFrom(0, 0);
}

}  // namespace
