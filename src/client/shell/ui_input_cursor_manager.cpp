/*
 * Prepares three cursor textures at start and then works out in each late update which shape fits
 * the thing under the pointer. The screen is told only when the shape differs from the last one,
 * so a resting pointer costs no cursor changes. A headless world disables the component before any
 * texture is made.
 */
#include "client/shell/ui_input_cursor_manager.h"

#include <span>

#include "client/view/local_ship_click_input.h"
#include "client/view/mobile_input.h"
#include "client/view/world_input.h"
#include "engine/draw/camera.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/draw/texture.h"
#include "engine/ui/input_field.h"
#include "engine/ui/ui.h"
#include "engine/world.h"
#include "net/net_identity.h"

static const Registered<UIInputCursorManager> registered;

// One string for each row of pixels. All must be equally long, because Picture takes the width
// from the first.
static constexpr std::string_view handPicture[] = {
    "......XX............", ".....X11X...........", ".....X11X...........", ".....X11X...........",
    ".....X11X...........", ".....X11XXX.........", ".....X11X11XXX......", ".....X11X11X11XXX...",
    ".....X11X11X11X11X..", ".....X11111111111X..", "X....X1111111111111X", "X1X..X1111111111111X",
    "X11X.X1111111111111X", ".X11XX1111111111111X", "..X111111111111111X.", "..X111111111111111X.",
    "...X11111111111111X.", "....X1111111111111X.", ".....X111111111111X.", "......X11111111111X.",
    ".......X1111111111X.", "........X111111111X.", ".........X11111111X.", "..........X1111111X.",
    "...........XXXXXXXX.", "....................",
};

// From the top row down: white, black or nothing.
static std::shared_ptr<Texture> Picture(std::span<const std::string_view> rows) {
  const int width = int(rows.front().size()), height = int(rows.size());
  auto texture = Texture::Create(width, height);
  const auto pixels = texture->EditPixels();
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      // The strings run from the top down, the texture's rows from the bottom up: with 26 rows, y
      // = 0 reads rows[25].
      const char sign = rows[size_t(height - 1 - y)][size_t(x)];
      pixels[size_t(y * width + x)] = sign == '1'   ? Pixel(255, 255, 255)
                                      : sign == 'X' ? Pixel(0, 0, 0)
                                                    : Pixel(0, 0, 0, 0);
    }
  return texture;
}

void UIInputCursorManager::OnStart() {
  if (GetWorld().headless) return SetEnabled(false);
  hand = Picture(handPicture);
  std::string_view beamPicture[22];
  std::ranges::fill(beamPicture, "..............");
  // The stem fills rows 3 to 18 of the 22; the bars then go into rows 2 and 19, centred on the
  // stem's column 7.
  std::fill(beamPicture + 3, beamPicture + 19, ".......1......");
  beamPicture[2] = beamPicture[19] = "...111111111..";
  beam = Picture(beamPicture);
  sight = Texture::Load("mausisiper");
}

// Asks for touch first, then for the user interface, and last for the sea. Anything of the
// interface under the pointer ends the search, so a plain panel in front of a ship gives the arrow
// and not the sight.
UIInputCursorManager::Shape UIInputCursorManager::Wanted() const {
  if (MobileInput::HasTouch()) return Shape::Arrow;
  if (const Object* target = Ui::Get().TargetUnder(kMousePointer)) {
    const auto* control = target->GetAbove<Selectable>();
    if (!control || !control->IsInteractable()) return Shape::Arrow;
    // An input field is a Selectable as well, so it has to be told apart before the hand is
    // chosen.
    return dynamic_cast<const InputField*>(control) ? Shape::Beam : Shape::Hand;
  }
  const NetIdentity* ship = LocalPlayer();
  const auto* clicks = ship ? ship->Get<LocalShipClickInput>() : nullptr;
  const Camera* camera = Camera::Main();
  // Before the own ship exists there is nothing to aim with, and without a camera the pointer has
  // no place at sea.
  if (!clicks || !camera || !WorldInput::HasPointer()) return Shape::Arrow;
  const Vec2 place = camera->ScreenToWorld(Input::Get().MousePosition()).XY();
  const bool isTarget = clicks->FindTarget(place) || clicks->FindGlitter(place);
  return isTarget ? Shape::Sight : Shape::Arrow;
}

void UIInputCursorManager::OnLateUpdate() {
  const Shape wanted = Wanted();
  Screen* screen = Stage::Get().GetScreen();
  // The exchange stores the new shape before the comparison, so Shown() is right even where there
  // is no screen.
  if (std::exchange(shown, wanted) == wanted || !screen) return;
  switch (wanted) {
    case Shape::Arrow:
      return screen->SetCursor(nullptr);
    case Shape::Beam:
      return screen->SetCursor(beam, 7, 11);
    case Shape::Hand:
      // The two numbers are the pixel that points: column 7 of row 1 is white in the fingertip.
      // The beam points with its stem and the sight with its middle.
      return screen->SetCursor(hand, 7, 1);
    case Shape::Sight:
      return screen->SetCursor(sight, sight->Width() / 2, sight->Height() / 2);
  }
}
