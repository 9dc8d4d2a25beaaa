#pragma once
#include <cstdint>

#include "client/hud/fill_bar.h"
#include "engine/ui/text.h"

// The bar that shows the player's battle points and the way to the next rank.
class BattlePointsUI : public Component {
 public:
  // As the server last told; rank 0 is none.
  static int64_t LatestBp();
  static int LatestRank();

  static std::string Progress(int64_t points, int rank);  // "100 / 300", or "1,489,000 (MAX)"
  static float Share(int64_t points, int rank);           // of the next rank's points

  void OnCreate() override;
  void OnUpdate() override;

 private:
  Ref<Text> text;
  Ref<FillBar> bar;
  std::pair<int64_t, int> shown{-1, 0};  // points and rank
};
