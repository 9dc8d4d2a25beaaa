/*
 * Enlarges or shrinks the picture by the larger of two ratios: 100 x 100 in a room of 200 x 50
 * becomes 200 x 200.
 */
#include "client/shell/covering_picture.h"

#include <algorithm>

#include "engine/ui/graphic.h"
#include "engine/world.h"

static const Registered<CoveringPicture> registered;

void CoveringPicture::OnLateUpdate() {
  const Sprite& picture = Get<Image>()->sprite;
  const Vec2 room = RectFrame::Of(*GetObject().Parent()).box.Size();
  const Vec2 size = picture ? picture->pixels.Size() : room;
  Get<RectTransform>()->SetSizeDelta(size * std::max(room.x / size.x, room.y / size.y));
}
