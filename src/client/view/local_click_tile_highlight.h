#pragma once
#include <string>

#include "engine/draw/sprite_renderer.h"
#include "engine/grid.h"
#include "engine/routine.h"
#include "net/net_component.h"

// Marks for a moment the cell where the player clicked: white if the ship can go there, red if not.
class LocalClickTileHighlight : public NetComponent {
 public:
  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnUpdate() override;
  void OnDisable() override;

 private:
  bool IsOnGlitter(Vec2 place) const;
  bool IsInvalidMoveClick(Vec2 place, Cell cell) const;
  void Show(Vec2 place);
  void Hide();

  std::string highlightTemplate;
  int highlightSortingOrder = 3, glitterHighlightSortingOrder = 6;
  double visibleSeconds = 1;  // 0 = until something else is clicked
  Color validClickColor{1, 1, 1, 43 / 255.f}, invalidClickColor{1, 0.25f, 0.25f, 0.3f};

  Ref<Grid> grid;
  Ref<SpriteRenderer> highlight;
  RoutineHandle hiding;
};
