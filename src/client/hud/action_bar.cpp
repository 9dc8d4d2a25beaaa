#include "client/hud/action_bar.h"

#include "client/shell/localization_manager.h"
#include "client/view/viewport_frame_controller.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/world.h"

static const Registered<ActionBar> registered;

void ActionBar::Show(std::string_view buttonLabel, std::string_view timerText,
                     std::function<void()> onButtonClick) {
  action = std::move(onButtonClick);
  auto* button = GetObject().GetBelow<Button>(true);
  if (!std::exchange(isBound, true))
    button->clicked.Add(*this, [this] {
      if (auto chosen = action) chosen();  // it may lend the bar to somebody else
    });
  button->GetObject().GetBelow<Text>(true)->SetText(LocalizationManager::T(buttonLabel));
  GetObject().GetBelow<Text>(true)->SetText(LocalizationManager::T(timerText));
  GetObject().SetActive(true);
  Place();
}

void ActionBar::Hide() {
  action = {};
  GetObject().SetActive(false);
}

void ActionBar::Place() {
  Get<RectTransform>()->SetScreenPosition(
      ViewportFrameController::GetViewportPixelBounds().At({0.5f, 0.96f}));
}
