#pragma once
#include <string>
#include <vector>

#include "engine/text.h"
#include "engine/ui/text.h"
#include "engine/world.h"

// What a player reads in the notice lines, without the marks that nobody sees. The lines are gone
// then.
inline std::string TakeNotices(World& client) {
  WorldScope scope(client);
  std::string all;
  for (Object* line : std::vector(client.FindAny("RewardNotifContainer")->Children())) {
    all += line->Get<Text>()->GetText();
    client.Destroy(line);
  }
  return WithoutMarks(all);
}
