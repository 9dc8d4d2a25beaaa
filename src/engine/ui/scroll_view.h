#pragma once
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"
#include "engine/ui/value_controls.h"

// Shows a part of a content that is higher than itself; wheel, drags and a bar move it. Unless set,
// `content` is the object "Content", `viewport` its parent and `scrollbar` the one found below.
class ScrollView : public Component, public DragReceiver, public ScrollReceiver {
 public:
  enum class Bar { Always, HideWhenIdle, HideAndWiden };  // idle: everything fits

  Signal<float> changed;
  Ref<RectTransform> content, viewport;
  Ref<Scrollbar> scrollbar;
  Bar bar = Bar::HideWhenIdle;
  float sensitivity = 40;  // units per notch of the wheel
  bool inertia = true;

  float Position() const;  // 1 = top, 0 = bottom
  void SetPosition(float position);

  void OnBeginDrag(const PointerEvent& event) override;
  void OnDrag(const PointerEvent& event) override;
  void OnEndDrag(const PointerEvent& event) override;
  void OnScroll(const PointerEvent& event) override;
  void OnCreate() override;
  void OnLateUpdate() override;
  void Fields(FieldVisitor& field) override;

 private:
  float Hidden() const;  // how much higher the content is than the viewport
  float Offset() const;  // how far the content has moved up
  void MoveTo(float offset);
  void ShowBar();

  float speed = 0;  // units per second, upwards
  float shownPosition = -1, widenedBy = 0;
  bool dragging = false;
};
