#pragma once
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"

// A button that opens a list of options. Unless set, `label` is the text "Label" below it and
// `list` the hidden object "List", whose first button with a text is the pattern for the rows.
class Dropdown : public Selectable, public ClickReceiver {
 public:
  Signal<int> changed;
  Ref<Text> label;
  Ref<Object> list;

  void SetOptions(std::vector<std::string> next);
  int Value() const { return value; }
  void SetValue(int next, bool notify = true);

  bool IsOpen() const { return bool(opened); }
  void Open();
  void Close();

  void OnPointerClick(const PointerEvent& event) override;
  void OnCreate() override;
  void OnDisable() override;
  void Fields(FieldVisitor& field) override;

 private:
  void Show();

  std::vector<std::string> options;
  int value = 0;
  Ref<Object> opened;
};
