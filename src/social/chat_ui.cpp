/*
 * Collects chat lines per channel and draws those of the chosen tab as one text with tags. Three
 * kinds of server message go through Hear, which makes a Line of each, and Add, which numbers and
 * files it and marks the display as stale. While the window is open, OnUpdate redraws a stale
 * display through Show. Show also notes where each line ends in the text, and OnPointerClick needs
 * those ends to find the line under the pointer. A change of player empties all tabs and starts
 * the welcome anew.
 */
#include "social/chat_ui.h"

#include "client/hud/reward_notification_ui.h"
#include "client/kit/element.h"
#include "client/kit/tabs.h"
#include "client/kit/window.h"
#include "client/shell/localization_manager.h"
#include "client/shell/login_manager.h"
#include "engine/input.h"
#include "engine/text.h"
#include "engine/ui/canvas.h"
#include "engine/ui/input_field.h"
#include "engine/ui/layout.h"
#include "engine/ui/operation.h"
#include "engine/ui/scroll_view.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/network.h"
#include "net/record.h"
#include "world/ship_identity.h"

static const Registered<ChatUI> registered;
static const OfferedOperation toggle("ChatUI.ToggleChat", &ChatUI::ToggleChat);
static const OfferedOperation send("ChatUI.SendFromInput", &ChatUI::SendFromInput);

static constexpr size_t longestNotice = 80;  // UTF-16 units
static constexpr size_t linesPerTab = 50, linesWhileLoading = 200;
static constexpr char nameColor[] = "#66CCFF", tagColor[] = "#4DFF4D", whisperColor[] = "#FFE640";

void ChatUI::OnCreate() {
  // The window has to be found first, since the other parts are looked up inside it.
  FindPart(*this, "ChatMenu", window);
  FindPart(*window, "image", tabs);
  FindPart(*window, "ChatHistory", history);
  FindPart(*window, "Write", input);
  FindPart(*window, "ChatCopyToast", copied);
  if (Input::Get().IsMobile()) FitFingers();
  tabs->chosen.Add(*this, [this](int) {
    isStale = true;
    ScrollToEnd();
  });
  LoginManager::PlayerChanged().Add(*this, [this] {
    for (auto& said : lines) said.clear();
    isStale = true;
    // The routine of the player before may still be waiting, so it is stopped before the next one
    // starts.
    welcome.Stop();
    welcome = Start(Welcome());
  });

  NetClient& client = NetClient::Current();
  client.Handle<ChatBroadcastBatchMessage>(*this, [this](ChatBroadcastBatchMessage& batch) {
    if (!batch.lines) return;
    for (auto& line : *batch.lines)
      Hear({line.senderName, line.senderId, line.guildTag, line.message, line.channel});
  });
  client.Handle<ChatWhisperReceiveMessage>(*this, [this](ChatWhisperReceiveMessage& said) {
    Hear({said.senderName, said.senderId, said.guildTag, said.message, said.channel, true,
          said.whisperTargetName});
  });
  client.Handle<ChatReceiveMessage>(*this, [this](ChatReceiveMessage& said) { Hear(said); });
}

// Above the joystick, with higher buttons and larger letters.
void ChatUI::FitFingers() const {
  for (const char* row : {"topbar", "Entry"})
    tabs->GetObject().FindBelow(row)->Get<LayoutElement>()->preferred.y = 60;
  history->SetSize(24);
  auto& frame = *tabs->Get<RectTransform>();
  frame.SetAnchors({0, 0});
  frame.SetSizeDelta({432, 300});
  frame.SetAnchoredPosition({264, 458});
}

// Who spoke while the player was loading has been heard already.
Routine ChatUI::Welcome() {
  while (!LoginManager::IsGameplayReady()) co_await NextFrame{};
  static constexpr const char* words[] = {"Welcome to chat.", "Welcome to Global chat.",
                                          "Welcome to guild chat."};
  // A tab that already holds something gets no greeting, so none appears below older lines.
  for (int channel = 0; channel < ChatChannel::Count; ++channel)
    if (lines[size_t(channel)].empty())
      Add(channel, {.speaker = "<color=#F0D264>(System):</color> ",
                    .text = words[channel],
                    .isWritten = false});
}

static std::string Colored(const char* color, std::string_view text) {
  return Concat("<color=", color, ">", text, "</color>");
}

// The link holds the bare name, which OnPointerClick later puts behind "/w ".
static std::string LinkTo(const std::string& name, const char* color) {
  return Concat("<link=", name, ">", Colored(color, AsWritten(name)), "</link>");
}

static void Announce(std::string_view whisper) {
  auto* lines = RewardNotificationUI::Instance();
  // If the cut changes nothing, the whisper was short enough and goes out whole; otherwise "..."
  // marks the missing rest.
  const std::string_view begin = CutToUtf16Length(whisper, longestNotice);
  if (lines) lines->AddLine(AsWritten(begin == whisper ? begin : Concat(begin, "...")));
}

void ChatUI::Hear(const ChatReceiveMessage& said) {
  const std::string name = said.senderName.value_or(""), tag = said.guildTag.value_or("");
  Line line{.text = said.message.value_or("")};
  if (said.isWhisper) {
    // Sender id 0 is the server: its name becomes no link, and its text is translated in Show.
    const bool isServer = said.senderId == 0;
    line.speaker = Concat("/w ", isServer ? name : LinkTo(name, whisperColor), " -> ",
                          LinkTo(said.whisperTargetName.value_or("?"), whisperColor), ": ");
    line.color = whisperColor;
    line.isWritten = !isServer;
    const NetIdentity* player = LocalPlayer();
    const bool isOwn = player && said.senderId == ShipIdentity::PlayerIdOf(*player);
    const bool isSeen = window->IsOpen() && tabs->Current() == said.channel;
    // Only another player's whisper is announced, and only if the window is closed or shows a
    // different tab.
    if (!isServer && !isOwn && !isSeen) Announce(Concat(name, ": ", line.text));
  } else {
    line.speaker = Concat(tag.empty() ? "" : Colored(tagColor, Concat("[", tag, "]")),
                          LinkTo(name, nameColor), ": ");
  }
  Add(said.channel, std::move(line));
}

void ChatUI::ShowLocalPlayerInfoNotification(const std::string& guildTag,
                                             const std::string& playerName, int playerId) {
  // Without a chat in this world the line is dropped. The text counts as written by a player, so
  // Show does not translate it.
  auto* chat = World::Current().FindFirst<ChatUI>();
  if (!chat) return;
  const std::string tag = guildTag.empty() ? "" : Concat("[", guildTag, "]");
  chat->Add(ChatChannel::Chat, {.speaker = "<color=#FFD84D>SYSTEM:</color> ",
                                .text = Concat(tag, playerName, " ", playerId)});
}

// Numbers run on across all channels, so they tell how old a line is among everything that came. A
// channel out of range is dropped before it can index the array.
void ChatUI::Add(int channel, Line line) {
  if (channel < 0 || channel >= ChatChannel::Count) return;
  line.number = ++lineCount;
  auto& said = lines[size_t(channel)];
  said.push_back(std::move(line));
  if (said.size() > linesPerTab) said.pop_front();
  if (!LoginManager::IsGameplayReady())
    for (auto& old : lines)
      while (!old.empty() && old.front().number + linesWhileLoading <= lineCount) old.pop_front();
  isStale = true;
  if (channel == tabs->Current()) ScrollToEnd();
}

void ChatUI::ScrollToEnd() { history->GetObject().GetAbove<ScrollView>()->SetPosition(0); }

// Each opening starts on the Chat tab and decides anew whether there is a guild tab, as the ship's
// guild tag may have changed since.
void ChatUI::ToggleChat() {
  window->Toggle();
  if (!window->IsOpen()) return;
  const NetIdentity* player = LocalPlayer();
  const auto* ship = player ? player->Get<ShipIdentity>() : nullptr;
  tabs->Offer(ChatChannel::Guild, ship && !ship->guildTag.empty());
  tabs->Choose(ChatChannel::Chat);
  input->Focus();
}

void ChatUI::SendFromInput() {
  const std::string text(Trim(input->GetText()));
  // When offline, the text stays in the field, so the player can send it later.
  if (text.empty() || !IsClientConnected()) return;
  NetClient::Current().Send(ChatSendMessage{text, tabs->Current()});
  input->SetText("");
  After(0, [this] { input->Focus(); });  // Enter takes it away
}

// However many lines came since the last frame, they cost one redraw. A change of language needs
// one too, because lines that are not by players are translated while drawing.
void ChatUI::OnUpdate() {
  if (!window->IsOpen()) return;
  const std::string& spoken = LocalizationManager::EnsureExists().CurrentLanguage();
  if (!isStale && language == spoken) return;
  isStale = false;
  language = spoken;
  Show();
}

void ChatUI::Show() {
  shown.clear();
  std::string text;
  for (const Line& line : lines[size_t(tabs->Current())]) {
    const std::string words = line.isWritten ? line.text : LocalizationManager::T(line.text);
    if (!text.empty()) text += '\n';
    // The speaker already contains tags and goes in as it is, while the words pass through
    // AsWritten.
    text += Colored(line.color, line.speaker + AsWritten(words));
    // The end excludes the line break that follows. Two lines of 40 and 30 bytes, tags included,
    // end at 40 and 71.
    shown.push_back({text.size(), WithoutMarks(words)});
  }
  history->SetText(text);
}

void ChatUI::OnPointerClick(const PointerEvent& event) {
  if (event.target != &history->GetObject()) return;
  const TextLayout& layout = history->Layout();
  const Vec2 point = history->ToLayout(event.position);
  const int under = layout.GlyphAt(point);
  // No glyph under the pointer counts as no link, and the click may still copy a line.
  const int link = under < 0 ? -1 : layout.Glyphs()[size_t(under)].link;
  if (link >= 0) {
    input->SetText(Concat("/w ", layout.Links()[size_t(link)], " "));
    return input->Focus();
  }
  // Only the height matters here, so a click beside the words finds their row too. An empty row
  // has no glyph to look up.
  const auto row = std::ranges::find_if(
      layout.Lines(), [&](auto& row) { return point.y >= row.bottom && point.y <= row.top; });
  if (row == layout.Lines().end() || row->begin == row->end) return;
  const size_t place = layout.Glyphs()[row->begin].source;
  // The first end beyond the glyph's place belongs to its line: with ends 40 and 71, place 39 is
  // in the first and place 41 in the second. Every row of a wrapped line leads to that same line.
  const auto line = std::ranges::upper_bound(shown, place, {}, &ShownLine::end);
  if (line == shown.end()) return;
  Input::Get().SetClipboard(line->words);
  // An earlier notice still running would fade and hide the new one.
  copiedNotice.Stop();
  copiedNotice = Start(ShowCopied(event.position));
}

Routine ChatUI::ShowCopied(Vec2 pointer) {
  static constexpr float secondsShown = 1.2f, secondsFading = 0.25f;
  copied->GetObject().SetActive(true);
  copied->Get<RectTransform>()->SetScreenPosition(pointer);
  // A notice stopped halfway through its fading has left a lower value here.
  copied->alpha = 1;
  co_await Seconds{secondsShown};
  while (copied->alpha > 0) {
    // A frame of 0.05 s takes 0.2 away, so fading lasts about five such frames.
    copied->alpha -= float(GetWorld().deltaTime) / secondsFading;
    co_await NextFrame{};
  }
  copied->GetObject().SetActive(false);
}
