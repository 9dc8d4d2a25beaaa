#pragma once

// Notices when a client's program stood still.
class ClientFreezeDetector {
 public:
  static void ActivateWorldHardResyncWindow(float) {}
  static bool IsWorldHardResyncWindowActive() { return false; }
};
