#pragma once
#include <functional>
#include <string>

#include "engine/component.h"
#include "engine/draw/sprite.h"

// English texts; names in them are marked with AsWritten.
struct Tip {
  std::string title, text;
  Sprite picture;
};

// Tells what its element is while the pointer rests on it or a finger holds it. The tip stays on
// the screen and goes with its element. In scenes: "Tooltip": {"title": "Shop"}.
class Tooltip : public Component {
 public:
  // Asked whenever the tip appears, and now if it is already there.
  void SetTip(std::function<Tip()> next);
  void Refresh();  // what it tells has changed
  Tip GetTip() const { return tip ? tip() : Tip{title, text, {}}; }

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;

 private:
  std::function<Tip()> tip;
  std::string title, text;
};

// Marks a bar whose buttons are needed in a hurry: their tips stay beside the whole bar.
class ClearOfTips : public Component {};
