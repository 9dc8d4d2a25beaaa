#pragma once
#include <functional>
#include <vector>

class Connection;

struct Loot {
  int gold = 0, pearls = 0, exp = 0;
};

// Who did how much damage to a ship or an animal, in the order of their first hits. They share what
// it leaves.
class DamageShares {
 public:
  void Add(int playerId, int damage);  // an id of 0 or less is nobody's
  bool Has(int playerId) const;
  bool IsEmpty() const { return shares.empty(); }
  void Clear() { shares.clear(); }

  // Pays everybody his part, and a little in any case, whether he is still there or not. `tell`
  // hears of those who are online.
  using Tell = std::function<void(Connection& player, const Loot& part)>;
  void PayOut(const Loot& whole, const Tell& tell) const;

 private:
  struct Share {
    int playerId, damage;
  };
  std::vector<Share> shares;
};
