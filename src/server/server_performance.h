#pragma once
#include "engine/component.h"

// Watches the server's frame time: publishes how the last second went and logs frames that took too
// long, together with what made them slow.
class ServerPerformance final : public Component {
 public:
  // Of the last full second; 0 before the first one has passed.
  static float SmoothedServerFps();
  static float SmoothedServerFrameMs();

  void Fields(FieldVisitor& field) override;
  void OnUpdate() override;

 private:
  void FinishSecond();
  void LogSpike(double frameMs);

  float spikeThresholdMs = 100;
  int maxSpikeLogsPerMinute = 10;

  double second = 0;  // what has passed of it, and its frames
  int frames = 0;
  double processorSeconds = 0, processorPercent = 0;

  double spikeWindowEnd = 0;
  int spikeLogs = 0;
};
