#pragma once
#include "client/kit/element.h"
#include "client/kit/window.h"

// A question in front of everything else. It goes unanswered when the component that asks ends or
// is hidden, and a new question replaces it.
//   Dialog::Shared().Ask(*this, "Leave the guild?", [this] { Leave(); });
// A scene may hold dialogs of its own, made from the template "dialog". Parts that one may have are
// "Question", "Count", "Slider", "Input", "Confirm" and "Cancel".
class Dialog : public Window {
 public:
  static Dialog& Shared();  // for whoever has none of his own

  void Tell(Component& by, std::string_view english);
  void Ask(Component& by, std::string_view question, std::function<void()> yes);
  // From 0 to `most`, where it begins.
  void AskAmount(Component& by, std::string_view question, int most,
                 std::function<void(int)> answer);
  void AskText(Component& by, std::string_view question, int characterLimit,
               std::function<void(const std::string&)> answer);
  // An answer that could not be taken yet may call Open(): all is as the player left it.

  void OnCreate() override;
  void OnUpdate() override;

 private:
  enum class Kind { Notice, Decision, Amount, Text };
  void Put(Component& by, std::string_view question, Kind kind, std::function<void()> answer);
  void Confirm();
  void ShowCount();
  Element Part(const char* name) const { return GetObject().FindBelow(name); }  // or none

  Ref<Component> asker;
  std::function<void()> confirmed;
};
