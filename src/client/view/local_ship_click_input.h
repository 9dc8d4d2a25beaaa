#pragma once
#include <cmath>
#include <optional>
#include <string>

#include "net/net_component.h"

class Camera;
class GlitterEntity;
class Grid;
class QuestIslandIcon;

// Sends the own ship where the player clicks or taps, or onto the flotsam there. Clicks that mean
// something else (a window, a ship, a creature, an island) are left to others; what remains goes to
// the server, which plans the way. A click that comes too soon after the last one waits, and a
// newer one takes its place.
class LocalShipClickInput : public NetComponent {
 public:
  // The next click goes out at once, whatever was sent before.
  void ResetLocalSendStateAfterResync();

  // Whose ship or what animal the player means with a click there, if any. A click that is meant
  // for one doesn't move the own ship.
  NetIdentity* FindTarget(Vec2 place) const;
  GlitterEntity* FindGlitter(Vec2 place) const;
  uint32_t NpcLayers() const;  // of computer ships, animals and what floats on the sea

  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnLocalPlayerStart() override;
  void OnUpdate() override;

 private:
  struct Click {
    bool isPrimary = false;  // the left button or a finger
    bool isRight = false;
    bool isForced = false;  // the ship sails there even if something else is under the pointer
    bool isHeld = false;    // no new press
    explicit operator bool() const { return isPrimary || isRight || isForced || isHeld; }
  };
  Click ReadClick() const;
  // The place to which the click sends the ship, if it does.
  std::optional<Vec2> TargetOf(const Click& click);
  bool IsMovementBlocked() const;
  void Send(Vec2 target);

  bool IsIsland(Vec2 place) const;
  std::optional<Vec2> WaterBesideSign(Vec2 place) const;  // of a quest giver, which stands ashore
  NetIdentity* FindOtherPlayer(Vec2 place) const;
  QuestIslandIcon* FindQuestIslandIcon(Vec2 place) const;

  std::string npcMask;           // a layer; none = computer ships are no obstacle to clicks
  float npcClickRadius = 0.15f;  // around the pointer, in world units
  float sendRateHz = 20;
  float duplicateTargetCooldown = 0.15f;  // seconds, for the same cell
  float clickCooldown = 0.1f, movingTurnCooldownMultiplier = 0.45f;
  bool allowHoldToMove = false;

  Ref<Camera> camera;
  Ref<Grid> grid;
  std::optional<Vec2> waiting, lastSent;
  double nextSend = 0, lastSentTime = 0, lastClick = -INFINITY;
};
