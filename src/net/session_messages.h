#pragma once
#include "net/record.h"

// What the two sides say to each other without the game.

struct TimeQuestion {
  double asked;  // on the client's clock
  float roundTripTime;
};
struct TimeAnswer {
  double asked, serverTime;
};
struct TimeNotice {  // the first word of a server
  double serverTime;
};
struct PlayerRequest {};
