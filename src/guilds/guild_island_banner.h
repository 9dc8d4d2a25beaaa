#pragma once
#include <string>

#include "engine/component.h"

class WorldText;

// Tells from afar whose a guild island is: the tag of its guild above it, green for the own one and
// red for any other.
class GuildIslandBanner : public Component {
 public:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  Ref<WorldText> tag;
  std::string shown;
};
