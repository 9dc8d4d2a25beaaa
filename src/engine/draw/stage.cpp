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
  if (!screen) World::Current().OnFrame(FrameStep::Draw, [this] { Draw(); });
  screen = std::move(next);
  painter = screen ? std::make_unique<Painter>(*screen) : nullptr;
}

Vec2 Stage::ScreenSize() const { return screen ? screen->Size() : Vec2{1920, 1080}; }

void Stage::Draw() {
  screen->Clear({0, 0, 0, 1});
  painter->Begin();
  cameras.clear();
  World::Current().ForEach<Camera>([&](Camera& camera) {
    if (!camera.IsRunning()) return;
    const auto later = std::ranges::upper_bound(cameras, camera.order, {}, &Camera::order);
    cameras.insert(later, &camera);
  });
  for (const Camera* camera : cameras) {
    painter->PushClip(camera->PixelViewport());
    painter->Fill(camera->PixelViewport(), {}, camera->clearColor);
    Rect view = camera->View();
    Affine toScreen = camera->ToScreen();
    for (const Visual* visual : visuals) {
      if (camera->drawsNothing) break;
      Affine place = WorldPlace(visual->GetObject());
      if (view.Overlaps(place.BoxAround(visual->LocalBox())))
        visual->Draw(*painter, toScreen * place);
    }
    painter->PopClip();
  }
  for (auto& layer : layers) layer(*painter);
  painter->End();
  screen->Present();
}
