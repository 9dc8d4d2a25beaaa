#pragma once
#include <set>

#include "engine/component.h"
#include "engine/cooldown.h"

// Brings aboard what players bought on the website, which writes it into the table
// `pending_rewards`. What can't be granted yet, because its player is away or the purse is full,
// stays there and holds up nobody else.
class WebShop : public Component {
 public:
  void OnUpdate() override;
  void ForcePollWebShopPendingRewards();  // now, instead of within 5 seconds

 private:
  void Deliver(int playerId);

  Cooldown polls;
  std::set<int> served;  // players whose delivery is under way
};
