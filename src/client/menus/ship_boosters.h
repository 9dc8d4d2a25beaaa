#pragma once
#include <tuple>

#include "client/kit/rows.h"

// What works for the captain all the time: boosters for good, premium until it ends.
class ShipBoosters : public Component {
 public:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  struct Card {
    const char *picture, *name, *bonus;
    std::string time;
    bool operator==(const Card&) const = default;
  };
  Rows<Card> cards;
  std::tuple<bool, bool, std::string> shown;  // gunner, vision, how long premium lasts
};
