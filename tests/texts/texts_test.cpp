#include "texts/texts.h"

#include <gmock/gmock.h>

#include "tests/support/device/test_device.h"

namespace plotvista {
namespace {

using namespace std::string_view_literals;

TEST(Texts, KeepBlanksQuotesAndLineFeeds) {
  EXPECT_EQ(Text(TextId::EscKey), "     \"Esc\"");
  EXPECT_EQ(Text(TextId::PowerDownIn), "POWER DOWN\nIN\n0");
  EXPECT_EQ(Text(TextId::MonthJan + 11), "DEC");
  EXPECT_EQ(Text(TextId::RasterMapOff + 1000), "");
}

TEST(FormatText, FillsConversions) {
  EXPECT_EQ(FormatText(TextId::CannotOpenFile, std::string("100%s")), "Cannot$open file$100%s");
  EXPECT_EQ(FormatText(TextId::LengthValue, 1.5F, 'm'), "Length: 1.500 m");
  EXPECT_EQ(FormatText(TextId::EnterNumberBetween, 0, 1, 2, 9.999), "Please enter$a number$in a range$1$10.00");
  EXPECT_EQ(FormatText(TextId::FileDetails, 5000000000U, 7, 3, 6, "Free:", -1),
            "Size: 5000000000 Bytes\nCreated: 7.3.06\nFree: -1 KB");
  EXPECT_EQ(FormatPattern("%04s|%04.4s|%-3s|%+d|%06lX", {"7", "ABCDE", "a", 1, 255}), "0007|ABCD|a  |+1|0000FF");
}

TEST(FormatText, SurvivesAnyPattern) {
  EXPECT_EQ(FormatPattern("%s %d %s", {1, "two"}), "? ? ?");
  EXPECT_EQ(FormatPattern("%n 5%% 100% %.", {1}), "%n 5% 100% %.");
  EXPECT_EQ(FormatPattern("%999999999d", {1}).size(), 255U);
}

/// The file as far as message 945, which has a conversion.
std::string CustomFile(std::string_view version, std::string_view lineEnd, std::string_view lastText) {
  std::vector<std::string_view> texts(static_cast<std::size_t>(TextId::CannotOpenFile) + 1, "x");
  texts[0] = R"(two\nlines \\ \q\)";
  texts[1] = "";
  texts.back() = lastText;
  std::string file = std::string(version).append(lineEnd).append("Dansk");
  for (const std::string_view text : texts) {
    for (const std::string_view line : {"id"sv, "reference"sv, text}) file.append(lineEnd).append(line);
  }
  return file;
}

TEST(CustomStrings, BecomeTheTenthLanguage) {
  const test::TestDevice device;
  for (const char* lineEnd : {"\r\n", "\n"}) {
    test::WriteText(device.PathOf("customstrings"), CustomFile("2.14", lineEnd,
                                                               "%s kan ikke \xE5"
                                                               "bnes"));
    Texts texts;
    texts.LoadCustomStrings();
    EXPECT_EQ(texts.GetCustomLanguageName(), "Dansk");
    ASSERT_EQ(texts.LoadLanguageTexts(Language::Custom), Language::Custom);
    EXPECT_EQ(Text(TextId::Activated), "two\nlines \\ q");
    EXPECT_EQ(Text(TextId::Deactivated), "");
    EXPECT_EQ(FormatText(TextId::CannotOpenFile, "A"),
              "A kan ikke \xE5"
              "bnes");
    EXPECT_EQ(Text(TextId::XteExceeds), "XTE EXCEEDS %s") << "its conversion is missing";
    EXPECT_EQ(Text(TextId::RasterMap), "Raster Map") << "the file ends before it";
  }
}

TEST(CustomStrings, OfAnotherVersionAreIgnored) {
  const test::TestDevice device;
  for (const std::string& file : {CustomFile("2.13", "\r\n", ""), CustomFile("3.14", "\r\n", ""),
                                  CustomFile("214", "\r\n", ""), std::string("2.14\r\n"), std::string()}) {
    test::WriteText(device.PathOf("CustomStrings"), file);
    Texts texts;
    texts.LoadCustomStrings();
    EXPECT_FALSE(texts.HasCustomStrings());
    EXPECT_EQ(texts.LoadLanguageTexts(Language::Custom), Language::English);
    EXPECT_EQ(texts.LoadLanguageTexts(static_cast<Language>(-1)), Language::English);
  }
}

}  // namespace
}  // namespace plotvista
