#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "engine/draw/shapes.h"

class Painter;
class Screen;
class Visual;

// Where a world is shown. Each frame the screen is cleared, every camera draws the visuals it sees,
// then come the layers above the world (canvases), and the picture is presented. Without a screen,
// as in headless worlds, nothing of this happens.
class Stage {
 public:
  static Stage& Get();  // the current world's
  Stage();
  ~Stage();

  void Open(std::unique_ptr<Screen> screen);
  Screen* GetScreen() const { return screen.get(); }
  Vec2 ScreenSize() const;  // pixels; 1920 x 1080 without a screen

  // Draws over the world in every frame. Earlier layers lie below later ones.
  void DrawAbove(std::function<void(Painter&)> layer) { layers.push_back(std::move(layer)); }

 private:
  friend class Visual;
  struct Seen {
    const Visual* visual;
    Affine place;
    bool StandsBehind(const Seen& other) const;
  };
  void Draw();
  void FindSeen(const Rect& view);

  std::unique_ptr<Screen> screen;
  std::unique_ptr<Painter> painter;
  std::vector<Visual*> visuals;        // enabled ones, in drawing order
  std::vector<class Camera*> cameras;  // of the frame being drawn
  std::vector<Seen> seen;              // by the camera being drawn, in drawing order
  std::vector<std::function<void(Painter&)>> layers;
  uint64_t lastNumber = 0;
};
