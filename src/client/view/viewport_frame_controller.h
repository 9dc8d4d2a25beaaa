#pragma once
#include "engine/component.h"
#include "engine/draw/shapes.h"

class Camera;
class RectTransform;

// Lays out the game's view as the player chose it: the whole window below the menu bar, or a
// smaller view in a decorated frame. It is on the main camera.
class ViewportFrameController : public Component {
 public:
  static constexpr float menuBarHeight = 0.056f;  // usually, of the screen's height

  static ViewportFrameController* Instance();  // none before the game has a camera
  // The view's height against the usual 1020 pixels. The camera's half height grows with it, so
  // that a larger view shows more sea and not a larger ship.
  static float ViewportScale();
  static Rect GetViewportPixelBounds();  // the whole screen without a controller
  static bool IsPointerInsideViewport();

  void Apply();

  void OnStart() override;
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  class Deck;
  void Frame(const Rect& view);

  Ref<Camera> camera;
  Ref<Deck> deck;
  Ref<RectTransform> frame;
  float scale = 1;
  Vec2 screenSize;    // at the last layout
  float menuBar = 0;  // and its height
};
