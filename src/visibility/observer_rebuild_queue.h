#pragma once
#include <vector>

#include "engine/component.h"

class NetIdentity;

// Spreads observer rebuilds that can wait over several frames.
class ObserverRebuildQueue : public Component {
 public:
  static constexpr int MaxRebuildsPerFrame = 24;

  static void Enqueue(NetIdentity& identity);  // once, until its turn comes

  void OnUpdate() override;

 private:
  std::vector<Ref<NetIdentity>> queue;
};
