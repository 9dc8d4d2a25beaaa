#pragma once
#include <string>
#include <vector>

#include "engine/component.h"
#include "engine/cooldown.h"

// What one of the own ship's weapons uses, out of what the player has for it. He chooses; the first
// time the game may do so for him, and what is used up is chosen no more. The server remembers the
// choice for the next login.
class WeaponSupply : public Component {
 public:
  const std::string& Chosen() const { return chosen; }  // empty: nothing
  void Choose(const std::string& itemId);               // something that he has

  void OnUpdate() override;

 protected:
  explicit WeaponSupply(std::vector<std::string> itemIds) : itemIds(std::move(itemIds)) {}

  // The server's memory.
  virtual const std::string& Remembered() const = 0;
  virtual void Remember(const std::string& itemId) = 0;

 private:
  const std::vector<std::string> itemIds;  // the first that he has is chosen for him
  std::string chosen;
  bool isKnown = false;  // what he has: it arrives a moment after the ship
  Cooldown telling;
};
