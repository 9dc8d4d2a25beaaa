#pragma once
#include <vector>

#include "client/view/sea_squares.h"
#include "engine/component.h"
#include "world/map_followers.h"

class Canvas;
class Object;
class Text;

// Labels the columns and rows of the sea at the edges of the view.
class CoordinateHUD_Overlay : public Component, public MapView {
 public:
  Ref<Object> seaTopLeftAnchor;
  float cellSize = 1;

  void UpdateSeaBounds(BoxCollider& sea) override;

  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnLateUpdate() override;

 private:
  // Texts that are moved along with the view. The list only grows.
  class Labels {
   public:
    explicit Labels(const char* prefix) : prefix(prefix) {}
    void Show(CoordinateHUD_Overlay& overlay, Vec2 screen, const std::string& text);
    void HideRest();  // those that were not shown since the last call

   private:
    const char* prefix;
    std::vector<Ref<Text>> texts;
    size_t shown = 0;
  };
  Text& AddLabel(const std::string& name);

  bool showTopNumbers = true, showLeftLetters = true;
  // In pixels of a screen 1080 high, below the menu bar's upper edge and beside the view's left
  // one.
  float topHudY = 25, leftHudX = 25, leftLettersYOffsetPx = 0;
  float fontSize = 22;
  Color textColor;
  int coordinateCanvasSortingOrder = -200;

  Ref<Canvas> canvas;
  SeaSquares squares;
  std::vector<std::string> columnNames, rowNames;  // none before there is a sea
  Labels numbers{"Top_"}, letters{"Left_"};
};
