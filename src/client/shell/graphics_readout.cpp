/*
 * Writes frame rate, frame time, resolution and cap into the settings page, but only when one of
 * them differs from what is shown. The measured values come from the settings menu; while there is
 * none, nothing happens.
 */
#include "client/shell/graphics_readout.h"

#include "client/kit/element.h"
#include "client/kit/palette.h"
#include "client/shell/game_keybinds.h"
#include "client/shell/settings_menu.h"
#include "engine/input.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/text.h"
#include "engine/world.h"

static const Registered<GraphicsReadout> registered;

void GraphicsReadout::OnUpdate() {
  const auto* menu = GetWorld().FindFirst<SettingsMenu>();
  if (!menu) return;
  const Values now{menu->CurrentFPS(), menu->CurrentMS(), Input::Get().ScreenSize(),
                   GameKeybinds::Get().FPSCap};
  // The initial rate of -1 in Values makes the first comparison fail, so the labels are filled at
  // once.
  if (now == shown) return;
  shown = now;

  const Element lines(GetObject());
  lines("FpsText").Say(Concat("Current FPS: ", RoundHalfEven(now.fps)));
  lines("MsText").Say(Concat("Current MS: ", FormatFixed(now.ms, 1), " ms"));
  // Goes by the unrounded rate: 54.6 reads as 55 but is still amber.
  const Color& speed = now.fps >= 55   ? Palette::green
                       : now.fps >= 30 ? Palette::amber
                                       : Palette::red;
  for (const char* line : {"FpsText", "MsText"}) lines(line).Get<Text>()->color = speed;
  lines("ResText").Say(Concat("Resolution: ", int(now.screen.x), " x ", int(now.screen.y)));
  lines("TargetFpsText").Say(Concat("Target FPS: ", now.cap > 0 ? Concat(now.cap) : "Unlimited"));
}
