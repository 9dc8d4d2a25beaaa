#pragma once
#include <atomic>
#include <cstdio>
#include <string>

#include "engine/log.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/record.h"
#include "protocol/login_messages.h"

// A load-test client of the server on this machine. It counts itself once it has come into the
// world.
struct LoadClient {
  World world;
  bool isInWorld = false;

  LoadClient(int port, int number, std::atomic<int>& inWorld)
      : world({.arguments = {"-botIndex", std::to_string(number), "-port", std::to_string(port)}}) {
    WorldScope scope(world);
    world.LoadScenes({"world"});
    NetClient::Current().Handle<LoadingProgressMessage>([this, &inWorld](auto& message) {
      if (message.status != "Ready!" || isInWorld) return;
      isInWorld = true;
      ++inWorld;
    });
  }
};

// Keeps the log quiet, except for what went wrong.
struct Problems : LogCapture {
  ~Problems() {
    for (const Line& line : Lines())
      if (line.kind != LogKind::Plain) std::fprintf(stderr, "%s\n", line.text.c_str());
  }
};
