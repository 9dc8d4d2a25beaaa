#pragma once

class Object;

// What ends at a given time belongs to the player and not to the ship: how long each weapon and the
// speed stone still need, for how long the stone and Elmo's Fire still work, and what a player may
// not do so soon after a fight. A login brings a new ship, so the server keeps the times between
// the two.
class RunningTimes {
 public:
  static void Keep(Object& ship);    // that leaves the world, though its player may come back
  static void Resume(Object& ship);  // that has just become its player's
};
