#pragma once
#include "engine/ui/selectable.h"

// A switch. `mark` is shown while it is on; the object "Checkmark" somewhere below if none is set.
class Toggle : public Selectable, public ClickReceiver {
 public:
  Signal<bool> changed;
  Ref<Object> mark;

  bool IsOn() const { return on; }
  void SetOn(bool value, bool notify = true);

  void OnPointerClick(const PointerEvent& event) override;
  void OnCreate() override;
  void Fields(FieldVisitor& field) override;

 private:
  bool on = false;
};

// A value on a line. `fill` grows with it and `handle` moves with it, each inside its parent; the
// objects "Fill" and "Handle" somewhere below if none are set. Not interactable and without
// tints it is a progress bar.
class Slider : public Selectable, public DragReceiver {
 public:
  Signal<float> changed;
  Signal<> released;  // the player has let go of it
  Ref<RectTransform> fill, handle;
  bool vertical = false;  // from bottom to top

  float Value() const { return value; }
  float Min() const { return min; }
  float Max() const { return max; }
  void SetValue(float next, bool notify = true);
  void SetRange(float low, float high);  // notifies if the value no longer fits
  void SetWhole(bool whole);             // whole numbers only

  void OnPointerDown(const PointerEvent& event) override;
  void OnPointerUp(const PointerEvent& event) override;
  bool DragsAtOnce() const override { return true; }
  void OnDrag(const PointerEvent& event) override;
  void OnCreate() override;
  void Fields(FieldVisitor& field) override;

 private:
  float Allowed(float next) const;
  void Place();

  float value = 0, min = 0, max = 1, grip = 0;
  bool whole = false;
};

// The bar beside a scroll view. Its handle covers `size` of it and moves from bottom (0) to top
// (1); the object "Handle" somewhere below if none is set.
class Scrollbar : public Selectable, public DragReceiver {
 public:
  Signal<float> changed;
  Ref<RectTransform> handle;

  float Value() const { return value; }
  float Size() const { return size; }
  void SetValue(float next, bool notify = true);
  void SetSize(float next);

  void OnPointerDown(const PointerEvent& event) override;
  bool DragsAtOnce() const override { return true; }
  void OnDrag(const PointerEvent& event) override;
  void OnCreate() override;
  void Fields(FieldVisitor& field) override;

 private:
  void Place();
  float ValueUnder(Vec2 screen) const;

  float value = 1, size = 0.2f, grip = 0;
};
