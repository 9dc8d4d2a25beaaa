/*
 * Keeps the row objects of one scene list and lends them to Rows, which decides what each shows.
 * Begin gathers and hides them. Around a change Rows calls Hold, then Spare and Put for the rows
 * it needs, then Release. Hold and Release share held and heldAt, by which one row keeps its
 * height on the screen while the others move.
 */
#include "client/kit/row_list.h"

#include <algorithm>
#include <cmath>

#include "client/view/mobile_input.h"
#include "engine/log.h"
#include "engine/ui/layout.h"
#include "engine/ui/scroll_view.h"
#include "engine/world.h"

RowList* RowList::Begin(const Element& element, const char* rowName) {
  if (!element) return nullptr;
  Object& object = *element.Get();
  auto* list = object.Get<RowList>();
  if (!list) {
    list = &object.Add<RowList>();
    for (Object* child : object.Children())
      if (child->name == rowName) list->rows.push_back(child);
    if (list->rows.empty()) {
      LogError("The scene's list \"", object.name, "\" lacks a row \"", rowName, "\"");
    } else {
      list->firstIndex = list->rows.front()->SiblingIndex();
      if (!list->rows.front()->IsActiveSelf()) {
        list->pattern = list->rows.front();
        list->rows.erase(list->rows.begin());
        // Put counts from here, so children that stand before the rows keep their places. With the
        // pattern at index 2, the first row goes to index 3.
        ++list->firstIndex;
      }
    }
  }
  for (Object* row : list->rows) row->SetActive(false);
  if (Object* empty = object.Child("EmptyState")) empty->SetActive(false);
  return list;
}

Object* RowList::Spare() {
  const auto hidden = std::ranges::find_if(rows, [](auto* row) { return !row->IsActiveSelf(); });
  if (hidden != rows.end()) return *hidden;
  return pattern ? rows.emplace_back(&GetWorld().Instantiate(*pattern, &GetObject())) : nullptr;
}

void RowList::Put(Object& row, size_t index) {
  row.SetActive(true);
  row.SetSiblingIndex(firstIndex + index);
}

void RowList::Hold() {
  held = nullptr;
  const auto* scroll = GetObject().GetAbove<ScrollView>();
  if (!scroll || !scroll->viewport) return;
  const Rect view = scroll->viewport->ScreenBounds();
  const Vec2 pointer = MobileInput::PointerPosition();
  const bool isScrolled = scroll->Position() < 1;
  heldAt = -INFINITY;
  for (Object* row : rows) {
    if (!row->IsActive()) continue;
    const Rect box = row->Get<RectTransform>()->ScreenBounds();
    const bool isPointedAt = view.Contains(pointer) && box.Contains(pointer);
    const float top = box.y + box.height;
    // Screen y grows upwards: the highest row whose lower edge is below the view's upper edge
    // wins. With that edge at 600, a row from 610 to 660 is passed over and one from 550 to 600 is
    // held.
    if (isPointedAt || (isScrolled && box.y < view.y + view.height && top > heldAt)) {
      held = row;
      heldAt = top;
    }
    if (isPointedAt) break;
  }
}

void RowList::Release(bool isEmpty) {
  if (Object* empty = GetObject().Child("EmptyState")) empty->SetActive(isEmpty);
  if (!held || !held->IsActive()) return;
  // Without this the bounds below would still be those from before the change.
  LayoutGroup::LayOutNow();
  const Rect box = held->Get<RectTransform>()->ScreenBounds();
  auto& content = *Get<RectTransform>();
  // A row whose top was at 500 and is now at 460 moves the content up by 40.
  content.SetScreenPosition(content.ScreenPosition() + Vec2{0, heldAt - (box.y + box.height)});
}
