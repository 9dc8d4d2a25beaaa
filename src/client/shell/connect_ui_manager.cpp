/*
 * Connects a client to a fixed address and swaps the connect panel for the objects meant for play.
 * Connect only starts the attempt; the routine ConnectInTime then watches it from frame to frame
 * and calls ShowConnected on success.
 */
#include "client/shell/connect_ui_manager.h"

#include "engine/fields.h"
#include "engine/log.h"
#include "engine/ui/operation.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/network_manager.h"

static const Registered<ConnectUIManager> registered;
// Scenes name an operation by its text, so renaming one here cuts off the buttons that use it.
static const OfferedOperation connect("ConnectUIManager.Connect", &ConnectUIManager::Connect);
static const OfferedOperation host("ConnectUIManager.Host", &ConnectUIManager::Host);
static const OfferedOperation disconnect("ConnectUIManager.Disconnect",
                                         &ConnectUIManager::Disconnect);

void ConnectUIManager::Fields(FieldVisitor& field) {
  field("manager", manager);
  field("connectPanel", connectPanel);
  field("uiToEnableOnConnected", uiToEnableOnConnected);
  field("serverAddress", serverAddress);
  field("connectTimeout", connectTimeout);
}

void ConnectUIManager::OnCreate() {
  // A manager set in the scene goes first; the search only fills a gap.
  if (!manager) manager = GetWorld().FindFirst<NetworkManager>();
}

void ConnectUIManager::ShowConnected() {
  if (connectPanel) connectPanel->SetActive(false);
  for (auto& element : uiToEnableOnConnected)
    if (element) element->SetActive(true);
}

void ConnectUIManager::Connect() {
  Log("Connect clicked");
  if (!manager) return LogError("ConnectUIManager: no NetworkManager found");
  manager->serverAddress = serverAddress;
  Log("Starting client to ", serverAddress);
  manager->Connect();
  Start(ConnectInTime());
}

Routine ConnectUIManager::ConnectInTime() {
  // Looks once a frame until the client is connected or connectTimeout seconds of world time have
  // passed, 10 unless the scene says otherwise.
  for (double end = GetWorld().time + connectTimeout;
       !IsClientConnected() && GetWorld().time < end;)
    co_await NextFrame{};
  if (!IsClientConnected()) {
    LogWarning("Connect timed out or failed");
    co_return;
  }
  Log("Connected to server");
  ShowConnected();
}

void ConnectUIManager::Host() {
  if (!manager) return;
  // The server starts first, so that the client has something to connect to.
  manager->StartServer();
  manager->Connect();
}

void ConnectUIManager::Disconnect() {
  // A connected client leaves and the server is left alone; the server is stopped only when no
  // client is connected here.
  if (IsClientConnected())
    NetClient::Current().Disconnect();
  else if (manager && IsServerActive())
    manager->StopServer();
}
