#pragma once
#include <map>
#include <vector>

#include "engine/input.h"
#include "engine/ui/pointer.h"

class Canvas;
class InputField;
class Painter;
struct RectFrame;

// The user interface of a world: it brings the player's input to the elements and draws them.
class Ui {
 public:
  Ui();
  static Ui& Get();  // of the current world

  // All pointer targets under a point of the screen, the topmost first.
  std::vector<Object*> HitsAt(Vec2 screen);
  bool IsPointerOver(int pointer = kMousePointer) const;

  // One object may be selected: the control that was pressed last.
  Object* Selected() const { return selected.Get(); }
  void Select(Object* object);
  InputField* FocusedField() const;  // keys belong to it and not to the game

  void Draw(Painter& painter);

 private:
  struct Pointer {
    PointerEvent event;
    Ref<Object> hovered, pressed, clickable, draggable;
    bool isDown = false, isDragging = false;
  };
  struct Walk;

  void TakeInput();
  void Take(const Input::Event& event);
  void Move(Pointer& pointer, Vec2 position, bool hovers);
  void Press(Pointer& pointer);
  void Release(Pointer& pointer);
  void Hover(Pointer& pointer, Object* object);
  void WalkAll(Walk& walk);
  void WalkBelow(Walk& walk, Object& object, const RectFrame& frame, struct WalkState state);

  std::map<int, Pointer> pointers;
  int touching;  // the finger that acts as the left button
  Ref<Object> selected;
};
