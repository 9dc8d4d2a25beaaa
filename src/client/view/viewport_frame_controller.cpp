/*
 * Computes the view's rectangle in pixels from the window, the menu bar and the chosen size, then
 * fits the camera, the deck and the frame picture to it. Apply does all of this and can be
 * repeated without changing the zoom. It runs at the start and when the window or the menu bar
 * changes its size. The static queries also work without a controller.
 */
#include "client/view/viewport_frame_controller.h"

#include <algorithm>

#include "client/hud/menu_bar.h"
#include "client/shell/game_keybinds.h"
#include "client/view/camera_wasd_return_to_ship.h"
#include "client/view/mobile_input.h"
#include "engine/draw/camera.h"
#include "engine/draw/painter.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "engine/world.h"

static const Registered<ViewportFrameController> registered;

static constexpr int wholeWindow = 5;
static constexpr float usualHeight = 1020;
// The opening of the picture "frameui", as fractions of the picture.
static constexpr Rect opening{0.1588f, 0.2002f, 1 - 0.1588f - 0.1678f, 1 - 0.2002f - 0.1956f};

// The deck that the frame lies on: it covers the screen around the view, darker towards its edges.
class ViewportFrameController::Deck : public Graphic {
 public:
  Rect view;

  void Draw(Painter& painter, const RectFrame& frame, const Color&) override {
    if (!planks) return;
    const Rect screen = frame.toScreen.BoxAround(frame.box);
    const float repeat = screen.height / 2;
    corners.clear();
    for (Vec2 corner : {Vec2{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
      const Vec2 outside = screen.At(corner), inside = view.At(corner);
      // Texture coordinates come straight from screen pixels, for the inner corners as for the
      // outer ones, so the planks run on unbroken across the four sides and don't stretch with the
      // view.
      corners.push_back({outside, Color{0.6f, 0.6f, 0.6f, 1}, outside / repeat});
      corners.push_back({inside, Color(), inside / repeat});
    }
    // Even indices are corners of the screen, odd ones those of the view. Two triangles cover each
    // side, and the last side joins corners 6 and 7 to 0 and 1 again.
    static constexpr int sides[] = {0, 2, 3, 0, 3, 1, 2, 4, 5, 2, 5, 3,
                                    4, 6, 7, 4, 7, 5, 6, 0, 1, 6, 1, 7};
    painter.Tiled(*planks->texture, corners, sides);
  }

 private:
  Sprite planks = Sprites::Load("UI/planks");
  std::vector<Vertex> corners;
};

ViewportFrameController* ViewportFrameController::Instance() {
  return World::Current().FindFirst<ViewportFrameController>();
}

float ViewportFrameController::ViewportScale() {
  const auto* controller = Instance();
  return controller ? controller->scale : 1;
}

Rect ViewportFrameController::GetViewportPixelBounds() {
  const auto* controller = Instance();
  if (controller && controller->camera) return controller->camera->PixelViewport();
  const Vec2 screen = Input::Get().ScreenSize();
  return {0, 0, screen.x, screen.y};
}

bool ViewportFrameController::IsPointerInsideViewport() {
  const auto* controller = Instance();
  // With the whole window chosen, the rectangle isn't tested, so a pointer over the menu bar
  // counts as inside too.
  return !controller || !controller->camera || GameKeybinds::Get().ViewportSize == wholeWindow ||
         controller->camera->PixelViewport().Contains(MobileInput::PointerPosition());
}

void ViewportFrameController::OnStart() {
  camera = Camera::Main();
  Object& canvas = GetWorld().Create("FrameUiCanvas", &GetObject());
  auto& layer = canvas.Add<Canvas>();
  layer.order = -10;
  layer.referenceSize = {};  // in pixels
  deck = GetWorld().Create("Deck", &canvas).Add<Deck>();
  deck->pointerTarget = false;
  deck->GetObject().GetOrAdd<RectTransform>().Fill();
  Object& picture = GetWorld().Create("FrameUiImage", &canvas);
  frame = picture.Add<RectTransform>();
  frame->SetAnchors({0, 0});
  frame->SetPivot({0, 0});
  auto& image = picture.Add<Image>();
  image.sprite = Sprites::Load("frameui");
  image.pointerTarget = false;
  Apply();
}

void ViewportFrameController::OnUpdate() {
  // A newly chosen size isn't noticed here; whoever changes it has to call Apply.
  if (screenSize != Input::Get().ScreenSize() || menuBar != MenuBar::Height()) Apply();
}

void ViewportFrameController::Apply() {
  if (!camera) camera = Camera::Main();
  // Leaves before the screen size is stored, so the next update sees a difference and tries again.
  if (!camera) return;
  screenSize = Input::Get().ScreenSize();
  menuBar = MenuBar::Height();
  const float room = screenSize.y - menuBar;
  Rect view{0, 0, screenSize.x, room};

  const int chosen = GameKeybinds::Get().ViewportSize;
  if (chosen != wholeWindow) {
    static constexpr struct {
      float aspect, size;
    } smallest{4 / 3.f, 0.75f},
        presets[] = {{4 / 3.f, 0.93f}, {4 / 3.f, 1.1f}, {1.6f, 1.23f}, {1.5714285f, 1.45f}};
    const auto [aspect, size] = chosen >= 1 && chosen <= 4 ? presets[chosen - 1] : smallest;
    // The size scales the whole picture against the room, and the tighter side decides. With
    // preset 2, a window of 1920 by 1080 and a menu bar of 60, the height allows 904 and the width
    // 1422, so the view is 904 by 678. Above size 1 the picture's edge may leave the screen.
    view.width =
        std::min(aspect * size * opening.height * room, size * opening.width * screenSize.x);
    view.height = view.width / aspect;
    view.x = (screenSize.x - view.width) / 2;
    view.y = (room - view.height) / 2;
  }
  camera->SetPixelViewport(view);
  // A unit of the world keeps its size on the screen.
  camera->halfHeight *= view.height / usualHeight / scale;
  // Has to follow the zoom above, which divides by the scale of the last layout. From a height of
  // 1020 to 765 the half height shrinks to 0.75 of itself, and a second layout multiplies it by 1.
  scale = view.height / usualHeight;
  if (frame) Frame(view);
  if (auto* controller = camera->Get<CameraWASD_ReturnToShip>()) controller->ClampCamera();
}

// Lays the picture's opening over the view.
void ViewportFrameController::Frame(const Rect& view) {
  // The parent is the canvas, so this hides the deck along with the picture.
  frame->GetObject().Parent()->SetActive(GameKeybinds::Get().ViewportSize != wholeWindow);
  deck->view = view;
  const Vec2 size{view.width / opening.width, view.height / opening.height};
  // Sized so that its opening matches the view, the picture then moves left and down by the
  // border: a view 904 wide at 508 needs a picture 1342 wide at 295.
  frame->SetAnchoredPosition({view.x - size.x * opening.x, view.y - size.y * opening.y});
  frame->SetSizeDelta(size);
}

void ViewportFrameController::OnDestroy() {
  if (camera) camera->viewport = {0, 0, 1, 1 - menuBarHeight};
}
