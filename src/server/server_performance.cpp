/*
 * Adds up frame times until a second is full, then publishes the average rate and frame time,
 * which other systems read through the static methods. Single frames at or over the threshold are
 * logged as well, with figures on memory, threads and connections. The first 200 frames are left
 * out, and the number of such lines a minute is limited.
 */
#include "server/server_performance.h"

#include <malloc.h>

#include "engine/fields.h"
#include "engine/log.h"
#include "engine/numbers.h"
#include "engine/process.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "net/net_server.h"

static const Registered<ServerPerformance> registered;

static constexpr int startupFrames = 200;  // they may be slow

namespace {
struct LastSecond {
  float fps = 0, frameMs = 0;
};
const PerWorld<LastSecond> lastSecond;

std::string Megabytes(double bytes) { return FormatFixed(bytes / 1048576, 1); }
}  // namespace

float ServerPerformance::SmoothedServerFps() { return lastSecond->fps; }
float ServerPerformance::SmoothedServerFrameMs() { return lastSecond->frameMs; }

void ServerPerformance::Fields(FieldVisitor& field) {
  field("spikeThresholdMs", spikeThresholdMs);
  field("maxSpikeLogsPerMinute", maxSpikeLogsPerMinute);
}

void ServerPerformance::OnUpdate() {
  // The time since the frame before began is what that one took.
  const double passed = GetWorld().deltaTime;
  second += passed;
  ++frames;
  if (second >= 1) FinishSecond();

  // A window starts with the first frame after the last one ended. With a limit of 10, the
  // eleventh slow frame within it goes unlogged.
  if (GetWorld().time >= spikeWindowEnd) {
    spikeWindowEnd = GetWorld().time + 60;
    spikeLogs = 0;
  }
  if (passed * 1000 >= spikeThresholdMs && GetWorld().frame > startupFrames &&
      spikeLogs < maxSpikeLogsPerMinute) {
    ++spikeLogs;
    LogSpike(passed * 1000);
  }
}

// The frame that fills the second usually overshoots it, so the figures divide by the time that
// really passed: 50 frames in 1.02 seconds give 49.0 fps and 20.4 ms.
void ServerPerformance::FinishSecond() {
  *lastSecond = {float(frames / second), float(second * 1000 / frames)};
  // The process reports a running total, so the share comes from the difference. Several busy
  // threads can take it over 100: 1.5 processor seconds in one second are 150%.
  const double processorBefore = processorSeconds;
  processorSeconds = ReadProcessFigures().processorSeconds;
  processorPercent = (processorSeconds - processorBefore) / second * 100;
  // Reset last, since the figures above still need the old values.
  second = 0;
  frames = 0;
}

void ServerPerformance::LogSpike(double frameMs) {
  // Large blocks that are mapped on their own aren't part of uordblks, so hblkhd is added to it
  // below.
  const auto heap = mallinfo2();
  const ProcessFigures process = ReadProcessFigures();
  const NetServer& server = NetServer::Current();
  const std::string load = server.IsActive() ? Concat(" conns=", server.ConnectionCount(),
                                                      " spawned=", server.objects.Count())
                                             : "";
  PrintLine(Concat("[SERVER SPIKE] ", FormatFixed(frameMs, 0), "ms | frame#", GetWorld().frame,
                   " | ", ServerSpikeDiagnostics::BuildSpikeSummary(frameMs, load),
                   " runtime[gcDelta=0/0/0 gcTotal=0/0/0 heapMB=",
                   Megabytes(double(heap.uordblks + heap.hblkhd)),
                   " procMB=", Megabytes(double(process.workingSet)),
                   " privateMB=", Megabytes(double(process.privateMemory)),
                   " threads=", process.threads, " cpu1s=", FormatFixed(processorPercent, 1),
                   "% fps1s=", FormatFixed(lastSecond->fps, 1),
                   " frameAvg1s=", FormatFixed(lastSecond->frameMs, 1), "ms]"));
}
