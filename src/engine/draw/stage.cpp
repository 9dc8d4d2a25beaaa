/*
 * Paints the frames of one world. Open hooks Draw into the world's draw step; Draw sorts the
 * running cameras, and for each of them FindSeen collects the visuals in view, which are then
 * painted in that order. Both lists are refilled as they are needed and mean nothing between
 * frames.
 */
#include "engine/draw/stage.h"

#include <algorithm>

#include "engine/draw/camera.h"
#include "engine/draw/painter.h"
#include "engine/draw/screen.h"
#include "engine/draw/visual.h"
#include "engine/world.h"

Stage& Stage::Get() {
  static PerWorld<Stage> stage;
  return *stage;
}

Stage::Stage() = default;
Stage::~Stage() = default;

void Stage::Open(std::unique_ptr<Screen> next) {
  // Replacing one screen by another must not hook Draw a second time.
  if (!screen) World::Current().OnFrame(FrameStep::Draw, [this] { Draw(); });
  screen = std::move(next);
  painter = screen ? std::make_unique<Painter>(*screen) : nullptr;
}

Vec2 Stage::ScreenSize() const { return screen ? screen->Size() : Vec2{1920, 1080}; }

bool Stage::Seen::StandsBehind(const Seen& other) const {
  return visual->isUpright && other.visual->isUpright && visual->order == other.visual->order &&
         place.origin.y > other.place.origin.y;
}

void Stage::FindSeen(const Rect& view) {
  seen.clear();
  for (const Visual* visual : visuals) {
    const Seen next{visual, visual->ToWorld()};
    if (!view.Overlaps(next.place.BoxAround(visual->LocalBox()))) continue;
    // Steps back over upright visuals of equal order that stand lower, so one at y = 5 is painted
    // before one at y = 3 and ends up behind it.
    auto place = seen.end();
    while (place != seen.begin() && next.StandsBehind(place[-1])) --place;
    seen.insert(place, next);
  }
}

void Stage::Draw() {
  screen->Clear({0, 0, 0, 1});
  painter->Begin();
  cameras.clear();
  World::Current().ForEach<Camera>([&](Camera& camera) {
    if (!camera.IsRunning()) return;
    // Cameras of equal order keep the order in which they were found.
    const auto later = std::ranges::upper_bound(cameras, camera.order, {}, &Camera::order);
    cameras.insert(later, &camera);
  });
  for (const Camera* camera : cameras) {
    painter->PushClip(camera->PixelViewport());
    painter->Fill(camera->PixelViewport(), {}, camera->clearColor);
    if (!camera->drawsNothing) {
      FindSeen(camera->View());
      const Affine toScreen = camera->ToScreen();
      for (const Seen& one : seen) {
        painter->SetOpacity(one.visual->opacity);
        one.visual->Draw(*painter, toScreen * one.place);
      }
      // Otherwise the last visual's opacity would carry over to the next camera and the layers.
      painter->SetOpacity(1);
    }
    painter->PopClip();
  }
  for (auto& layer : layers) layer(*painter);
  painter->End();
  screen->Present();
}
