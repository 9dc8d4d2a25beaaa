/*
 * Plays a captain with mouse and keys on his own client and checks what FireControl selects, when
 * it fires and what he is told. Click and Press feed the input of the client's world and step
 * once; after that the tests read FireControl there and the rounds on the server. Time is stepped
 * by hand, so waits on both sides of a limit show where it lies.
 */
#include "combat/fire_control.h"

#include "client/hud/ammo_selection_ui.h"
#include "client/shell/game_keybinds.h"
#include "client/view/viewport_frame_controller.h"
#include "combat/fight.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "engine/draw/camera.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/input.h"
#include "engine/text.h"
#include "engine/ui/canvas.h"
#include "engine/ui/input_field.h"
#include "engine/ui/text.h"
#include "npc/npc_selection_ring.h"
#include "player/player_inventory.h"

namespace {

// A player at mouse and keyboard.
struct FireControlTest : testing::Test {
  FireControlTest() {
    Equip();
    WorldScope scope(client);
    Object& camera = client.Create("MainCamera");
    camera.Add<Camera>().halfHeight = 7;
    camera.SetPosition(Vec3(sea.Middle(), -10));
    own.GetObject().Add<AmmoSelectionUI>();
    sea.StepFor(0.2);
  }
  void Equip() {
    auto& bag = sea.Part<PlayerInventory>(client);
    bag.AddToActive("cannon_50pound", 25);
    bag.AddAmmo("ammo_hollow", 1000);
  }
  void Click(Vec2 place) {
    WorldScope scope(client);
    // Goes through the camera to the screen, so the game has to find the place under the mouse by
    // itself.
    Input::Get().Click(Camera::Main()->WorldToScreen(Vec3(sea.Middle() + place)));
    sea.Step();
  }
  void Press(int key) {
    WorldScope scope(client);
    Input::Get().Press(key);
    sea.Step();
    Input::Get().Release(key);
  }
  int CountRounds() { return sea.Part<PlayerInventory>(client).GetAmmoCount("ammo_hollow"); }
  std::string Read() {  // and forget
    WorldScope scope(client);
    std::string all;
    Object* lines = client.FindAny("RewardNotifContainer");
    if (!lines) return all;
    // Walks a copy, since destroying a line may change the list of children.
    for (Object* line : std::vector(lines->Children())) {
      all += line->Get<Text>()->GetText();
      client.Destroy(line);
    }
    return all;
  }
  bool HasSign() {
    return own.GetObject().FindBelow("CannonIndicator")->Get<SpriteRenderer>()->IsEnabled();
  }

  // These are built in the order they are declared, and each needs the one before it.
  Fight sea;
  World& client = sea.Join({0, 0}, {.headless = false});
  FireControl& own = sea.Own<FireControl>(client);
};

TEST_F(FireControlTest, TheFirstClickSelectsAndADoubleClickFires) {
  NpcShip& ship = sea.SpawnNpc({4, 0});
  Press(' ');
  EXPECT_EQ(Read(), "Select a target first.");
  const auto& rings = *sea.Seen(client, ship).Get<NpcSelectionRing>();
  Click({4, 0});
  EXPECT_EQ(own.Selected(), &sea.Seen(client, ship));
  EXPECT_TRUE(rings.IsSelectVisible());
  // Comes one step after the selecting click, yet fires nothing: that first click is not half of a
  // double click.
  Click({4, 0});
  sea.StepFor(0.5);
  Click({4, 0});
  EXPECT_FALSE(own.IsFiring()) << "two slow clicks";
  sea.StepFor(0.2);
  Click({4, 0});
  EXPECT_TRUE(own.IsFiring());
  EXPECT_TRUE(rings.IsAttackVisible());
  EXPECT_FALSE(rings.IsSelectVisible());
  sea.StepFor(7);
  // Volleys at about 0, 2.5 and 5 s; the fourth is due only at 7.5 s. The count also shows that
  // none of the clicks before fired.
  EXPECT_EQ(CountRounds(), 1000 - 3 * 25);
  EXPECT_TRUE(HasSign());
  Click({-3, 0});
  EXPECT_TRUE(own.Selected()) << "a click on the sea";
  Press('x');
  EXPECT_FALSE(own.IsFiring());
  sea.Step();
  EXPECT_FALSE(HasSign());
  EXPECT_TRUE(rings.IsSelectVisible());
  EXPECT_FALSE(rings.IsAttackVisible());
}

TEST_F(FireControlTest, APlayersShipIsSelectedByAClickAnywhereOnIt) {
  const NetIdentity& other = sea.Seen(client, sea.ServerShip(sea.Join({3, 0})));
  for (const float height : {-0.25f, -0.1f, 0.1f, 0.25f, 0.4f, 0.6f, 0.75f, 0.9f}) {
    own.Select(nullptr);
    Click({3, height});
    EXPECT_EQ(own.Selected(), &other) << height;
    // The click that selects must not send the ship sailing as well; the one beside the target
    // below does.
    sea.StepFor(0.2);
    EXPECT_FALSE(sea.OwnShip(client).IsMovingForVisual()) << height;
  }
  own.Select(nullptr);
  Click({4, 0.4f});
  EXPECT_FALSE(own.Selected());
  sea.StepFor(0.2);
  EXPECT_TRUE(sea.OwnShip(client).IsMovingForVisual());
}

TEST_F(FireControlTest, HearsItsKeyUnlessThePlayerTypes) {
  sea.SpawnNpc({4, 0});
  Click({4, 0});
  Ref<InputField> field;
  {
    WorldScope scope(client);
    GameKeybinds::Get().Attack = 'r';
    Object& canvas = client.Create("Canvas");
    canvas.Add<Canvas>();
    field = client.Create("Field", &canvas).Add<InputField>();
    field->Focus();
  }
  sea.Step();
  Press('r');
  EXPECT_FALSE(own.IsFiring()) << "a letter of a text";
  client.Destroy(field.Get());
  sea.Step();
  Press(' ');
  EXPECT_FALSE(own.IsFiring());
  Press('r');
  EXPECT_TRUE(own.IsFiring());
}

TEST_F(FireControlTest, FiresByItselfAtWhoComesIntoRangeSoon) {
  NpcShip& ship = sea.SpawnNpc({0, 5});
  Click({0, 5});
  const auto place = [&](Vec2 there) {
    sea.Place(client, there);
    WorldScope scope(client);
    // Placed on the server above and on the client here, so both have the ship there at once.
    sea.OwnShip(client).ForceTeleportSnap(Vec3(sea.Middle() + there), 0);
  };
  // An order from out of range is kept for about 2 s. After 1.8 s the ship still fires on coming
  // into range, from 5 to 4.6 units, and nothing is said; after 2.1 s the order has lapsed with a
  // notice.
  for (const double wait : {1.8, 2.1}) {
    place({0, 0});
    sea.StepFor(0.3);
    Press(' ');
    EXPECT_FALSE(own.IsFiring());
    sea.StepFor(wait);
    place({0, 0.4f});
    sea.StepFor(0.1);
    EXPECT_EQ(own.IsFiring(), wait < 2) << wait;
    EXPECT_EQ(Read(), wait < 2 ? "" : "Too far away.");
    Press('x');
  }
  EXPECT_TRUE(sea.Seen(client, ship).IsAlive());

  place({0, 0});
  sea.StepFor(0.3);
  // Five presses 0.5 s apart: a new one must not put the notice off, nor bring a second.
  for (int i = 0; i < 5; ++i) {  // an impatient player hears of it, too
    Press(' ');
    sea.StepFor(0.5);
  }
  EXPECT_EQ(Read(), "Too far away.");
}

TEST_F(FireControlTest, ASunkPlayerStaysSelectedUntilHisWreckLeaves) {
  World& other = sea.Join({3, 0});
  auto& health = sea.Part<PlayerHealth>(other);
  for (const bool isAttacked : {false, true}) {
    Click({3, 0});
    if (isAttacked) Press(' ');
    EXPECT_EQ(own.IsFiring(), isAttacked);
    health.TakeDamage(+health.hp);
    sea.StepFor(0.8);
    // Firing ends with the sinking, but the selection still stands at 0.8 s and is gone at 2.3 s.
    EXPECT_FALSE(own.IsFiring());
    EXPECT_EQ(own.Selected(), &sea.Seen(client, health));
    sea.StepFor(1.5);
    EXPECT_FALSE(own.Selected() || own.Target());

    health.ServerRespawn(15000);
    sea.Part<MapZoneManager>(other).ServerTeleportToMap(sea.mapId, 0, 0);
    sea.Place(other, {3, 0});
    sea.StepFor(1);
  }
}

TEST_F(FireControlTest, EndsWithTheRoundsTheRangeOrTheTarget) {
  sea.SpawnNpc({4, 0});
  NpcShip& weak = sea.SpawnNpc({-4, 0}, 100);
  Click({4, 0});
  Press(' ');
  sea.StepFor(0.3);
  // Now 8 units from the ship at x = 4, beyond the reach of the cannons.
  sea.Place(client, {-4, 0});
  sea.StepFor(3);
  EXPECT_FALSE(own.IsFiring());

  sea.Place(client, {0, 0});
  sea.StepFor(0.5);
  Click({-4, 0});
  Press(' ');
  sea.StepFor(0.5);
  EXPECT_TRUE(weak.isDead);
  EXPECT_FALSE(own.IsFiring());
  EXPECT_TRUE(own.Target());
  sea.StepFor(2.6);
  EXPECT_FALSE(own.Target() || own.Selected());

  auto& bag = sea.Part<PlayerInventory>(client);
  // Leaves 30 rounds: one volley of 25, one of the last 5, and then firing ends without a notice.
  bag.ConsumeAmmo("ammo_hollow", CountRounds() - 30);
  sea.StepFor(1);
  Read();
  Click({4, 0});
  Press(' ');
  sea.StepFor(6);
  EXPECT_EQ(CountRounds(), 0);
  EXPECT_FALSE(own.IsFiring());
  EXPECT_EQ(Read(), "");
  Press(' ');
  EXPECT_EQ(Read(), "You don't have cannonballs");
  sea.StepFor(3);
  bag.MoveAllToStorage();
  sea.StepFor(1);
  Press(' ');
  EXPECT_EQ(Read(), "Mount them: Ship, Equipment.You don't have cannons") << "the last on top";
  Press(' ');
  EXPECT_EQ(Read(), "") << "not twice at once";
  // With no cannons in storage either, the advice to mount them is dropped.
  bag.RemoveAllFromStorage("cannon_50pound");
  sea.StepFor(2);
  Press(' ');
  EXPECT_EQ(Read(), "You don't have cannons");
}

}  // namespace
