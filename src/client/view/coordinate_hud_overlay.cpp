/*
 * Writes column numbers along the top of the view and row letters down its left side, for the
 * squares of the sea that the camera sees. UpdateSeaBounds lays out the squares and their names,
 * and until it has run nothing is drawn. Each late update projects the squares' centres onto the
 * screen and takes a label for each from one of two pools. HideRest must close each pass, since it
 * puts unused labels away and rewinds the pool.
 */
#include "client/view/coordinate_hud_overlay.h"

#include "client/view/viewport_frame_controller.h"
#include "engine/colliders.h"
#include "engine/draw/camera.h"
#include "engine/fields.h"
#include "engine/input.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "engine/world.h"

static const Registered<CoordinateHUD_Overlay> registered;

static constexpr float margin = 8;          // between a label's middle and the edge of the view
static constexpr float numbersHeight = 15;  // letters keep off the row of numbers

void CoordinateHUD_Overlay::Fields(FieldVisitor& field) {
  field("seaTopLeftAnchor", seaTopLeftAnchor);
  field("cellSize", cellSize);
  field("showTopNumbers", showTopNumbers);
  field("showLeftLetters", showLeftLetters);
  field("topHudY", topHudY);
  field("leftHudX", leftHudX);
  field("leftLettersYOffsetPx", leftLettersYOffsetPx);
  field("fontSize", fontSize);
  field("textColor", textColor);
  field("coordinateCanvasSortingOrder", coordinateCanvasSortingOrder);
}

void CoordinateHUD_Overlay::OnStart() {
  if (GetWorld().headless) return SetEnabled(false);
  canvas = GetWorld().Create("CoordinateHUD_Canvas", &GetObject()).Add<Canvas>();
  canvas->order = coordinateCanvasSortingOrder;
  // The canvas lies over the game and must not catch clicks meant for what is below.
  canvas->takesPointer = false;
  canvas->match = 1;
}

void CoordinateHUD_Overlay::UpdateSeaBounds(BoxCollider& sea) {
  const Bounds bounds = sea.WorldBounds();
  if (seaTopLeftAnchor)
    seaTopLeftAnchor->SetPosition({bounds.Min().x, bounds.Max().y, seaTopLeftAnchor->Position().z});
  squares = SeaSquares(bounds, cellSize);
  // Names of the previous sea must go first, or the new ones would be appended behind them.
  columnNames.clear();
  rowNames.clear();
  for (int i = 0; i < squares.Columns(); ++i) columnNames.push_back(FormatPadded(i + 1, 2));
  for (int i = 0; i < squares.Rows(); ++i) rowNames.push_back(SeaSquares::GetLetterCode(i));
}

void CoordinateHUD_Overlay::OnLateUpdate() {
  const Camera* camera = Camera::Main();
  if (!camera || columnNames.empty()) return;
  // Two different measures: sea is what the camera sees in world units, view is where it appears
  // on the screen in pixels.
  const Rect sea = camera->View(), view = ViewportFrameController::GetViewportPixelBounds();
  // The layout fields are in canvas units. At 1.5 pixels a unit, the margin of 8 becomes 12
  // pixels.
  const float unit = canvas->PixelsPerUnit();
  const float screenHeight = Input::Get().ScreenSize().y;
  const float top =
      view.Max().y + ViewportFrameController::menuBarHeight * screenHeight - topHudY * unit;
  // These indices go straight into the lists of names, so they have to lie within the sea's
  // columns and rows even where the camera looks past its edge.
  const int left = squares.ColumnAt(sea.x), right = squares.ColumnAt(sea.Max().x);
  // Rows count downwards from the top, so the view's upper edge gives the smaller index.
  const int upper = squares.RowAt(sea.Max().y), lower = squares.RowAt(sea.y);

  for (int column = left; showTopNumbers && column <= right; ++column) {
    const float x = camera->WorldToScreen(Vec3(squares.Center(column, upper))).x;
    // A square whose centre is off the view or too close to its edge gets no label, though part of
    // it may be seen.
    if (x >= view.x + margin * unit && x <= view.Max().x - margin * unit)
      numbers.Show(*this, {x, top}, columnNames[size_t(column)]);
  }
  for (int row = upper; showLeftLetters && row <= lower; ++row) {
    // Only the height is used here, just as only x is used for the columns; the other index merely
    // completes the point.
    const float y =
        camera->WorldToScreen(Vec3(squares.Center(left, row))).y + leftLettersYOffsetPx * unit;
    if (y >= view.y + margin * unit && y <= top - numbersHeight * unit)
      letters.Show(*this, {view.x + leftHudX * unit, y}, rowNames[size_t(row)]);
  }
  numbers.HideRest();
  letters.HideRest();
}

// Labels are handed out in order and not tied to a square, so text and place are set anew each
// time. A new one is made only when all existing ones are in use.
void CoordinateHUD_Overlay::Labels::Show(CoordinateHUD_Overlay& overlay, Vec2 screen,
                                         const std::string& text) {
  if (shown == texts.size()) texts.push_back(overlay.AddLabel(Concat(prefix, texts.size())));
  Text& label = *texts[shown++];
  label.GetObject().SetActive(true);
  label.SetText(text);
  // Pixels are turned back into canvas units. They count from the lower left corner, where
  // AddLabel anchors the label.
  label.Get<RectTransform>()->SetAnchoredPosition(screen / overlay.canvas->PixelsPerUnit());
}

// On entry, shown is the number used in this pass: with 5 labels and 3 shown, the last 2 are
// switched off. Back at 0, the next pass starts with the first label.
void CoordinateHUD_Overlay::Labels::HideRest() {
  for (; shown < texts.size(); ++shown) texts[shown]->GetObject().SetActive(false);
  shown = 0;
}

Text& CoordinateHUD_Overlay::AddLabel(const std::string& name) {
  Object& object = GetWorld().Create(name, &canvas->GetObject());
  auto& place = object.Add<RectTransform>();
  place.SetAnchors({0, 0});
  place.SetSizeDelta({120, 50});
  auto& label = object.Add<Text>();
  // Size and colour are read only here, so changing the fields later does not reach labels that
  // already exist.
  label.SetStyle({.size = fontSize, .bold = true, .wrap = false, .align = TextAlign::Center});
  label.color = textColor;
  auto& outline = object.Add<Outline>();
  outline.color = {0.02f, 0.08f, 0.12f, 0.6f};
  return label;
}
