#pragma once

// Notices when a client's program stood still.
class ClientFreezeDetector {
 public:
  static bool IsWorldHardResyncWindowActive() { return false; }
};
