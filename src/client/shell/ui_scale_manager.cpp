#include "client/shell/ui_scale_manager.h"

#include <algorithm>

#include "client/hud/menu_bar.h"
#include "client/kit/window.h"
#include "client/shell/game_keybinds.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/rect_transform.h"
#include "engine/world.h"

static const Registered<UIScaleManager> registered;

// The login, the menu bar, the columns' numbers, the layout editor, the quest log and the message
// log.
static bool KeepsItsSize(Object& canvas) {
  for (const char* name : {"LOGIN/REGISTERSYSTEM", "Dezidur-I-Menus", "CoordinateHUD_Canvas",
                           "LayoutEditor", "QuestTrackerPanel", "LookbookPanel"})
    if (canvas.FindBelow(name, true)) return true;
  return false;
}

// Its size before it was ever scaled, which the settings remember.
static float Original(const std::string& key, float now) {
  KeyValueStore& settings = World::Current().settings;
  if (!settings.Has(key)) {
    settings.SetFloat(key, now);
    settings.Save();
  }
  return settings.GetFloat(key);
}

// How much larger the windows on a canvas may become until one of them is no longer whole.
static float LargestScale(const Object& canvas) {
  const Vec2 room = RectFrame::Of(canvas).box.Size();
  float scale = INFINITY;
  const auto fit = [&](const Object& object) {
    const auto* element = object.Get<RectTransform>();
    if (!element || element->AnchorMin() != element->AnchorMax()) return;
    const Vec2 size = element->SizeDelta();
    scale = std::min({scale, room.x / size.x, room.y / size.y});
  };
  for (const Window* window : canvas.GetAllBelow<Window>(true)) {
    fit(window->GetObject());
    for (const Object* part : window->GetObject().Children()) fit(*part);
  }
  return scale;
}

void UIScaleManager::ApplyScale() {
  const float scale = std::clamp(GameKeybinds::Get().UIScale, 0.5f, 1.5f);
  World::Current().ForEach<Canvas>(
      [scale](Canvas& canvas) {
        Object& object = canvas.GetObject();
        // What lies behind the HUD belongs to the view.
        if (!canvas.IsRoot() || canvas.order < -1 || KeepsItsSize(object)) return;
        // By touch there are no keys for what the menu bar opens.
        const bool hasWindows = !canvas.insideSafeArea && object.GetBelow<Window>(true);
        canvas.freeAbove = hasWindows && Input::Get().IsMobile() ? MenuBar::Height() : 0;
        Vec2& size = canvas.referenceSize;
        if (size.x > 0) {
          size = {Original("uiscale_orig_x_" + object.name, size.x),
                  Original("uiscale_orig_y_" + object.name, size.y)};
          size = size / std::min(scale, LargestScale(object));
        } else {
          canvas.scale = Original("uiscale_orig_sf_" + object.name, canvas.scale) * scale;
        }
      },
      true);
}

// Some canvases are made only when they are needed, and the screen may change.
void UIScaleManager::OnUpdate() {
  size_t count = 0;
  GetWorld().ForEach<Canvas>([&](Canvas&) { ++count; }, true);
  const Rect now = Input::Get().SafeArea();
  const bool isNew = std::exchange(canvasCount, count) != count;
  if (std::exchange(screen, now) != now || isNew) ApplyScale();
}
