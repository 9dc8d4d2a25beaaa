/*
 * Asks one question at a time in a window. The public functions set up the control that they need
 * and call Put, which stores the asker and the answer, shows the parts for that kind of question
 * and opens the window. Confirm calls the stored answer; any other way of closing leaves it
 * uncalled. The answers to AskAmount and AskText read their control only when the player confirms.
 */
#include "client/kit/dialog.h"

#include "engine/input.h"
#include "engine/text.h"
#include "engine/ui/canvas.h"
#include "engine/ui/input_field.h"
#include "engine/ui/text.h"
#include "engine/ui/value_controls.h"
#include "engine/world.h"

static const Registered<Dialog> registered;

Dialog& Dialog::Shared() {
  static const PerWorld<Ref<Dialog>> shared;
  // Made on first use, on a canvas of its own, one for each world.
  if (!*shared) {
    World& world = World::Current();
    Object& canvas = world.Create("DialogCanvas");
    canvas.Add<Canvas>();
    *shared = world.Instantiate(*world.Template("dialog"), &canvas).Get<Dialog>();
  }
  return **shared;
}

void Dialog::OnCreate() {
  Window::OnCreate();
  Part("Confirm").Click(*this, [this] { Confirm(); });
  Part("Cancel").Click(*this, [this] { Close(); });
  if (auto* slider = Part("Slider").Get<Slider>())
    slider->changed.Add(*this, [this](float) { ShowCount(); });
  if (auto* input = Part("Input").Get<InputField>()) {
    input->submitted.Add(*this, [this](auto&) { Confirm(); });
    // Typing that ends closes the dialog only if Escape was pressed.
    input->ended.Add(*this, [this](auto&) {
      if (Input::Get().WentDown(Key::Escape)) Close();
    });
  }
}

void Dialog::OnUpdate() {
  Window::OnUpdate();
  // Covers an asker that is gone as well as one that no longer runs.
  if (!asker || !asker->IsRunning()) Close();
}

void Dialog::Put(Component& by, std::string_view question, Kind kind,
                 std::function<void()> answer) {
  // This replaces the asker and the answer of a question still open, whose answer is then not
  // called.
  asker = by;
  confirmed = std::move(answer);
  Part("Question").Say(question);
  Part("Count").Show(kind == Kind::Amount);
  Part("Slider").Show(kind == Kind::Amount);
  Part("Input").Show(kind == Kind::Text);
  Part("Confirm").Say(kind == Kind::Decision ? "Yes" : "OK");
  Part("Cancel").Show(kind != Kind::Notice).Say(kind == Kind::Decision ? "No" : "Cancel");
  Open();
}

void Dialog::Confirm() {
  // A copy, because the answer may call Put, which overwrites `confirmed` while it runs. The
  // member keeps its value, so a dialog opened again by Open() can be confirmed again.
  const auto answer = confirmed;  // which may ask the next question
  // Closed before the answer runs; the other way round, a question that the answer asks would be
  // closed at once.
  Close();
  if (asker && answer) answer();
}

void Dialog::ShowCount() {
  const auto& slider = *Part("Slider").Get<Slider>();
  if (Text* count = Part("Count").Get<Text>())
    count->SetText(Concat(int(slider.Value()), "/", int(slider.Max())));
}

void Dialog::Tell(Component& by, std::string_view english) { Put(by, english, Kind::Notice, {}); }

void Dialog::Ask(Component& by, std::string_view question, std::function<void()> yes) {
  Put(by, question, Kind::Decision, std::move(yes));
}

void Dialog::AskAmount(Component& by, std::string_view question, int most,
                       std::function<void(int)> answer) {
  auto& slider = *Part("Slider").Get<Slider>();
  slider.SetWhole(true);
  slider.SetRange(0, float(most));
  slider.SetValue(float(most));
  // Written here too, so that the count does not depend on the slider reporting a change.
  ShowCount();
  // The slider is held by reference and belongs to this dialog, as does the stored answer.
  Put(by, question, Kind::Amount,
      [&slider, answer = std::move(answer)] { answer(int(slider.Value())); });
}

void Dialog::AskText(Component& by, std::string_view question, int characterLimit,
                     std::function<void(const std::string&)> answer) {
  auto& input = *Part("Input").Get<InputField>();
  input.characterLimit = characterLimit;
  input.SetText("");
  Put(by, question, Kind::Text, [&input, answer = std::move(answer)] { answer(input.GetText()); });
  // Focus comes last, since Put is what shows the field and opens the window.
  input.Focus();
}
