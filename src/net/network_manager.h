#pragma once
#include <string>

#include "engine/component.h"

class Connection;

// Brings a world's server or client up and down, from an object of the scene. The game derives its
// own and answers the steps below; its OnCreate calls this one's first. What it does every frame
// belongs into OnLateUpdate.
class NetworkManager : public Component {
 public:
  std::string serverAddress = "127.0.0.1";  // where clients connect
  std::string listenAddress;                // empty = every address of the machine
  int port = 7777;
  std::string playerTemplate = "Player";

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;

  void StartServer();  // throws a std::runtime_error with one clear line
  void StopServer();
  void Connect();

  virtual void OnServerStart() {}
  virtual bool OnConnectionOpening(Connection&) { return true; }  // false refuses it
  virtual void OnPlayerRequest(Connection& connection);           // gives it a copy of the template
  virtual void OnConnectionClosing(Connection&) {}                // it still has its player object
  virtual void OnConnectionClosed(Connection&) {}                 // the object is gone or detached
  virtual void OnServerStop() {}                                  // all connections are still there
  virtual void OnQuit();                                          // stops the server or disconnects
};
