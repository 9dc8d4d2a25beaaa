/*
 * Lets a click or a key attempt a capture through PirateCaptureSystem, and tints the button by
 * whether there is a victim.
 */
#include "client/hud/boarding_button.h"

#include "client/kit/element.h"
#include "client/shell/game_keybinds.h"
#include "client/view/world_input.h"
#include "combat/pirate_capture_system.h"
#include "engine/ui/graphic.h"
#include "engine/world.h"

static constexpr double timeBetweenLooks = 0.3;
static constexpr Color idle{0.5f, 0.5f, 0.5f, 0.4f};

void BoardingButton::OnStart() {
  Object* bar = GetWorld().FindInScene("menuja");
  // Without the bar the component stays enabled, so the key still works; button stays empty and is
  // tested before use.
  if (!bar) return;
  const Element element(bar->Child("capture"));
  element.Click(*this, [this] { Get<PirateCaptureSystem>()->CmdAttemptCapture(); });
  button = element.Get<Image>();
}

void BoardingButton::OnUpdate() {
  const auto& pirates = *Get<PirateCaptureSystem>();
  if (WorldInput::WentDown(GameKeybinds::Get().Capture)) pirates.CmdAttemptCapture();
  // Only the colour waits 0.3 seconds between looks; the key is read every frame.
  if (button && look.TryBegin(timeBetweenLooks))
    button->color = pirates.HasVictim() ? Color{} : idle;
}
