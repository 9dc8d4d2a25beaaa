/*
 * Shows and hides a canvas object; the inline helpers go through SetWorldMapVisible, and toggling
 * asks IsWorldMapVisible first for the state to reverse.
 */
#pragma once
#include "engine/component.h"

class Object;

// Opens and closes the map of all seas.
class WorldMapToggleUI : public Component {
 public:
  bool IsWorldMapVisible() const;
  void SetWorldMapVisible(bool visible);
  void ToggleWorldMap() { SetWorldMapVisible(!IsWorldMapVisible()); }
  void OpenWorldMap() { SetWorldMapVisible(true); }
  void CloseWorldMap() { SetWorldMapVisible(false); }

  void Fields(FieldVisitor& field) override;
  void OnStart() override;

 private:
  Ref<Object> worldMapCanvas;
  bool startClosed = true, closeOnEscape = true;
};
