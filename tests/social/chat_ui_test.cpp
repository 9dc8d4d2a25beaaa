/*
 * Drives the chat window of a real client through Harbour, which plays the server: Say delivers a
 * message, Click and ClickHistory press what is on the screen, and History reads the text with its
 * markup. Steps between these give the client frames in which to take the message in and lay the
 * text out. The tests cover what clicks do, where the list stands, what is kept while loading or
 * after a new login, and when a whisper becomes a notice.
 */
#include "social/chat_ui.h"

#include "../client/harbour.h"
#include "client/hud/notices.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/ui/scroll_view.h"
#include "protocol/chat_messages.h"

namespace {

class ChatWindowTest : public testing::Test, protected Harbour {
 protected:
  static ChatBroadcastLine Line(const std::string& text, int channel = ChatChannel::Chat) {
    return {"Hollow", 17, "SEA", text, channel};
  }
  void Open() {
    Click("chat");
    StepFor(0.1);
  }
  std::string History() {
    StepFor(0.1);
    return TextOf("ChatHistory");
  }
  // Clicks the first place where the history shows this.
  void ClickHistory(const std::string& shown) {
    auto& text = *Element("ChatHistory").Get<Text>();
    const auto glyphs = text.Layout().Glyphs();
    std::string all;
    // One char for each glyph keeps positions in the string equal to glyph indices, which the
    // search below relies on. It suits plain ASCII text only.
    for (auto& glyph : glyphs) all += char(glyph.character);
    const size_t at = all.find(shown);
    ASSERT_NE(at, all.npos) << all;
    const auto& row =
        *std::ranges::find_if(text.Layout().Lines(), [&](auto& row) { return at < row.end; });
    // Aims at the middle of the first glyph found, in the first row that ends after it. The layout
    // counts from the corner of the text box, so that corner is added before the place is turned
    // into screen coordinates.
    const Vec2 place{glyphs[at].x + glyphs[at].width / 2, (row.top + row.bottom) / 2};
    const RectFrame frame = RectFrame::Of(text.GetObject());
    Input::Get().Click(frame.toScreen(place + frame.box.Min()));
    StepFor(0.05);
  }
  InputField& Field() { return *Element("Write").Get<InputField>(); }
};

TEST_F(ChatWindowTest, AnswersClicks) {
  EnterWorld();
  Open();
  EXPECT_TRUE(Field().IsFocused());
  EXPECT_FALSE(IsShown("TabGuild"));
  EXPECT_EQ(History(), "<color=white><color=#F0D264>(System):</color> Welcome to chat.</color>");

  ChatUI::ShowLocalPlayerInfoNotification("SEA", "Gold", 12);
  EXPECT_NE(History().find("SYSTEM:</color> [SEA]Gold 12"), std::string::npos);

  // What a player typed must appear letter by letter, tags and entities included, and a click must
  // copy exactly that. The other line before it shows that the click picks the right row.
  const std::string typed = "<color=red>x</color> a<b &lt;";
  Say(ChatBroadcastBatchMessage{{{Line("Damage"), Line(typed)}}});
  StepFor(0.1);
  ClickHistory(typed);
  EXPECT_EQ(Input::Get().Clipboard(), typed);
  EXPECT_TRUE(IsShown("ChatCopyToast"));
  StepFor(1.6);
  EXPECT_FALSE(IsShown("ChatCopyToast"));
  // The name is wrapped for display by AsWritten, and the copy must hold the bare name.
  Say(ChatWhisperReceiveMessage{"Server", 0, "", "Not here: " + AsWritten("Bob"), ChatChannel::Chat,
                                "Anne"});
  StepFor(0.1);
  ClickHistory("Not here");
  EXPECT_EQ(Input::Get().Clipboard(), "Not here: Bob");

  // Clicking a sender's name starts a whisper to him. The letters typed next must land behind it,
  // so the field also has to take the focus with its caret at the end.
  ClickHistory("Hollow");
  EXPECT_EQ(Field().GetText(), "/w Hollow ");
  Input::Get().Type("hi");
  StepFor(0.05);
  EXPECT_EQ(Field().GetText(), "/w Hollow hi");
}

TEST_F(ChatWindowTest, ShowsWhatIsNewInItsTab) {
  EnterWorld();
  Open();
  ChatBroadcastBatchMessage much;
  // lines is empty until emplace fills it, here with 40 copies, enough to make the list scroll.
  much.lines.emplace(40, Line("much"));
  Say(much);
  auto& list = *Element("ChatMenu").GetBelow<ScrollView>();
  // Position 0 shows the newest line. A line for another tab must leave the reader where he is,
  // while one for the open tab brings him back to 0.
  for (const int channel : {ChatChannel::Global, ChatChannel::Chat}) {
    list.OnScroll({.scroll = 1});
    StepFor(0.1);
    const float before = list.Position();
    EXPECT_GT(before, 0);
    Say(ChatBroadcastBatchMessage{{{Line("a new line", channel)}}});
    StepFor(0.1);
    EXPECT_EQ(list.Position(), channel == ChatChannel::Chat ? 0 : before);
  }
  // A list that was dragged and let go keeps moving for a while, and that movement must not carry
  // it away from the new line.
  list.OnBeginDrag({});
  list.OnDrag({.movement = {0, -40}});
  list.OnEndDrag({});
  Say(ChatBroadcastBatchMessage{{{Line("a new line")}}});
  StepFor(0.1);
  EXPECT_EQ(list.Position(), 0) << "while the list still rolls";
}

TEST_F(ChatWindowTest, KeepsItsCrossAsTheViewChanges) {
  EnterWorld();
  Open();
  for (int width : {2400, 1280}) {
    Stage::Get().Open(Screen::InMemory(width, 720));
    StepFor(0.1);
    // Gives the right edge of a part on the screen. The cross has to stay within 5 pixels of the
    // edge of the window's picture, on a very wide view as well as a usual one.
    const auto edge = [&](const char* part) {
      return Element("ChatMenu").FindBelow(part)->Get<RectTransform>()->ScreenBounds().Max().x;
    };
    EXPECT_NEAR(edge("CloseButton"), edge("image"), 5) << width;
  }
}

TEST_F(ChatWindowTest, RemembersWhatWasSaidWhileLoading) {
  PressLogin();
  AcceptLogin();
  ChatBroadcastBatchMessage early{{{Line("too early", ChatChannel::Global)}}}, late;
  late.lines.emplace();
  for (int i = 0; i < 200; ++i) late.lines->push_back(Line(Concat("line ", i, ".")));
  Say(early);
  Say(late);
  Say(PlayerDataReadyMessage{});
  StepFor(3.5);
  Open();
  const std::string chat = History();
  // Of 200 lines the last 50 are kept, 150 to 199, with 49 line breaks between them.
  EXPECT_EQ(chat.find("line 149."), chat.npos);
  EXPECT_LT(chat.find("line 150."), chat.find("line 199."));
  EXPECT_EQ(std::ranges::count(chat, '\n'), 49);
  // The Global tab still has its welcome, so the flood of lines in Chat did not push it out.
  Click("TabGlobal");
  EXPECT_NE(History().find("Welcome to Global chat."), std::string::npos);
}

TEST_F(ChatWindowTest, AWhisperThatNobodySeesIsANotice) {
  EnterWorld();
  // Takes away the notices of entering the world, so that hear returns only what its own whisper
  // caused.
  TakeNotices(player);
  const auto hear = [&](const std::string& text, int senderId = 17) {
    Say(ChatWhisperReceiveMessage{"Hollow", senderId, "SEA", text, ChatChannel::Chat, "Anne"});
    return TakeNotices(player);
  };
  EXPECT_EQ(hear("Gold <b>"), "Hollow: Gold <b>");
  // Of a long whisper 72 letters are shown, followed by dots.
  EXPECT_EQ(hear(std::string(200, 'x')), "Hollow: " + std::string(72, 'x') + "...");
  EXPECT_EQ(hear("an answer of the server", 0), "");
  Open();
  EXPECT_EQ(hear("hi"), "");
  Click("TabGlobal");
  // With the Global tab open the whisper is out of sight again, so the notice comes back.
  EXPECT_EQ(hear("hi"), "Hollow: hi");
}

TEST_F(ChatWindowTest, ForgetsWithThePlayer) {
  EnterWorld();
  Say(ChatBroadcastBatchMessage{{{Line("secret")}}});
  // "anne" in small letters is still the same player and finds her lines again. She has to come
  // first, because Bob's login is what empties the history.
  for (auto [name, isRemembered] : {std::pair{"anne", true}, {"Bob", false}}) {
    StopServer();
    StepFor(5);
    StartServer();
    PressLogin(name);
    AcceptLogin();
    Say(PlayerDataReadyMessage{});
    StepFor(3.5);
    Open();
    EXPECT_EQ(History().find("secret") != std::string::npos, isRemembered) << name;
  }
}

}  // namespace
