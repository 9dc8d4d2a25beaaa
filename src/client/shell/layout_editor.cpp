/*
 * Lets the player drag, turn and reset the groups of the HUD. OnCreate makes one frame for each
 * group that has parts, and a line in the panel stands for each frame. OnEnable shows what is
 * hidden and remembers it in "revealed", so that OnDisable can hide it again. While the window is
 * open, OnLateUpdate fits the frames to their groups. A drag picks one group in OnBeginDrag, moves
 * it in OnDrag and saves it in Drop, which also runs when the editor is disabled in the middle of
 * a drag.
 */
#include <algorithm>

#include "client/kit/rows.h"
#include "client/kit/way_inside.h"
#include "client/kit/window.h"
#include "client/shell/ui_configurator.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/layout.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/world.h"

namespace {

constexpr float leastFrame = 30, handleSize = 60;  // units
constexpr float fingersReach = 30;                 // pixels

// Lies over a group of the HUD while the player arranges it.
class HudGroupFrame : public Component {
 public:
  HudGroup* group = nullptr;
  Ref<Canvas> handle;  // that turns the group, or none
  Ref<Text> name;      // seen where there is room beside the handle

  // ScreenBounds is in pixels, but a size is set in the units of the parent, so it is divided by
  // the pixels per unit. At scale 2, a group of 300 by 20 pixels is 150 by 10 units, and
  // leastFrame raises that to 150 by 30.
  void Follow() {
    const Rect bounds = group->ScreenBounds();
    const float scale = RectFrame::Of(*GetObject().Parent()).toScreen.y.Length();
    auto& frame = *Get<RectTransform>();
    frame.SetSizeDelta(
        {std::max(bounds.width / scale, leastFrame), std::max(bounds.height / scale, leastFrame)});
    frame.SetScreenPosition(bounds.Center());
    const Vec2 text = name->PreferredSize(0), room = bounds.Size() / scale;
    // With a handle, the name gets half the width less handleSize: a group 300 units wide leaves
    // 150 - 60 = 90 for it. A result below zero hides the name.
    const float besideHandle = handle ? room.x / 2 - handleSize : room.x;
    name->SetEnabled(text.x < besideHandle && text.y * 2 < room.y);
  }
};

// The window of the layout editor. It covers the screen, so that nothing else feels the pointer,
// and shows all groups of the HUD, also those that are hidden just now.
class LayoutEditor : public Component, public DragReceiver {
 public:
  void OnCreate() override;
  void OnEnable() override;
  void OnUpdate() override;
  void OnLateUpdate() override;
  void OnDisable() override;

  bool DragsAtOnce() const override { return true; }
  void OnBeginDrag(const PointerEvent& event) override;
  void OnDrag(const PointerEvent& event) override;
  void OnEndDrag(const PointerEvent& event) override;

 private:
  struct Line {
    HudGroup* group;
    // Part of the line's value, so that a line differs from its former self once the group has
    // turned.
    bool isTurned;
    bool operator==(const Line&) const = default;
  };
  void Reveal(Object& object);
  void Drop();

  // One for each group with parts. The frames hold plain pointers to groups, so the groups must
  // stay where they are in memory while the editor exists.
  std::vector<HudGroupFrame*> frames;
  std::vector<Line> lines;
  Rows<Line> rows;
  std::vector<Ref<Object>> revealed;
  Ref<Canvas> panel;
  HudGroup* dragged = nullptr;
  int pointer = 0;  // that drags it
};

float AreaOf(const HudGroupFrame* frame) {
  const Vec2 size = frame->group->ScreenBounds().Size();
  return size.x * size.y;
}

const Registered<HudGroupFrame> registeredFrame;
const Registered<LayoutEditor> registeredEditor;

void LayoutEditor::OnCreate() {
  panel = GetObject().Child("Panel")->Get<Canvas>();
  rows.Setup(panel->GetObject().Child("Groups"), "Row", &Line::group,
             [this](const Element& row, const Line& line) {
               HudGroup* group = line.group;
               row("Name").Say(group->displayName);
               // The caption names the direction that a click leads to, not the present one. A
               // group without a handle gets no button.
               row("Turn")
                   .Show(group->TurnHandle())
                   .Say(line.isTurned ? "HORIZONTAL" : "VERTICAL")
                   .Click(*this, [group] { group->Turn(); });
               row("Reset").Click(*this, [group] { group->Reset(); });
             });
  const Object& pattern = *GetObject().Child("Frame");
  for (HudGroup& group : GetObject().GetAbove<UIConfigurator>()->groups) {
    if (group.Parts().empty()) continue;
    const Element frame = &GetWorld().Instantiate(pattern, &GetObject());
    frame.Show(true).Hint([&group] { return Tip{group.displayName}; });
    frames.push_back(frame.Get<HudGroupFrame>());
    frames.back()->group = &group;
    frames.back()->name = frame("Name").Say(group.displayName).Get<Text>();
    if (const Element handle = group.TurnHandle()) {
      handle.Click(*this, [&group] { group.Turn(); });
      frames.back()->handle = handle.Get<Canvas>();
    }
  }
}

// Goes on past active objects, because a parent further up may still be hidden. An ancestor shared
// by two elements is already active the second time, so it is noted once.
void LayoutEditor::Reveal(Object& object) {
  for (Object* at = &object; at; at = at->Parent()) {
    if (at->IsActiveSelf()) continue;
    at->SetActive(true);
    revealed.push_back(at);
  }
}

void LayoutEditor::OnEnable() {
  for (const HudGroupFrame* frame : frames) {
    for (const HudGroup::Part& part : frame->group->Parts()) {
      Object& element = part.element->GetObject();
      Reveal(element);
      // A list without content shows how large it would be.
      const auto& content = element.Children();
      // One visible child is enough for a size, so a placeholder is shown only when all the
      // content is hidden.
      if (!content.empty() && std::ranges::none_of(content, &Object::IsActiveSelf))
        Reveal(*content.front());
    }
    if (frame->handle) Reveal(frame->handle->GetObject());
  }
  // Must come before the sort: objects that were just revealed have no proper size until they are
  // laid out, and AreaOf reads that size.
  LayoutGroup::LayOutNow();
  auto smallestInFront = frames;
  // Largest first. Each frame in turn is moved to the end of the siblings, so the smallest ends up
  // last, in front of larger ones that would cover it.
  std::ranges::sort(smallestInFront, std::ranges::greater(), AreaOf);
  for (HudGroupFrame* frame : smallestInFront)
    frame->GetObject().SetSiblingIndex(GetObject().Children().size());
}

void LayoutEditor::OnUpdate() {
  const Input& input = Input::Get();
  if (input.WentDown(Key::Return) || input.WentDown(Key::KeypadEnter)) Get<Window>()->Close();
}

void LayoutEditor::OnLateUpdate() {
  const int order = Get<Canvas>()->order;
  // Handles lie above the frames and the panel above both: with the window at 10, handles get 11
  // and the panel 12.
  panel->order = order + 2;
  lines.clear();
  for (HudGroupFrame* frame : frames) {
    lines.push_back({frame->group, frame->group->IsTurned()});
    frame->Follow();
    if (frame->handle) frame->handle->order = order + 1;
  }
  rows.Show(lines);
}

// The smallest group under the pointer, or the nearest that a finger may have meant.
void LayoutEditor::OnBeginDrag(const PointerEvent& event) {
  // A second finger can't take over while a group is being dragged.
  if (dragged) return;
  const auto distance = [&](const HudGroupFrame* frame) {
    return WayInside({event.position.x, event.position.y, 0, 0},
                     frame->Get<RectTransform>()->ScreenBounds())
        .Length();
  };
  // Pairs compare by distance first. Frames under the pointer are all at distance 0, so among them
  // the smaller area decides.
  const auto* nearest = std::ranges::min(frames, {}, [&](const HudGroupFrame* frame) {
    return std::pair(distance(frame), AreaOf(frame));
  });
  if (distance(nearest) > (Input::Get().IsMobile() ? fingersReach : 0)) return;
  dragged = nearest->group;
  pointer = event.pointer;
}

void LayoutEditor::OnDrag(const PointerEvent& event) {
  if (dragged && event.pointer == pointer) dragged->MoveBy(event.movement);
}

void LayoutEditor::OnEndDrag(const PointerEvent& event) {
  if (event.pointer == pointer) Drop();
}

void LayoutEditor::Drop() {
  // Cleared before saving, so a later Drop does nothing. Saving waits for the end of the drag
  // instead of running at each movement.
  if (dragged) std::exchange(dragged, nullptr)->Save();
}

void LayoutEditor::OnDisable() {
  Drop();
  // The references may have become empty if an object was destroyed meanwhile. Taking the list out
  // leaves it empty for the next time.
  for (auto& object : std::exchange(revealed, {}))
    if (object) object->SetActive(false);
}

}  // namespace
