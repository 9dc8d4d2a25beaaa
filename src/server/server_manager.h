#pragma once

class NetIdentity;

// The server's frame loop.
class ServerManager {
 public:
  static ServerManager* Instance() { return nullptr; }
  void ForceLocalizedAoiRebuild(NetIdentity&) {}
  void ForceFullResync(NetIdentity&) {}
};
