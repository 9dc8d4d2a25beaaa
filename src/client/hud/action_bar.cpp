/*
 * Puts short-lived offers at the top of the view, with a button, a text and an action. A caller
 * finds the bar of its purpose with For and hands the offer to Show, which decides by the order of
 * the purposes which bar may be seen. The action is kept until Hide or a later Show replaces it.
 */
#include "client/hud/action_bar.h"

#include "client/hud/top_of_view.h"
#include "client/shell/localization_manager.h"
#include "engine/fields.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/world.h"

static const Registered<ActionBar> registered;

static constexpr float distanceFromTop = 34;  // below the numbers of the columns

void ActionBar::Fields(FieldVisitor& field) { field("purpose", purpose); }

ActionBar* ActionBar::For(Purpose purpose) {
  ActionBar* found = nullptr;
  World::Current().ForEach<ActionBar>(
      [&](ActionBar& bar) {
        if (bar.purpose == purpose) found = &bar;
      },
      true);
  return found;
}

void ActionBar::HideAll() {
  World::Current().ForEach<ActionBar>([](ActionBar& bar) { bar.Hide(); });
}

void ActionBar::Show(std::string_view buttonLabel, std::string_view timerText,
                     std::function<void()> onButtonClick) {
  bool makesWay = false;
  // With Jump < Teleport < Logout, showing Teleport hides Jump, but gives up if Logout is met,
  // leaving the old action as it was.
  GetWorld().ForEach<ActionBar>([&](ActionBar& shown) {
    if (shown.purpose > purpose) makesWay = true;
    if (shown.purpose < purpose) shown.Hide();
  });
  if (makesWay) return;
  action = std::move(onButtonClick);
  auto* button = GetObject().GetBelow<Button>(true);
  // Bound once; later offers only exchange the action, which the handler reads at the click.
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

void ActionBar::Place() { HangFromView(*Get<RectTransform>(), distanceFromTop); }
