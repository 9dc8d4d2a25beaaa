#include "engine/text.h"

#include <gtest/gtest.h>

#include <cstring>

#include <map>

TEST(Text, LengthsAndCutsCountUtf16UnitsAndSplitNothing) {
  std::string text = "aë€😀z";  // 1, 1, 1, 2 and 1 units
  EXPECT_EQ(Utf16Length(text), 6u);
  std::string cuts[] = {"", "a", "aë", "aë€", "aë€", "aë€😀", text, text};
  for (size_t units = 0; units < std::size(cuts); ++units)
    EXPECT_EQ(CutToUtf16Length(text, units), cuts[units]) << units;
  // Lone continuation, overlong form, half a surrogate pair, an end too early: one unit a byte.
  for (auto* broken : {"\x80", "\xC0\xAF", "\xED\xA0\x80", "\xF0\x9F\x98"})
    EXPECT_EQ(Utf16Length(broken), strlen(broken));
}

TEST(Text, IgnoringCaseFoldsAsciiOnly) {
  EXPECT_TRUE(EqualsIgnoreCase("Map-1[", "mAP-1["));
  EXPECT_FALSE(EqualsIgnoreCase("[", "{"));  // 32 apart like a letter's two cases
  EXPECT_FALSE(EqualsIgnoreCase("Ë", "ë"));
  EXPECT_TRUE(StartsWithIgnoreCase("Revor", "REV"));
  EXPECT_FALSE(StartsWithIgnoreCase("Re", "REV"));
  EXPECT_TRUE(ContainsIgnoreCase("the Black Pearl", "black p"));
  EXPECT_FALSE(ContainsIgnoreCase("Pear", "pearl"));
  EXPECT_LT(CompareIgnoreCase("alpha", "BETA"), 0);
  EXPECT_LT(CompareIgnoreCase("Al", "alpha"), 0);
  std::map<std::string, int, IgnoreCaseLess> byName{{"Gold", 1}};
  EXPECT_TRUE(byName.contains(std::string_view("gOLD")));
}

TEST(Text, TrimTakesUnicodeWhiteSpace) {
  EXPECT_EQ(Trim("\u3000\t a b \u00A0\u2028\n"), "a b");
  EXPECT_EQ(Trim("\u00A0 "), "");
  EXPECT_EQ(Trim("\u0120"), "\u0120");        // ends in the byte A0, which is no blank here
  EXPECT_EQ(Trim("x\xA0\x85"), "x\xA0\x85");  // broken UTF-8 stays
  EXPECT_EQ(Trim("\u200Bx"), "\u200Bx");      // a joiner is no white space
}

TEST(Text, LettersChangeWithoutLanguage) {
  EXPECT_EQ(ToLower("ÇËŞ I"), "çëş i");
  EXPECT_EQ(ToUpper("çëş i\xFF"), "ÇËŞ I\xFF");
  EXPECT_EQ(Nfkc("Ｋｉｎｇ ﬁ e\u0301"), "King fi \u00E9");
  EXPECT_EQ(Nfkc("plain"), "plain");
  EXPECT_EQ(Nfkc("\xFF!"), "\xFF!");
}

TEST(Text, PuttingTogether) {
  EXPECT_EQ(
      Concat("a", std::string("b"), 'c', -5, ' ', uint64_t(-1), true, 7.1f, ' ', 1e6, ' ', 0.0),
      "abc-5 18446744073709551615True7.1 1000000 0");
  struct Field {  // reads like its value
    operator const int&() const { return value; }
    int value = 12;
  };
  EXPECT_EQ(Concat("hp ", Field(), '/', uint8_t(65)), "hp 12/65");
  EXPECT_EQ(Format("{1}/{0} {2} {} {x} {", 1, "{0}"), "{0}/1 {2} {} {x} {");
}
