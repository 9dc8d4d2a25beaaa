/*
 * Lists the items of the box it was last opened for. Each update builds plain Row values from
 * ItemUse and gives them to Rows, for which Fill writes a row into its element. Toggle keeps a
 * strict order: open, fill, lay out, then Place, which measures the finished list.
 */
#include "client/hud/item_popup.h"

#include <algorithm>

#include "client/hud/item_box.h"
#include "client/hud/item_drag.h"
#include "client/hud/item_face.h"
#include "client/hud/item_use.h"
#include "client/hud/time_left.h"
#include "client/kit/palette.h"
#include "client/kit/way_inside.h"
#include "client/kit/window.h"
#include "engine/input.h"
#include "engine/ui/layout.h"
#include "engine/ui/text.h"
#include "market/item.h"

static const Registered<ItemPopup> registered;

static constexpr float gap = 8;  // units between box and list

void ItemPopup::OnCreate() {
  rows.Setup(GetObject(), "Row", &Row::itemId,
             [this](const Element& element, const Row& row) { Fill(element, row); });
}

void ItemPopup::Toggle(ItemBox& nextBox) {
  auto& window = *Get<Window>();
  // A second click on the same box closes the list; a click on another box moves the open list
  // there.
  if (window.IsOpen() && box == &nextBox) return window.Close();
  box = nextBox;
  window.Open();
  const Element list(GetObject());
  list("Title").Say(box->title);
  // Fills the rows now, not at the next update, so that the layout counts the rows of the new box.
  OnUpdate();
  LayoutGroup::LayOutNow();
  Place();
}

void ItemPopup::OnUpdate() {
  if (!box) return;
  items.clear();
  for (const auto& itemId : box->items) {
    const ItemUse use = ItemUse::Of(itemId);
    const bool isEquipment = Item::Find(itemId)->kind == ItemKind::Equipment;
    // Equipment is listed even when the player has none. Other items need a count or a wait, so
    // one whose last piece was just used stays while it cools down.
    if (isEquipment || use.count > 0 || use.wait > 0) items.push_back(RowOf(itemId, use));
  }
  rows.Show(items);
}

ItemPopup::Row ItemPopup::RowOf(const std::string& itemId, const ItemUse& use) {
  Row row{.itemId = itemId, .color = Palette::green, .isOn = use.isOn, .isOwned = use.count > 0};
  // Choices and switches tell only whether they are on. For an order the time at work goes before
  // the wait: with 5 seconds of boost and 20 of cooldown the row shows 5 in green, and after the
  // boost the rest of the cooldown in red. With no time and no count the state stays empty.
  if (use.meaning != ItemUse::Order) {
    row.state = use.isOn ? "ACTIVE" : "OFF";
    if (!use.isOn) row.color = Palette::faded;
  } else if (use.timeLeft > 0) {
    row.state = FormatTime(use.timeLeft);
  } else if (use.wait > 0) {
    row.state = FormatTime(use.wait);
    row.color = Palette::red;
  } else if (use.count > 0) {
    row.state = "Ready";
  }
  return row;
}

void ItemPopup::Fill(const Element& element, const Row& row) {
  const Tip about = ItemUse::Explain(*Item::Find(row.itemId));
  element("Item").Get<ItemFace>()->Show(row.itemId);
  element("Name").Say(about.title);
  element("Effect").Say(about.text);
  element("State").Say(row.state).Get<Text>()->color = row.color;
  element.Select(row.isOn);
  element.Get<ItemDrag>()->SetEnabled(row.isOwned);
  element.Click(*this, [this, itemId = row.itemId] {
    // Taken before Begin, so that using up the last piece still closes the list. A switch leaves
    // it open, and several can be set in a row.
    const ItemUse use = ItemUse::Of(itemId);
    ItemUse::Begin(itemId);
    if (use.meaning != ItemUse::Switch && use.count > 0) Get<Window>()->Close();
  });
}

// Over the box, and whole.
void ItemPopup::Place() {
  const Rect screen = Input::Get().SafeArea(), over = box->Get<RectTransform>()->ScreenBounds();
  auto& list = *Get<RectTransform>();
  const Rect own = list.ScreenBounds();
  const float scale = RectFrame::Of(GetObject()).toScreen.y.Length();
  // The bounds are in screen pixels but the gap is in units, hence the scale. For a box from x 200
  // to 300 and a list 300 wide, the centre is 250 and the list starts at 100.
  const Vec2 corner{over.Center().x - own.width / 2, over.Max().y + gap * scale};
  const Rect wanted = Rect::Between(corner, corner + own.Size());
  // Moves the list by the way from its present corner to the wanted one, so its pivot doesn't
  // matter.
  list.SetScreenPosition(list.ScreenPosition() + corner - own.Min() + WayInside(wanted, screen));
}
