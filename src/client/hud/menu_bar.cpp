/*
 * Sorts the bar's children into a left and a right row once, at the start, and places both anew in
 * each late update at one common scale. Width and Arrange choose elements by the same test,
 * IsInRow, so the room measured is the room used. The bar's own height follows WantedScale alone,
 * even when the buttons have to be smaller.
 */
#include "client/hud/menu_bar.h"

#include <algorithm>

#include "client/shell/game_keybinds.h"
#include "client/view/viewport_frame_controller.h"
#include "engine/input.h"
#include "engine/object.h"
#include "engine/ui/layout.h"
#include "engine/ui/rect_transform.h"

static const Registered<MenuBar> registered;

static constexpr float height = 60, margin = 6, gapBetweenRows = 12;
static constexpr float overhang = 40;  // of the strip, beyond the screen

static float WantedScale() {
  // On mobile a UIScale of 0.8 counts as 1 and one of 2 as 1.5; elsewhere the setting has no
  // effect.
  return Input::Get().IsMobile() ? std::clamp(GameKeybinds::Get().UIScale, 1.f, 1.5f) : 1;
}

float MenuBar::Height() {
  return Input::Get().ScreenSize().y * ViewportFrameController::menuBarHeight * WantedScale();
}

void MenuBar::OnStart() {
  if (Object* object = GetObject().Child("Strip")) strip = object->Get<RectTransform>();
  for (Object* child : GetObject().Children()) {
    auto* element = child->Get<RectTransform>();
    // An element whose two anchors differ stretches with the bar and belongs to no row.
    if (!element || element->AnchorMin() != element->AnchorMax()) continue;
    if (element->AnchorMin() == Vec2{0, 1}) left.elements.push_back(element);
    if (element->AnchorMin() == Vec2{1, 1}) right.elements.push_back(element);
  }
  auto x = [](const Ref<RectTransform>& element) { return element->AnchoredPosition().x; };
  std::ranges::stable_sort(left.elements, {}, x);
  // Falling x puts the element nearest the right edge first, as Arrange works inwards from the
  // side. Equal x keeps the order of the children.
  std::ranges::stable_sort(right.elements, std::ranges::greater(), x);
}

static bool IsInRow(const Ref<RectTransform>& element) {
  if (!element || !element->GetObject().IsActiveSelf()) return false;
  const auto* wishes = element->Get<LayoutElement>();
  return !(wishes && wishes->ignored);
}

float MenuBar::Row::Width() const {
  float width = margin;
  for (auto& element : elements)
    if (IsInRow(element)) width += element->SizeDelta().x;
  return width;
}

void MenuBar::Row::Arrange(float side, float scale) const {
  float from = margin * scale;
  for (auto& element : elements) {
    if (!IsInRow(element)) continue;
    const Vec2 size = element->SizeDelta() * scale, pivot = element->Pivot();
    // On the right, an element 50 wide after a margin of 6 has its low edge at -56.
    const float low = side == 0 ? from : -from - size.x;
    element->GetObject().SetLocalScale({scale, scale, 1});
    // The position is that of the pivot, so the pivot's share of the size is added to the low
    // edge. Vertically this centres the element in the bar: a pivot of 0.5 lies at half the
    // height.
    element->SetAnchoredPosition(
        {low + size.x * pivot.x, -height * WantedScale() / 2 + size.y * (pivot.y - 0.5f)});
    from += size.x;
  }
}

void MenuBar::OnLateUpdate() {
  const float room = RectFrame::Of(GetObject()).box.width;
  // Rows of 300 and 288 need 600 with the gap; in a room of 500 the scale is 5/6. With room to
  // spare WantedScale is the limit.
  const float scale =
      std::min(room / (left.Width() + gapBetweenRows + right.Width()), WantedScale());
  left.Arrange(0, scale);
  right.Arrange(1, scale);
  if (strip) strip->SetSizeDelta({strip->SizeDelta().x, overhang + height * WantedScale()});
}
