#pragma once
#include <array>
#include <deque>
#include <string>
#include <vector>

#include "engine/component.h"
#include "engine/ui/pointer.h"
#include "protocol/chat_messages.h"

class CanvasGroup;
class InputField;
class Tabs;
class Text;
class Window;

// The chat window, with a tab for each channel. It hears what is said from the login on, open or
// not. A click on a name begins a whisper, one on what somebody said copies that.
class ChatUI : public Component, public ClickReceiver {
 public:
  // A line that only this player sees: who sails that ship.
  static void ShowLocalPlayerInfoNotification(const std::string& guildTag,
                                              const std::string& playerName, int playerId);
  void ToggleChat();
  void SendFromInput();

  void OnCreate() override;
  void OnUpdate() override;
  void OnPointerClick(const PointerEvent& event) override;

 private:
  struct Line {
    std::string speaker, text;    // the speaker with tags
    const char* color = "white";  // of the text
    bool isWritten = true;        // by a player; else it is English
    size_t number = 0;            // of all that came
  };
  void FitFingers() const;
  void Add(int channel, Line line);
  void Hear(const ChatReceiveMessage& said);
  Routine Welcome();
  void ScrollToEnd();
  void Show();
  Routine ShowCopied(Vec2 pointer);

  Ref<Window> window;
  Ref<Tabs> tabs;
  Ref<Text> history;
  Ref<InputField> input;
  Ref<CanvasGroup> copied;

  std::array<std::deque<Line>, ChatChannel::Count> lines;  // the oldest first
  size_t lineCount = 0;
  struct ShownLine {
    size_t end;  // in the text of the history
    std::string words;
  };
  std::vector<ShownLine> shown;
  bool isStale = true;
  std::string language;  // of what is shown
  RoutineHandle welcome, copiedNotice;
};
