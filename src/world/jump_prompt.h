#pragma once
#include <string>

#include "client/hud/screen_text.h"
#include "engine/component.h"

// Offers the player a jump while the own ship is at an edge that leads to another map, by a button
// and a key. After damage it tells instead how long the maps without fights stay closed.
class JumpPrompt : public Component {
 public:
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  int SecondsLocked() const;
  void Offer(bool isPossible);
  void Refuse(const std::string& map, int seconds);
  void Jump();

  double keyWorksAt = 0, nextNotice = 0;
  std::string refusedMap;
  bool isOffered = false;
  ScreenText firstHint{"MapHintText", 22.5f, {0.5f, 0}, {0, 116}, {400, 30}};
  ScreenText secondHint{"MapHintText2", 22.5f, {0.5f, 0}, {0, 88}, {400, 30}};
};
