/*
 * Shows how far loading has come, in steps slower than the reports. Show, Advance and Finish only
 * raise "target" through RaiseTo; OnUpdate moves "displayed" towards it, one stage at a time, and
 * IsComplete tells when the last stage and the minimum time are reached.
 */
#include "client/shell/loading_screen.h"

#include <algorithm>

#include "client/shell/localization_manager.h"
#include "engine/fields.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/text.h"
#include "engine/ui/value_controls.h"
#include "engine/world.h"

static const Registered<LoadingScreen> registered;

// Must stay in ascending order for the search in OnUpdate. The last stage is reserved for Finish.
static constexpr float stages[] = {0.1f, 0.2f, 0.4f, 0.6f, 0.8f, 0.99f};

void LoadingScreen::Fields(FieldVisitor& field) {
  field("statusText", statusText);
  field("percentText", percentText);
  field("tipText", tipText);
  field("bar", bar);
  field("tips", tips);
  field("loadingProgressStepSeconds", loadingProgressStepSeconds);
  field("minLoadingScreenSeconds", minLoadingScreenSeconds);
}

void LoadingScreen::Show(std::string_view firstStatus) {
  shownSince = nextStepAt = GetWorld().time;
  displayed = target = 0;
  if (tipText && !tips.empty())
    LocalizationManager::Show(*tipText, tips[GetWorld().random.Int(0, int(tips.size()))]);
  GetObject().SetActive(true);
  Advance(0, firstStatus);
}

void LoadingScreen::Hide() { GetObject().SetActive(false); }
bool LoadingScreen::IsShown() const { return GetObject().IsActive(); }

void LoadingScreen::Advance(float progress, std::string_view newStatus) {
  RaiseTo(progress <= 0.1f   ? stages[0]
          : progress <= 0.3f ? stages[1]
          : progress <= 0.5f ? stages[2]
          : progress <= 0.7f ? stages[3]
                             : stages[4],
          newStatus);
}

void LoadingScreen::Finish() { RaiseTo(stages[5], "Ready!"); }

void LoadingScreen::RaiseTo(float stage, std::string_view newStatus) {
  // A late, lower report changes the status text but can't pull the bar back.
  target = std::max(target, stage);
  status = newStatus;
  Draw();
}

bool LoadingScreen::IsComplete() const {
  // An exact comparison works, since "displayed" is copied from this very table.
  return displayed == stages[5] && GetWorld().time - shownSince >= minLoadingScreenSeconds;
}

void LoadingScreen::OnUpdate() {
  if (displayed >= target || GetWorld().time < nextStepAt) return;
  // The next stage above the current one. As displayed < target, there is one: from 0.2 to a
  // target of 0.8 it takes 0.4, 0.6 and 0.8.
  displayed = *std::upper_bound(std::begin(stages), std::end(stages), displayed);
  nextStepAt = GetWorld().time + std::max(0.05f, loadingProgressStepSeconds);
  Draw();
}

void LoadingScreen::Draw() {
  if (statusText) LocalizationManager::Show(*statusText, status);
  if (percentText) percentText->SetText(Concat(RoundHalfEven(displayed * 100), "%"));
  if (bar) bar->SetValue(displayed);
}
