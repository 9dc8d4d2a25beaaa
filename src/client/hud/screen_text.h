#pragma once
#include "engine/ref.h"
#include "engine/vector.h"

class RectTransform;
class Text;

// A centred text over the game that lets clicks through. It is made on the scene's first
// canvas when it first has something to say.
class ScreenText {
 public:
  ScreenText(const char* name, float size, Vec2 anchor, Vec2 position, Vec2 box,
             bool isTitle = false)
      : name(name), size(size), anchor(anchor), position(position), box(box), isTitle(isTitle) {}

  void Show(std::string_view text, Color color = {});
  void Hide();
  void Remove();
  RectTransform* Place() const;  // none before it has been shown

 private:
  const char* name;
  float size;
  Vec2 anchor, position, box;
  bool isTitle;  // in the logo's lettering
  Ref<Text> label;
};
