#pragma once
#include <cstdint>
#include <string>

// Times what the server does in a frame. Switched off, a sample begins with 0 and costs nothing.
class ServerSpikeDiagnostics {
 public:
  static int64_t BeginSample() { return 0; }
  static void RecordSample(const char*, int64_t, const std::string& = {}, int = 1) {}
  static void RecordPlayerRoute() {}
  static void RecordPlayerRouteMs(int64_t) {}
};
