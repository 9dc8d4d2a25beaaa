/*
 * Runs the user interface of a world: it draws the canvases, turns input into pointer events and
 * moves the focus between fields. Drawing and hit tests share WalkCanvas, which visits objects
 * from the lowest to the topmost with the clips, alpha and locks they inherit. TakeInput passes
 * each input event to Take, which leads to Move, Press and Release. These keep the state of each
 * pointer between events and send to the components that receive them.
 */
#include "engine/ui/ui.h"

#include <algorithm>

#include "engine/draw/painter.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "engine/ui/input_field.h"
#include "engine/ui/layout.h"
#include "engine/ui/text.h"
#include "engine/world.h"

static constexpr float kDragDistance = 10;  // pixels; less is a shaky click
static constexpr float kRowHeight = 24;     // pixels; fields nearer than that stand in one row

Ui& Ui::Get() {
  static PerWorld<Ui> ui;
  return *ui;
}

Ui::Ui() {
  Input::Get();  // whose frame begins before this one's
  World& world = World::Current();
  // A headless world has no input to take and nothing to draw, so no steps are registered.
  if (world.headless) return;
  world.OnFrame(FrameStep::Input, [this] { TakeInput(); });
  world.OnFrame(FrameStep::Layout, [] { LayoutGroup::LayOutNow(); });
  Stage::Get().DrawAbove([this](Painter& painter) { Draw(painter); });
}

namespace {

// What the objects above an element do to it.
struct Inherited {
  float alpha = 1;
  bool interactable = true, blocksPointer = true;
  Rect clip;
  const Image* shape = nullptr;  // and the picture that clips pictures
  RectFrame shapeFrame = {};

  // Groups can only tighten: an alpha of 0.5 inside another 0.5 gives 0.25, and a lock further up
  // stays whatever a lower group says.
  void Add(const Object& object) {
    const auto* group = object.Get<CanvasGroup>();
    if (!group || !group->IsEnabled()) return;
    alpha *= group->alpha;
    interactable &= group->interactable;
    blocksPointer &= group->blocksPointer;
  }
};

// Visits an object and those below it in drawing order, except for what other canvases show.
void Walk(Object& object, const RectFrame& frame, Inherited inherited, const auto& visit) {
  // An axis of length zero leaves nothing to see, and the inverse that ForEachHit needs would not
  // exist.
  if (frame.toScreen.x == Vec2() || frame.toScreen.y == Vec2()) return;
  inherited.Add(object);
  visit(object, frame, inherited);
  // Comes after the visit, so a mask clips what is below it but not its own graphic. As inherited
  // is a copy, siblings of the mask are not affected.
  if (const auto* mask = object.Get<Mask>(); mask && mask->IsEnabled()) {
    inherited.clip = inherited.clip.Intersection(frame.toScreen.BoxAround(frame.box));
    if (mask->shape) {
      inherited.shape = object.Get<Image>();
      inherited.shapeFrame = frame;
    }
  }
  for (Object* child : object.Children()) {
    if (!child->IsActiveSelf()) continue;
    const auto* canvas = child->Get<Canvas>();
    // A canvas with an order of its own is walked by itself from CanvasesInOrder; walking it here
    // too would draw it twice.
    if (canvas && (!canvas->IsEnabled() || canvas->order != 0)) continue;
    Walk(*child, frame.Inside(*child), inherited, visit);
  }
}

void WalkCanvas(const Canvas& canvas, const auto& visit) {
  const Vec2 screen = Input::Get().ScreenSize();
  Inherited inherited;
  inherited.blocksPointer = canvas.takesPointer;
  inherited.clip = {0, 0, screen.x, screen.y};
  // A canvas inside another still fades and locks with the groups above it, but its clip starts at
  // the whole screen, so masks above do not cut it.
  for (const Object* at = canvas.GetObject().Parent(); at; at = at->Parent()) inherited.Add(*at);
  Walk(canvas.GetObject(), RectFrame::Of(canvas.GetObject()), inherited, visit);
}

// The nearest object, here or above, with a component that receives this kind of event.
template <class Receiver>
Object* ReceiverAt(Object* object) {
  // Disabled components do not count, so the event goes on to the next receiver further up.
  for (; object; object = object->Parent())
    for (auto& component : object->Components())
      if (component->IsAlive() && component->IsEnabled() &&
          dynamic_cast<Receiver*>(component.get()))
        return object;
  return nullptr;
}

template <class Receiver>
void Send(const Ref<Object>& to, void (Receiver::*event)(const PointerEvent&),
          const PointerEvent& what) {
  // A receiver may end the object or change its components, so both are checked again in each
  // round and no iterator is held.
  for (size_t i = 0; to && i < to->Components().size(); ++i) {
    Component& component = *to->Components()[i];
    if (!component.IsAlive() || !component.IsEnabled()) continue;
    auto* receiver = dynamic_cast<Receiver*>(&component);
    if (!receiver) continue;
    // A failing receiver is reported, and the others still get the event.
    try {
      (receiver->*event)(what);
    } catch (...) {
      ReportException(&component, "pointer event");
    }
  }
}

}  // namespace

const std::vector<Canvas*>& Ui::CanvasesInOrder() {
  // The list is a member that each call refills, so nothing that runs inside a loop over it may
  // call this again.
  canvases.clear();
  World::Current().ForEach<Canvas>([&](Canvas& canvas) {
    // Canvases of order 0 inside others are reached by the walk of their parent.
    if (canvas.order == 0 && !canvas.IsRoot()) return;
    for (const Object* at = &canvas.GetObject(); at; at = at->Parent())
      if (const auto* above = at->Get<Canvas>(); above && !above->IsEnabled()) return;
    // Goes behind those of equal order, so they keep the order in which they were visited: a
    // second 0 added to 0, 2 gives 0, 0, 2.
    const auto later = std::ranges::upper_bound(canvases, canvas.order, {}, &Canvas::order);
    canvases.insert(later, &canvas);
  });
  return canvases;
}

void Ui::Draw(Painter& painter) {
  const Vec2 screen = painter.GetScreen().Size();
  Rect clip{0, 0, screen.x, screen.y};
  painter.PushClip(clip);
  for (const Canvas* canvas : CanvasesInOrder()) {
    WalkCanvas(*canvas, [&](Object& object, const RectFrame& frame, const Inherited& inherited) {
      // Must come before the shade is worked out, because it sets the tint. It also runs for
      // controls whose graphic is not drawn.
      if (auto* control = object.Get<Selectable>()) control->ShowState(inherited.interactable);
      auto* graphic = object.Get<Graphic>();
      if (!graphic || !graphic->IsEnabled() || inherited.alpha <= 0) return;
      const auto* mask = object.Get<Mask>();
      if (mask && mask->IsEnabled() && !mask->showGraphic) return;
      if (!frame.toScreen.BoxAround(frame.box).Overlaps(inherited.clip) && !object.Get<Polygon>())
        return;
      // Just one clip lies on the painter at a time. It is exchanged only when it differs, and the
      // last one is popped at the end.
      if (clip != inherited.clip) {
        painter.PopClip();
        painter.PushClip(clip = inherited.clip);
      }
      const Color shade = graphic->color * graphic->tint * Color{1, 1, 1, inherited.alpha};
      const auto* outline = object.Get<Outline>();
      if (outline && outline->IsEnabled() && !object.Get<Text>()) {
        const Vec2 d = outline->distance;
        // Four copies, shifted diagonally in the object's own units, lie under the graphic and
        // form its outline.
        for (Vec2 by : {Vec2{d.x, d.y}, Vec2{d.x, -d.y}, Vec2{-d.x, d.y}, Vec2{-d.x, -d.y}})
          graphic->Draw(painter, {frame.box, frame.toScreen * Affine::Place(by)},
                        outline->color * Color{1, 1, 1, shade.a});
      }
      // Only pictures can be cut to the shape of a mask; other graphics keep to its upright box.
      auto* image = inherited.shape ? object.Get<Image>() : nullptr;
      auto draw = [&](const Color& part) {
        if (image)
          image->DrawInside(*inherited.shape, inherited.shapeFrame, painter, frame, part);
        else
          graphic->Draw(painter, frame, part);
      };
      // A picture can only be drawn with up to its full colours. What a tint has beyond them comes
      // on top as light.
      const Color full{std::min(shade.r, 1.f), std::min(shade.g, 1.f), std::min(shade.b, 1.f),
                       shade.a};
      draw(full);
      if (full == shade) return;
      painter.SetLight(true);
      // A white picture with a tint of 1.18 is drawn at 1 above and gets 0.18 here. Channels that
      // do not exceed 1 add 0.
      draw({shade.r - full.r, shade.g - full.g, shade.b - full.b, shade.a});
      painter.SetLight(false);
    });
  }
  painter.PopClip();
}

// Visits from the lowest to the topmost, so the last visit is what the player sees in front. Alpha
// is not asked: a graphic faded to nothing still catches the pointer.
void Ui::ForEachHit(Vec2 point, auto&& visit) {
  for (const Canvas* canvas : CanvasesInOrder()) {
    WalkCanvas(*canvas, [&](Object& object, const RectFrame& frame, const Inherited& inherited) {
      const auto* graphic = object.Get<Graphic>();
      if (!graphic || !graphic->IsEnabled() || !graphic->pointerTarget) return;
      if (!inherited.blocksPointer || !inherited.clip.Contains(point)) return;
      // The upright box on the screen is a quick first test; the exact one follows in local units,
      // where a turned rectangle is straight.
      if (!frame.toScreen.BoxAround(frame.box).Contains(point)) return;
      const Vec2 local = frame.toScreen.Inverse()(point);
      if (frame.box.Contains(local) && graphic->Covers(frame, local)) visit(object);
    });
  }
}

std::vector<Object*> Ui::HitsAt(Vec2 point) {
  std::vector<Object*> hits;
  ForEachHit(point, [&](Object& object) { hits.push_back(&object); });
  std::reverse(hits.begin(), hits.end());
  return hits;
}

Object* Ui::TargetUnder(int pointer) const {
  auto found = pointers.find(pointer);
  return found != pointers.end() ? found->second.event.target.Get() : nullptr;
}

bool Ui::IsPointerOver(int pointer) const {
  auto found = pointers.find(pointer);
  return found != pointers.end() && found->second.isOverUi;
}

bool Ui::IsDragging(int pointer) const {
  auto found = pointers.find(pointer);
  return found != pointers.end() && found->second.isDragging;
}

InputField* Ui::FocusedField() const {
  auto* field = selected ? selected->Get<InputField>() : nullptr;
  return field && field->IsFocused() ? field : nullptr;
}

// True for a selected field even when it has lost its focus, unlike FocusedField. TakeInput uses
// the difference to drop such a selection.
bool Ui::IsTyping() const { return selected && selected->Get<InputField>(); }

void Ui::Select(Object* object) {
  if (selected == object) return;
  // Has to be asked before selected changes, since it looks at selected. The edit ends afterwards,
  // so whatever EndEdit sets off already sees the new selection.
  InputField* field = FocusedField();
  selected = object;
  if (field) field->EndEdit();
}

void Ui::TakeInput() {
  if (IsTyping() && !FocusedField()) selected = nullptr;
  // A lifted finger is forgotten only at the start of the next frame, so the rest of its last
  // frame can still ask about it.
  std::erase_if(pointers, [](auto& entry) { return entry.first >= 0 && !entry.second.isDown; });
  bool pressed = false;
  for (const Input::Event& event : Input::Get().Events()) {
    Take(event);
    pressed |= event.kind == Input::Event::Press;
  }
  // Elements also move under a mouse that rests. After a press the world must still learn what was
  // pressed, even if that has closed.
  Pointer& mouse = pointers[kMousePointer];
  mouse.hovers = true;
  if (!pressed) Move(mouse, Input::Get().MousePosition());
}

void Ui::Take(const Input::Event& event) {
  using Event = Input::Event;
  // Of the three, only the left one hovers.
  auto mousePointer = [&](int key) -> Pointer& {
    // Each button is a pointer of its own, numbered downwards from kMousePointer: Mouse1 gets one
    // less, Mouse2 two less.
    const int number = key - Key::Mouse0;
    Pointer& pointer = pointers[kMousePointer - number];
    pointer.event.pointer = kMousePointer - number;
    pointer.event.button = PointerButton(number);
    pointer.hovers = number == 0;
    return pointer;
  };
  const bool isMouseButton = event.code >= Key::Mouse0 && event.code <= Key::Mouse2;
  switch (event.kind) {
    case Event::Move:
      // The left pointer always follows the mouse, the other two only while they are held.
      for (int key = Key::Mouse0; key <= Key::Mouse2; ++key)
        if (key == Key::Mouse0 || mousePointer(key).isDown) Move(mousePointer(key), event.position);
      break;
    case Event::Press:
      if (isMouseButton) {
        // Moving first finds what lies under the press; Press itself does no hit test.
        Move(mousePointer(event.code), event.position);
        Press(mousePointer(event.code));
      } else if (event.code == Key::Tab) {
        FocusNextField(event.shift);
      } else if (InputField* field = FocusedField()) {
        field->Press(event);
      }
      break;
    case Event::Release:
      if (isMouseButton) Release(mousePointer(event.code));
      break;
    case Event::Scroll: {
      Pointer& pointer = mousePointer(Key::Mouse0);
      Move(pointer, event.position);
      pointer.event.scroll = event.notches;
      Send(ReceiverAt<ScrollReceiver>(pointer.event.target.Get()), &ScrollReceiver::OnScroll,
           pointer.event);
      // The same event object serves later moves and presses, which must not carry these notches.
      pointer.event.scroll = 0;
      break;
    }
    case Event::Text:
      if (InputField* field = FocusedField()) field->Type(event.text);
      break;
    case Event::TouchDown: {
      Pointer& pointer = pointers[event.code] = {};
      pointer.event.pointer = event.code;
      // Set before Move, so that a new finger starts with a movement of zero and not with a leap
      // from the origin.
      pointer.event.position = event.position;
      Move(pointer, event.position);
      Press(pointer);
      break;
    }
    case Event::TouchMove:
    case Event::TouchUp: {
      auto found = pointers.find(event.code);
      if (found == pointers.end()) break;
      Move(found->second, event.position);
      if (event.kind == Event::TouchUp) Release(found->second);
    }
  }
}

void Ui::Hit(Pointer& pointer) {
  Object* topmost = nullptr;
  ForEachHit(pointer.event.position, [&](Object& object) { topmost = &object; });
  // Kept apart from the target, so the answer stays true for this frame even if the target is gone
  // by then.
  pointer.isOverUi = topmost;
  pointer.event.target = topmost;
}

void Ui::Move(Pointer& pointer, Vec2 position) {
  PointerEvent& event = pointer.event;
  // Has to be taken before the old position is overwritten.
  event.movement = position - event.position;
  event.position = position;
  Hit(pointer);

  if (pointer.hovers) {
    const Ref<Object> now = ReceiverAt<HoverReceiver>(event.target.Get());
    if (const Ref<Object> before = pointer.hovered; !(before == now)) {
      // Updated before anything is sent, so the exit and the enter each go out once per change.
      pointer.hovered = now;
      Send(before, &HoverReceiver::OnPointerExit, event);
      Send(now, &HoverReceiver::OnPointerEnter, event);
    }
  }
  // TakeInput also moves a resting mouse each frame; without a movement that sends no drag.
  if (!pointer.isDown || !pointer.draggable || event.movement == Vec2()) return;
  // Measured from the press, not from the last event: steps of 4 pixels begin the drag at the
  // third, with 12. OnDrag follows at once, but with the last step only.
  if (!pointer.isDragging && Distance(position, event.pressPosition) >= kDragDistance)
    BeginDrag(pointer);
  if (pointer.isDragging) Send(pointer.draggable, &DragReceiver::OnDrag, event);
}

void Ui::BeginDrag(Pointer& pointer) {
  pointer.isDragging = true;
  pointer.event.dragged = pointer.draggable;
  // A drag of the list around a button lets go of the button.
  if (!(pointer.pressed == pointer.draggable)) {
    Send(pointer.pressed, &PressReceiver::OnPointerUp, pointer.event);
    pointer.pressed = nullptr;
  }
  Send(pointer.draggable, &DragReceiver::OnBeginDrag, pointer.event);
}

void Ui::Press(Pointer& pointer) {
  pointer.isDown = true;
  pointer.isDragging = false;
  pointer.event.pressPosition = pointer.event.position;
  pointer.event.movement = {};
  pressed(pointer.event);
  // Listeners of the signal above may have ended the target, so it is read only after them.
  Object* target = pointer.event.target.Get();
  pointer.pressed = ReceiverAt<PressReceiver>(target);
  pointer.clickable = ReceiverAt<ClickReceiver>(target);
  pointer.draggable = ReceiverAt<DragReceiver>(target);

  // An edit elsewhere ends before anything happens here.
  Selectable* control = target ? target->GetAbove<Selectable>() : nullptr;
  Select(control ? &control->GetObject() : nullptr);
  Send(pointer.pressed, &PressReceiver::OnPointerDown, pointer.event);

  if (!pointer.draggable) return;
  // Receivers that drag at once do not wait for kDragDistance. The return keeps a second such
  // component from beginning the drag again.
  for (auto& component : pointer.draggable->Components())
    if (auto* receiver = dynamic_cast<DragReceiver*>(component.get()))
      if (receiver->DragsAtOnce()) return BeginDrag(pointer);
}

void Ui::Release(Pointer& pointer) {
  // A release without a press, or a second one, does nothing.
  if (!std::exchange(pointer.isDown, false)) return;
  // What lies under the pointer may have changed since the last move, and both the drop and the
  // click depend on it.
  Hit(pointer);
  const PointerEvent& event = pointer.event;
  Send(std::exchange(pointer.pressed, nullptr), &PressReceiver::OnPointerUp, event);
  if (pointer.isDragging) {
    // The drop goes out before the end of the drag, while event.dragged still names what is being
    // dropped.
    Send(ReceiverAt<DropReceiver>(event.target.Get()), &DropReceiver::OnDrop, event);
    Send(pointer.draggable, &DragReceiver::OnEndDrag, event);
  } else if (pointer.clickable &&
             pointer.clickable == ReceiverAt<ClickReceiver>(event.target.Get())) {
    // Press and release must find the same receiver, though not the same target: pressing a
    // button's picture and letting go over another part of the button still clicks. A drag never
    // does.
    Send(pointer.clickable, &ClickReceiver::OnPointerClick, event);
  }
  pointer.isDragging = false;
  pointer.event.dragged = pointer.clickable = pointer.draggable = nullptr;
}

// Row by row from the top, each from the left, and round. What covers a field hides it.
void Ui::FocusNextField(bool backwards) {
  struct Stop {
    InputField* field;
    Vec2 place;
  };
  std::vector<Stop> stops;
  World::Current().ForEach<InputField>([&](InputField& field) {
    const Vec2 place = field.Get<RectTransform>()->ScreenBounds().Center();
    const auto hits = HitsAt(place);
    // A field is a stop only if the topmost hit at its centre is the field itself or something
    // inside it.
    if (field.IsInteractable() && !hits.empty() && hits.front()->GetAbove<InputField>() == &field)
      stops.push_back({&field, place});
  });
  if (stops.empty()) return;
  std::ranges::sort(stops, std::ranges::greater(), [](auto& stop) { return stop.place.y; });
  for (auto row = stops.begin(); row != stops.end();) {
    // Compared with the highest field of the row, not with the neighbour, so a staircase of fields
    // does not merge into one row. Heights of 500, 490 and 470 make two rows, as 30 is more than
    // 24.
    const auto end = std::find_if(
        row, stops.end(), [&](auto& stop) { return row->place.y - stop.place.y > kRowHeight; });
    std::sort(row, end, [](auto& a, auto& b) { return a.place.x < b.place.x; });
    row = end;
  }
  const size_t count = stops.size();
  // Equals count when no stop has the focus; then Tab begins at the first field and backwards at
  // the last.
  const auto now = size_t(std::ranges::find(stops, FocusedField(), &Stop::field) - stops.begin());
  // Adding count - 1 steps back without going below zero: of three fields, 0 leads to 2.
  const size_t next =
      now == count ? (backwards ? count - 1 : 0) : (now + (backwards ? count - 1 : 1)) % count;
  stops[next].field->Focus();
}
