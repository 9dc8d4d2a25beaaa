#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/component.h"

class Slider;
class Text;

// Covers the game between an accepted login and the open world. Its bar climbs through a few
// stages, one at a time and never back, whatever jumps the server's reports make.
class LoadingScreen : public Component {
 public:
  void Show(std::string_view status);
  void Hide();
  bool IsShown() const;

  void Advance(float progress, std::string_view status);  // up to 80 %
  void Finish();                                          // everything is there
  bool IsComplete() const;  // the bar has arrived and the player could read the screen

  void OnUpdate() override;
  void Fields(FieldVisitor& field) override;

 private:
  void RaiseTo(float stage, std::string_view status);
  void Draw();

  Ref<Text> statusText, percentText, tipText;
  Ref<Slider> bar;
  std::vector<std::string> tips;  // one is shown each time
  float loadingProgressStepSeconds = 0.35f;
  float minLoadingScreenSeconds = 3;

  double shownSince = 0, nextStepAt = 0;
  float displayed = 0, target = 0;
  std::string status;
};
