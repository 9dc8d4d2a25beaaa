#pragma once
#include <map>
#include <vector>

#include "engine/input.h"
#include "engine/ui/pointer.h"

class Canvas;
class InputField;
class Painter;

// The user interface of a world: it brings the player's input to the elements and draws them.
class Ui {
 public:
  Ui();
  static Ui& Get();  // of the current world

  // All pointer targets under a point of the screen, the topmost first.
  std::vector<Object*> HitsAt(Vec2 screen);
  Object* TargetUnder(int pointer) const;  // the topmost one in this frame
  bool IsPointerOver(int pointer = kMousePointer) const;
  bool IsDragging(int pointer) const;

  Signal<const PointerEvent&> pressed;  // anywhere, before anybody else learns of it

  // One object may be selected: the control that was pressed last.
  Object* Selected() const { return selected.Get(); }
  void Select(Object* object);
  InputField* FocusedField() const;
  // Keys belong to a text field and not to the game, for the whole frame in which an edit ends.
  bool IsTyping() const;

  void Draw(Painter& painter);

 private:
  struct Pointer {
    PointerEvent event;
    // Each is an object with a component for that kind of event.
    Ref<Object> hovered, pressed, clickable, draggable;
    bool isDown = false, isDragging = false, isOverUi = false, hovers = false;
  };

  void TakeInput();
  void Take(const Input::Event& event);
  void Move(Pointer& pointer, Vec2 position);
  void Press(Pointer& pointer);
  void Release(Pointer& pointer);
  void FocusNextField(bool backwards);
  void BeginDrag(Pointer& pointer);
  void Hit(Pointer& pointer);
  void ForEachHit(Vec2 point, auto&& visit);  // the topmost last
  const std::vector<Canvas*>& CanvasesInOrder();

  std::map<int, Pointer> pointers;  // the mouse's three and every finger on the screen
  Ref<Object> selected;
  std::vector<Canvas*> canvases;
};
