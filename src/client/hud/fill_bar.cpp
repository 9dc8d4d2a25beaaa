#include "client/hud/fill_bar.h"

#include <algorithm>

#include "engine/object.h"

void FillBar::Bind(Object& picture) {
  image = picture.Get<Image>();
  if (!image) return;
  image->pointerTarget = false;
  picture.SetSiblingIndex(0);
  auto& rect = *picture.Get<RectTransform>();
  fullWidth = rect.Size().x;
  rect.SetAnchoredPosition(rect.AnchoredPosition() - Vec2(rect.Pivot().x * fullWidth, 0));
  rect.SetPivot({0, rect.Pivot().y});
}

void FillBar::Show(float fraction, const Color& color) {
  image->color = color;
  auto& rect = *image->Get<RectTransform>();
  rect.SetSize({fullWidth * std::clamp(fraction, 0.f, 1.f), rect.Size().y});
}
