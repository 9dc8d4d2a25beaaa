/*
 * Feeds presses, clicks and touches into the input and checks what each following frame reports.
 * Events given between two steps appear together in the next frame, and going down or up is seen
 * in that frame alone.
 */
#include "engine/input.h"

#include <gtest/gtest.h>

#include "engine/world.h"

TEST(InputTest, EachChangeShowsForOneFrame) {
  World world;
  WorldScope scope(world);
  Input& input = Input::Get();
  // Steps first and reads then, so each call tells of the events since the call before: d for went
  // down, h for held, u for went up.
  auto state = [&](int key) {
    world.Step(0.02);
    return std::string(input.WentDown(key) ? "d" : "") + (input.IsHeld(key) ? "h" : "") +
           (input.WentUp(key) ? "u" : "");
  };
  input.Press(Key::A);
  input.Press(Key::Space);
  EXPECT_EQ(state(Key::A), "dh");
  // Both keys went down in this frame, and Space is the answer although A was pressed before it.
  EXPECT_EQ(input.FirstWentDown(), Key::Space);
  // The true marks a repeat of the held key, which must not count as a new press.
  input.Press(Key::A, true);
  EXPECT_EQ(state(Key::A), "h");
  input.Release(Key::A);
  EXPECT_EQ(state(Key::A), "u");
  input.Click({5, 6}, Key::Mouse1);
  // The click is over before the frame begins, so the button went down and up without being held.
  EXPECT_EQ(state(Key::Mouse1), "du");
  EXPECT_EQ(input.MousePosition(), (Vec2{5, 6}));
  EXPECT_EQ(state(Key::Mouse1), "");

  // A tap or swipe that lasted less than a frame is still seen to begin, where it did.
  input.TouchDown(3, {1, 1});
  input.TouchMove(3, {2, 2});
  input.TouchUp(3, {3, 3});
  std::vector<std::pair<Touch::Phase, Vec2>> seen;
  for (int i = 0; i < 3; ++i) {
    world.Step(0.02);
    for (const Touch& touch : input.Touches()) seen.push_back({touch.phase, touch.position});
  }
  // Three frames bring just two entries: the move in between is swallowed, and the end comes at
  // the last position.
  EXPECT_EQ(seen, (decltype(seen){{Touch::Phase::Began, {1, 1}}, {Touch::Phase::Ended, {3, 3}}}));
}

TEST(InputTest, KeysKeepTheirNumbersAndNames) {
  const std::pair<int, const char*> names[] = {
      {8, "Backspace"},  {27, "Escape"},      {32, "Space"},
      {49, "1"},         {'w', "W"},          {127, "Delete"},
      {273, "Up arrow"}, {304, "Left Shift"}, {323, "Left mouse button"},
      {47, "/"},         {0, "None"},         {255, "None"},
      {5000, "None"}};
  // A letter has the code of its small form but the name of its capital. Codes without a key are
  // called "None".
  for (auto& [code, name] : names) EXPECT_EQ(Key::NameOf(code), name);
  EXPECT_EQ(Key::FromDevice(0x40000052), Key::Up);
}
