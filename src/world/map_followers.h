#pragma once
#include <string>

class BoxCollider;

// What reacts on a client when its own ship comes to another map. A component derives from one of
// these; the ship's MapZoneManager calls all that there are in the world, inactive ones too.

// Belongs to one map and is hidden while the own ship is on another: ships, animals, glitters.
struct MapResident {
  virtual const std::string& HomeMapId() const = 0;  // empty = at home everywhere
  virtual void ClientSetVisibleForMap(bool visible) = 0;
};

// Shows the sea around the own ship: the camera, the minimap's parts, the coordinates.
struct MapView {
  virtual void UpdateSeaBounds(BoxCollider& sea) = 0;
};

// A projectile, flash, splash or floating text. It is destroyed with its object when the own ship
// leaves the map.
struct TransientEffect {
  virtual ~TransientEffect() = default;
};
