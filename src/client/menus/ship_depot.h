#pragma once
#include <tuple>

#include "client/kit/rows.h"
#include "engine/cooldown.h"
#include "net/net_call.h"

class InventoryUI;
class PlayerElite;
struct EliteDef;

// The captain's ships and their looks, and the ship that his elite points lead to next: the nearer
// it is, the more of it he sees.
class ShipDepot : public Component {
 public:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  struct Card {
    int level = 0;
    bool isOwned = false, isSelected = false, isWorn = false;
    bool operator==(const Card&) const = default;
  };
  void Fill(const Element& card, const Card& ship);
  void ShowGoal(const PlayerElite& fleet) const;
  void ShowShips(const PlayerElite& fleet);
  using Change = Command<int> InventoryUI::*;
  void Order(Change change, int level);

  Rows<Card> ships, designs;
  // Points, ship, look, all that he owns.
  std::tuple<int, int, int, std::vector<int>> shown{-1, 0, 0, {}};
  Cooldown changing;
};
