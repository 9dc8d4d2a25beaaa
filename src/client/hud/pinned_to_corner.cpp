#include "client/hud/pinned_to_corner.h"

#include "engine/input.h"
#include "engine/object.h"
#include "engine/ui/rect_transform.h"

static const Registered<PinnedToCorner> registered;

void PinnedToCorner::OnStart() { distance = Get<RectTransform>()->AnchoredPosition(); }

void PinnedToCorner::OnUpdate() {
  const float pixelsPerUnit = RectFrame::Of(*GetObject().Parent()).toScreen.y.Length();
  Get<RectTransform>()->SetAnchoredPosition(distance * (Input::Get().ScreenSize().y / 1080) /
                                            pixelsPerUnit);
}
