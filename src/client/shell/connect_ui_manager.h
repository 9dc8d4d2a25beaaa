#pragma once
#include <string>
#include <vector>

#include "engine/object.h"

class NetworkManager;

// A plain panel that connects to a given server without a login, for trying things out. Buttons of
// a scene may call its operations.
class ConnectUIManager : public Component {
 public:
  void Connect();
  void Host();  // server and client at once
  void Disconnect();

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnStart() override { ShowConnected(); }

 private:
  void ShowConnected();
  Routine ConnectInTime();

  Ref<NetworkManager> manager;
  Ref<Object> connectPanel;
  std::vector<Ref<Object>> uiToEnableOnConnected;
  std::string serverAddress = "127.0.0.1";
  float connectTimeout = 10;
};
