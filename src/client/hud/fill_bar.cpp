/*
 * Turns a picture into a bar by fixing its left end and then changing only its width.
 */
#include "client/hud/fill_bar.h"

#include <algorithm>

#include "engine/object.h"
#include "engine/ui/graphic.h"

FillBar& FillBar::On(Object& picture) {
  // A known bar returns here, since its present width may already be reduced and must not be taken
  // for the full one.
  if (auto* known = picture.Get<FillBar>()) return *known;
  auto& bar = picture.Add<FillBar>();
  picture.Get<Image>()->pointerTarget = false;
  picture.SetSiblingIndex(0);
  auto& rect = *picture.Get<RectTransform>();
  bar.fullWidth = rect.Size().x;
  // Moving the pivot to the left edge would shift the picture, so the position makes up for it:
  // pivot 0.5 and width 200 move it 100 to the left.
  rect.SetAnchoredPosition(rect.AnchoredPosition() - Vec2(rect.Pivot().x * bar.fullWidth, 0));
  rect.SetPivot({0, rect.Pivot().y});
  return bar;
}

void FillBar::Show(float fraction, const Color& color) {
  Get<Image>()->color = color;
  auto& rect = *Get<RectTransform>();
  rect.SetSize({fullWidth * std::clamp(fraction, 0.f, 1.f), rect.Size().y});
}
