#pragma once
#include "net/net_component.h"

// The shop.
class MarketUI : public NetComponent {
 public:
  static bool IsMouseOverAnyIMGUI() { return false; }  // a window that registers its rectangle
};
