#pragma once
#include <tuple>

#include "client/kit/rows.h"

// The badges that a captain may wear beside his name, one at a time.
class BadgePopup : public Component {
 public:
  void OnCreate() override;
  void OnUpdate() override;
  void OnDisable() override;

 private:
  struct Badge {
    std::string name, picture;
    bool isBattlePoints = false, isEarlyPirate = false, isWorn = false;
    bool operator==(const Badge&) const = default;
  };
  void Wear(const Badge& badge);

  Rows<Badge> badges;
  std::tuple<int, int, bool, bool> shown;  // account, medal, what is to be seen
};
