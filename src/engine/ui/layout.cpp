/*
 * Sizes and places elements by the wishes of their content. MarkChanged sets dirty flags from an
 * element outwards, and LayOutNow then updates fitters and groups in passes until nothing changes.
 * A group's Update calls Arrange, which measures children with PreferredSizeOf and places them
 * with Put; PreferredSizeOf asks nested groups in turn. Lists share one code for both directions
 * through the member pointer `along`, while grids use fixed cells.
 */
#include "engine/ui/layout.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/ui/graphic.h"
#include "engine/world.h"

static const Registered<LayoutElement> layoutElement;
static const Registered<VerticalLayout> verticalLayout;
static const Registered<HorizontalLayout> horizontalLayout;
static const Registered<GridLayout> gridLayout;
static const Registered<ContentSizeFitter> contentSizeFitter;

void LayoutElement::Fields(FieldVisitor& field) {
  field("ignored", ignored);
  field("minimum", minimum);
  field("preferred", preferred);
  field("flexible", flexible);
}

void LayoutElement::Changed() { LayoutGroup::MarkChanged(GetObject()); }

void LayoutGroup::Fields(FieldVisitor& field) {
  field("margins", settings.margins);
  field("spacing", settings.spacing);
  field("align", settings.align);
  field("controlWidth", settings.controlWidth);
  field("controlHeight", settings.controlHeight);
  field("expandWidth", settings.expandWidth);
  field("expandHeight", settings.expandHeight);
}

void LayoutGroup::OnCreate() {
  if (GetWorld().headless) return;  // where nothing is laid out
  GetObject().childrenChanged.Add(*this, [this] { MarkChanged(GetObject()); });
}

void LayoutGroup::SetSettings(const Settings& next) {
  if (settings == next) return;
  settings = next;
  MarkChanged(GetObject());
}

// An element's own layout, and those around it for as long as one holds the other.
void LayoutGroup::MarkChanged(const Object& element) {
  for (const Object* at = &element; at; at = at->Parent()) {
    auto* group = at->Get<LayoutGroup>();
    auto* fitter = at->Get<ContentSizeFitter>();
    if (group) group->dirty = true;
    if (fitter) fitter->dirty = true;
    // Comes after the marking, so a fitter on the first ancestor without a group is still marked:
    // a text in a list in a plain panel marks the list and the panel's fitter, then the walk ends.
    if (at != &element && !group) break;
  }
}

void LayoutGroup::LayOutNow() {
  World& world = World::Current();
  if (world.headless) return;
  // From the outside inwards; what lies inside may then change the size of what is around it.
  bool changed = true;
  // The limit stops layouts that would go on changing each other.
  for (int pass = 0; changed && pass < 8; ++pass) {
    changed = false;
    world.ForEach<ContentSizeFitter>([&](ContentSizeFitter& fitter) {
      if (fitter.IsRunning()) changed |= fitter.Update();
    });
    world.ForEach<LayoutGroup>([&](LayoutGroup& group) {
      if (group.IsRunning()) changed |= group.Update();
    });
  }
}

bool LayoutGroup::Update() {
  const Vec2 size = RectFrame::Of(GetObject()).box.Size();
  // A new size counts as a change too, even if nobody marked the group.
  if (!dirty && size == arrangedSize) return false;
  // Cleared before Arrange, so a mark set while arranging lasts until the next pass.
  dirty = false;
  arrangedSize = size;
  Arrange(size);
  return true;
}

// In the order of the children, which is the order in the layout. A disabled LayoutElement cannot
// take its object out.
std::vector<RectTransform*> LayoutGroup::Arranged() const {
  std::vector<RectTransform*> found;
  for (Object* child : GetObject().Children()) {
    const auto* element = child->Get<LayoutElement>();
    auto* rect = child->Get<RectTransform>();
    if (rect && child->IsActiveSelf() && !(element && element->IsEnabled() && element->ignored))
      found.push_back(rect);
  }
  return found;
}

Vec2 LayoutGroup::MarginSize() const {
  const auto& margins = settings.margins;
  return {margins.left + margins.right, margins.top + margins.bottom};
}

void LayoutGroup::Put(RectTransform& child, Vec2 topLeft, Vec2 size) const {
  RectPlace place = child.Place();
  // Both anchors go to the parent's upper left corner, where y points up and downward distances
  // turn negative. A top left of {10, 20} with a size of {100, 40} and a centred pivot gives the
  // position {60, -40}.
  place.anchorMin = place.anchorMax = {0, 1};
  place.sizeDelta = size;
  place.position = {topLeft.x + size.x * place.pivot.x, -topLeft.y - size.y * (1 - place.pivot.y)};
  child.Arrange(place);
}

// Later sources overrule earlier ones: a group or else a graphic, then the LayoutElement's
// preferred size, then its minimum. The element's present size fills in only what is still below
// 0, so a minimum of 50 without another wish gives 50.
Vec2 PreferredSizeOf(const RectTransform& element, float width) {
  const Object& object = element.GetObject();
  Vec2 wish{-1, -1};
  if (const auto* group = object.Get<LayoutGroup>(); group && group->IsEnabled())
    wish = group->PreferredSize(width);
  else if (const auto* graphic = object.Get<Graphic>())
    wish = graphic->PreferredSize(width);
  if (const auto* own = object.Get<LayoutElement>(); own && own->IsEnabled()) {
    if (own->preferred.x >= 0) wish.x = own->preferred.x;
    if (own->preferred.y >= 0) wish.y = own->preferred.y;
    wish = {std::max(wish.x, own->minimum.x), std::max(wish.y, own->minimum.y)};
  }
  if (wish.x < 0 || wish.y < 0) {
    const Vec2 size = element.Size();
    if (wish.x < 0) wish.x = size.x;
    if (wish.y < 0) wish.y = size.y;
  }
  return wish;
}

static float Vec2::*Other(float Vec2::*axis) { return axis == &Vec2::x ? &Vec2::y : &Vec2::x; }

Vec2 LayoutList::PreferredSize(float width) const {
  float Vec2::*const across = Other(along);
  // Stays 0, for any width, when the caller gives none.
  const float room = width > 0 ? std::max(width - MarginSize().x, 0.f) : 0;
  Vec2 sum;
  const auto children = Arranged();
  for (const RectTransform* child : children) {
    const Vec2 own = child->Size();
    // A width that the list gives decides how high a text becomes.
    const float given = !settings.controlWidth ? own.x : across == &Vec2::x ? room : 0;
    Vec2 wish = PreferredSizeOf(*child, given);
    if (!settings.controlWidth) wish.x = own.x;
    if (!settings.controlHeight) wish.y = own.y;
    sum.*along += wish.*along;
    sum.*across = std::max(sum.*across, wish.*across);
  }
  // Gaps lie only between children: heights of 20, 30 and 20 with a spacing of 5 make 80 before
  // the margins. An empty list must not subtract one.
  if (!children.empty()) sum.*along += settings.spacing * float(children.size() - 1);
  return sum + MarginSize();
}

void LayoutList::Arrange(Vec2 size) {
  float Vec2::*const across = Other(along);
  const bool lies = along == &Vec2::x;
  const bool control[2] = {settings.controlWidth, settings.controlHeight};
  const bool expand[2] = {settings.expandWidth, settings.expandHeight};
  // Index 0 is the width and 1 the height, so `!lies` picks the list's own direction and `lies`
  // the other.
  const bool controlAlong = control[!lies], controlAcross = control[lies];
  const bool expandAlong = expand[!lies], expandAcross = expand[lies];
  const Vec2 room = size - MarginSize();
  // Fractions of the free room that go before the content: 0, 0.5 or 1 each way.
  const Vec2 align{float(int(settings.align) % 3) / 2, float(int(settings.align) / 3) / 2};

  struct Item {
    RectTransform* rect;
    Vec2 size;
    float shrinks, grows;  // shares of the room that lacks or is left
  };
  std::vector<Item> items;
  float used = 0, shrinks = 0, grows = 0;
  for (RectTransform* rect : Arranged()) {
    Item item{rect, rect->Size(), 0, expandAlong ? 1.f : 0.f};
    const auto* element = rect->Get<LayoutElement>();
    // Must come before the measuring: in a vertical list this is the width for which a text's
    // height is asked.
    if (controlAcross && expandAcross) item.size.*across = room.*across;
    if (controlAlong || (controlAcross && !expandAcross)) {
      // In a horizontal list the widths are not shared out yet, so the children are asked without
      // one.
      const float width = lies && settings.controlWidth ? 0 : item.size.x;
      const Vec2 wish = PreferredSizeOf(*rect, width);
      if (controlAlong) item.size.*along = wish.*along;
      if (controlAcross && !expandAcross) item.size.*across = std::min(wish.*across, room.*across);
    }
    // Only a child with a minimum can shrink, and by no more than what lies above it.
    if (element && controlAlong) {
      if (element->flexible.*along >= 0)
        item.grows = std::max(item.grows, element->flexible.*along);
      if (element->minimum.*along >= 0)
        item.shrinks = std::max(item.size.*along - element->minimum.*along, 0.f);
    }
    used += item.size.*along + (items.empty() ? 0 : settings.spacing);
    shrinks += item.shrinks;
    grows += item.grows;
    items.push_back(item);
  }

  float rest = room.*along - used, at = lies ? settings.margins.left : settings.margins.top;
  // Each gives way in proportion to what it can spare. With room for 200, two children of 120 and
  // minimums of 100 and 60, 40 are lacking and 80 can go, so the factor is 0.5 and they become 110
  // and 90. At most 1, so beyond the minimums the list overflows.
  const float lacking = shrinks > 0 ? std::clamp(-rest / shrinks, 0.f, 1.f) : 0;
  // A rest of 60 with shares of 1 and 2 gives 20 and 40.
  const float share = grows > 0 && rest > 0 ? rest / grows : 0;
  // Alignment moves the whole row only when no child takes the rest.
  if (share == 0) at += std::max(rest, 0.f) * align.*along;
  for (Item& item : items) {
    item.size.*along -= item.shrinks * lacking;
    const float extra = share * item.grows;
    if (controlAlong) item.size.*along += extra;
    Vec2 place;
    // A child whose size is not controlled keeps it and is aligned within its larger slot.
    place.*along = at + (controlAlong ? 0 : extra * align.*along);
    place.*across = (lies ? settings.margins.top : settings.margins.left) +
                    (room.*across - item.size.*across) * align.*across;
    Put(*item.rect, place, item.size);
    at += item.size.*along + (controlAlong ? 0 : extra) + settings.spacing;
  }
}

void GridLayout::Fields(FieldVisitor& field) {
  LayoutGroup::Fields(field);
  field("cellSize", cellSize);
  field("rowSpacing", rowSpacing);
  field("columns", columns);
}

int GridLayout::ColumnsIn(float width) const {
  if (columns > 0) return columns;
  // The last column needs no gap behind it, hence the added spacing: a width of 320 holds three
  // cells of 100 with gaps of 10, as 330 / 110 = 3. The 0.01 absorbs rounding.
  const float room = width - MarginSize().x + settings.spacing + 0.01f;
  // At least one column, since Arrange divides by the number.
  return std::max(int(room / std::max(cellSize.x + settings.spacing, 1.f)), 1);
}

Vec2 GridLayout::PreferredSize(float width) const {
  const int count = int(Arranged().size());
  // Without a width or fixed columns all cells go in one row; columns that would stay empty take
  // no room.
  const int across = std::min(width > 0 || columns > 0 ? ColumnsIn(width) : count, count);
  // Rounds up: 7 cells in 3 columns need 3 rows.
  const int down = across > 0 ? (count + across - 1) / across : 0;
  return MarginSize() +
         Vec2{float(across) * (cellSize.x + settings.spacing) - (across ? settings.spacing : 0),
              float(down) * (cellSize.y + RowSpacing()) - (down ? RowSpacing() : 0)};
}

void GridLayout::Arrange(Vec2 size) {
  const auto children = Arranged();
  const int across = ColumnsIn(size.x);
  // The block of cells is aligned as a whole, so a last row that is not full starts at the left
  // like the others.
  const Vec2 left = size - PreferredSize(size.x);
  const Vec2 start{
      settings.margins.left + std::max(left.x, 0.f) * float(int(settings.align) % 3) / 2,
      settings.margins.top + std::max(left.y, 0.f) * float(int(settings.align) / 3) / 2};
  for (int i = 0; i < int(children.size()); ++i)
    Put(*children[size_t(i)],
        start + Vec2{float(i % across) * (cellSize.x + settings.spacing),
                     float(i / across) * (cellSize.y + RowSpacing())},
        cellSize);
}

void ContentSizeFitter::Fields(FieldVisitor& field) {
  field("width", width);
  field("height", height);
}

bool ContentSizeFitter::Update() {
  auto* rect = Get<RectTransform>();
  if (!rect) return false;
  Vec2 size = rect->Size();
  // Only the width is compared, as the height follows from it; a height set by hand stays until
  // something marks the fitter.
  if (!dirty && size.x == fittedWidth) return false;
  const Vec2 before = size;
  if (width) size.x = PreferredSizeOf(*rect).x;
  // Asked with the new width, since a narrower text may wrap into more lines.
  if (height) size.y = PreferredSizeOf(*rect, size.x).y;
  rect->SetSize(size);
  // After SetSize, so a mark set by that call does not last into the next pass.
  dirty = false;
  fittedWidth = size.x;
  return size != before;
}
