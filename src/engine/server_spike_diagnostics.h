#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// A short memory of where the server's time went, so that the log can name what made a frame slow.
// A step worth naming takes a sample around its work:
//
//   const int64_t start = ServerSpikeDiagnostics::BeginSample();
//   SpawnShips();
//   ServerSpikeDiagnostics::RecordSample("NpcSpawn", start);
//
// For the main thread only. In a world that isn't headless, samples begin with 0 and cost nothing.
class ServerSpikeDiagnostics {
 public:
  static int64_t BeginSample();
  static double ElapsedMs(int64_t start);

  // Samples of one name add up within a frame; the last detail stays. The name is a literal.
  static void RecordSample(const char* name, int64_t start, std::string_view detail = {},
                           int count = 1);
  static void RecordSampleMs(const char* name, double elapsedMs, std::string_view detail = {},
                             int count = 1);

  static void RecordPlayerRoute();
  static void RecordNpcRoute();

  static void RecordPlayerRouteMs(int64_t start);
  static void RecordNpcRouteMs(int64_t start);
  static void RecordLoginApplyMs(int64_t start);
  static void RecordLoginSpawnMs(int64_t start);
  static void RecordNetworkAddPlayerMs(int64_t start);
  static void RecordAoiRebuildMs(int64_t start, std::string_view detail = {}, int count = 1);
  static void RecordFullResyncMs(int64_t start, std::string_view detail = {}, int count = 1);

  // One line about the frame before this one, which took `frameMs`, with what the server had to
  // carry then.
  static std::string BuildSpikeSummary(double frameMs = 0, std::string_view load = {});
};
