#pragma once
#include "engine/component.h"
#include "engine/ui/pointer.h"

class Object;

// The button that opens and closes the map of all seas.
class WorldMapToggleUI : public Component, public ClickReceiver {
 public:
  bool IsWorldMapVisible() const;
  void SetWorldMapVisible(bool visible);
  void ToggleWorldMap() { SetWorldMapVisible(!IsWorldMapVisible()); }
  void OpenWorldMap() { SetWorldMapVisible(true); }
  void CloseWorldMap() { SetWorldMapVisible(false); }

  void OnPointerClick(const PointerEvent&) override { ToggleWorldMap(); }
  void Fields(FieldVisitor& field) override;
  void OnStart() override;

 private:
  Ref<Object> worldMapCanvas;
  bool startClosed = true, closeOnEscape = true;
};
