#pragma once
#include <string>
#include <vector>

#include "engine/component.h"
#include "engine/draw/sprite.h"

class Particles;
class SpriteRenderer;

// What a client shows of a guild island's tower, to be read from afar: a flag in the colour of who
// holds it, smoke and fire when it is hurt, and smouldering ruins while it is sunk.
class GuildTowerLook : public Component {
 public:
  // Green for the player's own guild, red for any other, white for nobody.
  static Color ColorOf(const std::string& ownerTag);

  void OnCreate() override;
  void OnUpdate() override;

 private:
  Particles& AddSmoke(const char* name);

  Ref<SpriteRenderer> body, flag, ruin, foam;
  Ref<Particles> smoke, fire;
  std::vector<Sprite> waving;
};
