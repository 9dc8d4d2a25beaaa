#pragma once
#include "engine/component.h"

// The auctions, within the shop's window.
class BidMarketCanvasUI : public Component {
 public:
  bool IsVisible() const { return false; }
  void HidePanel() {}
};
