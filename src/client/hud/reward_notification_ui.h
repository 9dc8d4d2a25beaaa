#pragma once
#include <string>

#include "engine/component.h"

// The stack of lines that tell of rewards and refusals.
class RewardNotificationUI : public Component {
 public:
  static void EnsureExists() {}
  static RewardNotificationUI* Instance() { return nullptr; }
  void ShowLine(const std::string&) {}
};
