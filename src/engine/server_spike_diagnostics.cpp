/*
 * Adds up where a headless world's frame spent its time and turns that into one log line. A caller
 * takes a start from BeginSample and hands it to a Record method after the work; RecordPhase adds
 * the time to a fixed phase and also passes it on as a named sample. The numbers land in one of
 * two slots chosen by the frame's parity, which ThisFrame clears at the first record of a new
 * frame. BuildSpikeSummary reads the slot of the frame before and falls back to the current one.
 */
#include "engine/server_spike_diagnostics.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <vector>

#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/world.h"

namespace {
// The enumerators index the names and the arrays of FrameStats, and so do those of Phase: a new
// one needs its name at the same place, before the closing count.
enum Counter { PlayerRoutes, NpcRoutes, CounterCount };
constexpr const char* counterNames[] = {"playerRoutes", "npcRoutes"};

enum Phase {
  PlayerRoute,
  NpcRoute,
  LoginApply,
  LoginSpawn,
  NetworkAddPlayer,
  AoiRebuild,
  FullResync,
  PhaseCount
};
constexpr const char* phaseNames[] = {"PlayerRoute",      "NpcRoute",   "LoginApply", "LoginSpawn",
                                      "NetworkAddPlayer", "AOIRebuild", "FullResync"};

constexpr double shownMs = 0.01;  // less isn't worth a word

struct NamedSample {
  std::string_view name;
  std::string detail;
  double ms = 0;
  int count = 0;
};

struct FrameStats {
  uint64_t frame = 0;
  std::array<int, CounterCount> counters{};
  std::array<double, PhaseCount> phases{};
  std::array<NamedSample, 16> samples;
  size_t sampleCount = 0;

  void BeginFrame(uint64_t number) {
    frame = number;
    counters = {};
    phases = {};
    // Old samples stay in the array beyond this count; SampleFor resets a slot when it hands it
    // out.
    sampleCount = 0;
  }

  // The sample of that name, if there is room for it: a full frame gives up its smallest one.
  NamedSample* SampleFor(std::string_view name, double ms) {
    const auto end = samples.begin() + ptrdiff_t(sampleCount);
    const auto found = std::find_if(samples.begin(), end, [&](auto& s) { return s.name == name; });
    if (found != end) return &*found;
    NamedSample* slot;
    if (sampleCount < samples.size()) {
      slot = &samples[sampleCount++];
    } else {
      slot = &*std::min_element(samples.begin(), end, [](auto& a, auto& b) { return a.ms < b.ms; });
      // With 16 names taken and the smallest at 0.2 ms, a new one of 0.1 ms is dropped, while one
      // of 0.5 ms takes over the slot and the 0.2 ms are forgotten.
      if (slot->ms >= ms) return nullptr;
    }
    slot->name = name;
    slot->detail.clear();  // keeps its memory
    slot->ms = 0;
    slot->count = 0;
    return slot;
  }
};

// This frame and the one before.
PerWorld<std::array<FrameStats, 2>> frames;

bool IsEnabled() { return World::Current().headless; }

FrameStats& ThisFrame() {
  const uint64_t frame = World::Current().frame;
  FrameStats& stats = (*frames)[frame % 2];
  // Frame 8 finds frame 6 in slot 0 and clears it, while slot 1 still holds frame 7. A frame that
  // records nothing leaves its slot stale, so a reader must compare the number.
  if (stats.frame != frame) stats.BeginFrame(frame);
  return stats;
}

void Count(Counter counter) {
  if (IsEnabled()) ++ThisFrame().counters[counter];
}

void RecordPhase(Phase phase, int64_t start, std::string_view detail = {}, int count = 1) {
  const double ms = ServerSpikeDiagnostics::ElapsedMs(start);
  if (!IsEnabled() || ms <= 0) return;
  ThisFrame().phases[phase] += ms;
  // The phase keeps its total even if a full frame has no room for the sample.
  ServerSpikeDiagnostics::RecordSampleMs(phaseNames[phase], ms, detail, count);
}

// "12.34ms/56%", the share only of a frame whose length is known.
std::string Share(double ms, double frameMs) {
  const std::string time = Concat(FormatFixed(ms, 2), "ms");
  return frameMs > shownMs ? Concat(time, '/', FormatFixed(ms / frameMs * 100, 0), '%') : time;
}

struct Entry {
  double ms;
  std::string text;
};
// The largest first.
std::string List(const char* title, std::vector<Entry> entries, size_t most) {
  // Once sorted, the loop can stop at the first entry below shownMs.
  std::stable_sort(entries.begin(), entries.end(), [](auto& a, auto& b) { return a.ms > b.ms; });
  std::string list;
  for (size_t i = 0; i < std::min(entries.size(), most) && entries[i].ms >= shownMs; ++i)
    list += Concat(i ? ", " : "", entries[i].text);
  return Concat(' ', title, "=[", list, ']');
}

std::string Summary(const FrameStats& stats, double frameMs, std::string_view load) {
  std::string line = "diag";
  double accounted = 0;
  // Only samples are summed: phases are passed on as samples and would count twice.
  for (size_t i = 0; i < stats.sampleCount; ++i) accounted += stats.samples[i].ms;
  // Samples may lie inside one another, so their sum can pass the frame's length: 12 ms in a frame
  // of 10 leaves 0 unaccounted, not -2.
  if (frameMs > shownMs)
    line += Concat(" accounted=", Share(accounted, frameMs),
                   " unaccounted=", Share(std::max(frameMs - accounted, 0.0), frameMs));
  else if (accounted > shownMs)
    line += Concat(" accounted=", Share(accounted, frameMs));

  for (int i = 0; i < CounterCount; ++i)
    if (stats.counters[i]) line += Concat(' ', counterNames[i], '=', stats.counters[i]);

  std::vector<Entry> phases, culprits;
  for (int i = 0; i < PhaseCount; ++i)
    if (stats.phases[i] >= shownMs)
      phases.push_back(
          {stats.phases[i], Concat(phaseNames[i], '=', Share(stats.phases[i], frameMs))});
  if (!phases.empty()) line += List("top", phases, 5);

  for (size_t i = 0; i < stats.sampleCount; ++i) {
    const NamedSample& sample = stats.samples[i];
    std::string text = Concat(sample.name, '=', Share(sample.ms, frameMs));
    if (sample.count > 1) text += Concat(" x", sample.count);
    if (!sample.detail.empty()) text += Concat(" {", sample.detail, '}');
    culprits.push_back({sample.ms, std::move(text)});
  }
  if (!culprits.empty()) line += List("culprit", culprits, 6);

  // The load is appended as it comes, so a space before it is the caller's to bring.
  return line + Concat(load, " gc0=0 engineFrame=", stats.frame);
}
}  // namespace

int64_t ServerSpikeDiagnostics::BeginSample() {
  return IsEnabled() ? std::chrono::steady_clock::now().time_since_epoch().count() : 0;
}

double ServerSpikeDiagnostics::ElapsedMs(int64_t start) {
  using Clock = std::chrono::steady_clock;
  // 0 is BeginSample's mark for a world that takes no samples; without this test the result would
  // be all the time since the clock's epoch.
  if (!start) return 0;
  const Clock::duration passed = Clock::now().time_since_epoch() - Clock::duration(start);
  return std::chrono::duration<double, std::milli>(passed).count();
}

void ServerSpikeDiagnostics::RecordSample(const char* name, int64_t start, std::string_view detail,
                                          int count) {
  RecordSampleMs(name, ElapsedMs(start), detail, count);
}

void ServerSpikeDiagnostics::RecordSampleMs(const char* name, double elapsedMs,
                                            std::string_view detail, int count) {
  // Written this way round, the test turns away NaN as well.
  if (!IsEnabled() || !(elapsedMs > 0)) return;
  NamedSample* sample = ThisFrame().SampleFor(name, elapsedMs);
  if (!sample) return;
  sample->ms += elapsedMs;
  sample->count += std::max(count, 1);
  if (!detail.empty()) sample->detail = detail;
}

// These count calls and take no time; durations come separately through the Ms methods below.
void ServerSpikeDiagnostics::RecordPlayerRoute() { Count(PlayerRoutes); }
void ServerSpikeDiagnostics::RecordNpcRoute() { Count(NpcRoutes); }

void ServerSpikeDiagnostics::RecordPlayerRouteMs(int64_t start) { RecordPhase(PlayerRoute, start); }
void ServerSpikeDiagnostics::RecordNpcRouteMs(int64_t start) { RecordPhase(NpcRoute, start); }
void ServerSpikeDiagnostics::RecordLoginApplyMs(int64_t start) { RecordPhase(LoginApply, start); }
void ServerSpikeDiagnostics::RecordLoginSpawnMs(int64_t start) { RecordPhase(LoginSpawn, start); }
void ServerSpikeDiagnostics::RecordNetworkAddPlayerMs(int64_t start) {
  RecordPhase(NetworkAddPlayer, start);
}
void ServerSpikeDiagnostics::RecordAoiRebuildMs(int64_t start, std::string_view detail, int count) {
  RecordPhase(AoiRebuild, start, detail, count);
}
void ServerSpikeDiagnostics::RecordFullResyncMs(int64_t start, std::string_view detail, int count) {
  RecordPhase(FullResync, start, detail, count);
}

std::string ServerSpikeDiagnostics::BuildSpikeSummary(double frameMs, std::string_view load) {
  const uint64_t frame = World::Current().frame;
  // In frame 0, frame - 1 wraps to the largest uint64_t, which matches no slot.
  for (uint64_t candidate : {frame - 1, frame}) {
    const FrameStats& stats = (*frames)[candidate % 2];
    // Frame 0 is left out because an unused slot also says 0.
    if (stats.frame == candidate && candidate) return Summary(stats, frameMs, load);
  }
  return "diag=none";
}
