#pragma once
#include <cstdint>
#include <source_location>

class NetIdentity;

// What features ask the network of the current world. "Is server" and "is client" are two
// questions; a world that does neither answers no to both.
bool IsServerActive();
bool IsClientActive();  // connecting or connected
bool IsClientConnected();
bool IsClientReady();  // connected, and it has been given a player object

// On a client, the own ship; none before the login.
NetIdentity* LocalPlayer();
// The spawned object with that id; none where this world doesn't know it.
NetIdentity* FindSpawned(uint32_t netId);

// Seconds of the server's clock at this moment, on both sides. Constant within a frame.
double NetworkTime();

// Opens an operation that only a server may run:  if (!ServerOnly()) return false;
// Logs a warning with the operation's signature when there is no active server.
bool ServerOnly(const std::source_location& where = std::source_location::current());
