#pragma once
#include "engine/input.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"

// A line that the player types into. `text` shows it and `placeholder` shows while it is empty; the
// texts "Text" and "Placeholder" somewhere below if none are set. A scene may name an "action",
// which Enter runs. Tab leads through the fields that can be seen, as one reads.
class InputField : public Selectable, public DragReceiver {
 public:
  Signal<const std::string&> changed;
  Signal<const std::string&> ended;      // the focus went, by whatever way
  Signal<const std::string&> submitted;  // with Enter, before it ends

  Ref<Text> text, placeholder;
  bool masked = false;  // a password
  bool wholeNumber = false;  // of digits; a click into it selects all
  int characterLimit = 0;  // UTF-16 units; 0 = none

  const std::string& GetText() const { return value; }
  void SetText(std::string_view next, bool notify = true);

  bool IsFocused() const { return focused; }
  void Focus();  // the caret goes to the end
  void EndEdit();

  // Called by the user interface while it has the focus.
  void Type(std::string_view typed);
  void Press(const Input::Event& key);

  void OnPointerDown(const PointerEvent& event) override;
  bool DragsAtOnce() const override { return true; }
  void OnDrag(const PointerEvent& event) override;
  void OnCreate() override;
  void OnDisable() override;
  void Fields(FieldVisitor& field) override;

 private:
  friend class Text;
  void DrawCaret(Painter& painter, const Affine& place, const Color& shade);
  void Replace(size_t from, size_t to, std::string_view with);
  void MoveCaret(size_t to, bool selecting);
  void Copy();
  size_t CaretUnder(Vec2 screen);
  float CaretX(size_t at);  // in the text's layout
  void Show();
  void ScrollToCaret();

  NamedOperation action;
  std::string value;
  size_t caret = 0, anchor = 0;  // the selected part lies between them
  double shownSince = 0;         // the caret blinks from here
  bool focused = false;
  bool selectsAll = false;  // by the click that is under way
};
