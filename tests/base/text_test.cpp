#include "base/text.h"

#include <gtest/gtest.h>

#include "base/bounded_text.h"
#include "base/code_page.h"
#include "base/plain_text.h"
#include "base/sentence.h"

namespace plotvista {
namespace {

TEST(Text, ComparesInUpperCaseWithAccentedLettersLast) {
  EXPECT_EQ(CompareIgnoringCase("Basemap", "BASEMAP"), 0);
  EXPECT_EQ(CompareIgnoringCase("a", "_"), -1);
  EXPECT_EQ(CompareIgnoringCase("ab", "A"), 1);
  EXPECT_EQ(CompareIgnoringCase("\xC9", "z"), 1);
}

TEST(Text, ParsesOnlyWholeFiniteNumbers) {
  EXPECT_EQ(ParseNumber<int>("+12"), 12);
  EXPECT_EQ(ParseNumber<double>("-1.5e2"), -150.0);
  for (const char* bad : {"", "+", "+-1", "1x", " 1", "nan", "inf", "1e999"}) {
    EXPECT_FALSE(ParseNumber<double>(bad)) << bad;
  }
  EXPECT_FALSE(ParseNumber<std::uint8_t>("256"));
}

TEST(Text, BoundedTextCutsAndStaysTerminated) {
  BoundedText<4> name = "ab";
  EXPECT_FALSE(name.Append("cdef"));
  EXPECT_STREQ(name.c_str(), "abcd");
  name = name.View().substr(3);
  EXPECT_STREQ(name.c_str(), "d");
}

TEST(CodePage, EveryCharacterSurvivesUtf8AndOthersAreReplaced) {
  std::string all;
  for (int code = 0; code < 256; ++code) all += static_cast<char>(code);
  EXPECT_EQ(Utf8ToWindows1252(Windows1252ToUtf8(all)), all);
  EXPECT_EQ(Utf8ToWindows1252("é€œ"), "\xE9\x80\x9C");
  EXPECT_EQ(Utf8ToWindows1252("łx\xC0\xAFx\xE2\x82"), "?x?x?");
}

TEST(PlainText, CostsNoCharacter) {
  using namespace std::string_literals;
  const std::pair<std::string, std::string> cases[] = {
      {"", ""},
      {"König\r\nPříbram\r\n", "K\xF6nig\r\nPříbram\r\n"},
      {"K\xF6nig\r\nPříbram\r\n", "K\xF6nig\r\nPříbram\r\n"},  // As the unit has written that one.
      {"\xEF\xBB\xBFKönig\r\nK\xF6nig\r\n", "K\xF6nig\r\nK\xF6nig\r\n"},
      {"\xFF\xFE\x3D\xD8\x00\xDE\n\0\x1A\x1A"s, "\U0001F600\n"},
      {"\0A\xD8"s, "A"},
      {"\xFF\xFE", ""},
      {"\xFF\xFEP\r\nNEW\r\n", "\xFF\xFEP\r\nNEW\r\n"},  // Eight bits each, for all its beginning.
      {"7\0\0\0"s, "7"},
      {"#\0\0\0\0\0\0\0\nKönig\n\0\0"s, "#\0\0\0\0\0\0\0\nK\xF6nig\n"s},  // After a power cut.
  };
  for (const auto& [file, text] : cases) EXPECT_EQ(PlainWindows1252(file), text);
}

TEST(Sentence, ChecksumAndFields) {
  std::string sentence = "$GPGLL,4916.45,N,12311.12,W,225444,A,";
  AppendNmeaChecksum(sentence);
  EXPECT_TRUE(sentence.ends_with(",A,*1D\r\n"));
  EXPECT_TRUE(HasValidNmeaChecksum(sentence));
  sentence[8] = '8';
  EXPECT_FALSE(HasValidNmeaChecksum(sentence));

  std::vector<std::string_view> seen;
  for (SentenceFields fields("a,,b,*1D,x"); !fields.AtEnd();) seen.push_back(fields.NextNmeaField());
  EXPECT_EQ(seen, (std::vector<std::string_view>{"a", "", "b", ""}));
}

}  // namespace
}  // namespace plotvista
