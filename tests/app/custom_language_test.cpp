#include <gmock/gmock.h>

#include "base/text.h"
#include "kit/fonts/font_table.h"
#include "tests/support/app/test_app.h"

namespace plotvista::test {
namespace {

/// English in capitals, and one word of Danish.
std::string CustomStringsFile() {
  std::string file = "2.14\r\nDansk\r\n";
  for (std::size_t number = 0; number < kTextCount; ++number) {
    const auto id = static_cast<TextId>(number);
    std::string text = id == TextId::Exit ? "Afslut" : ToUpper(BuiltInText(id, Language::English));
    std::ranges::replace(text, '\n', ' ');
    file += Format("%zu\r\nreference\r\n%s\r\n", number, text.c_str());
  }
  return file;
}

constexpr int kBlockWidth = 7;
constexpr int kBlockHeight = 12;

/// Replaces the menu's font by one whose every character is a solid block.
std::string CustomFontsFile() {
  std::string file = Format("0 1\r\nblocks\r\nBArial_13\r\n1 0\r\n%d 32 126 100\r\n", kBlockHeight);
  for (int code = 32; code <= 126; ++code) {
    file += Format("%d %d\r\n", code, kBlockWidth);
    for (int row = 0; row < kBlockHeight; ++row) file += std::string(kBlockWidth, '*') + "\r\n";
  }
  return file;
}

class CustomLanguageThreads : public testing::Test, public TestApp {
 protected:
  CustomLanguageThreads() {
    WriteText(PathOf(kCustomStringsFileName), CustomStringsFile());
    WriteText(PathOf(kCustomFontsFileName), CustomFontsFile());
  }

  /// Opens the menu and expects its last line, drawn in blocks or not.
  void ExpectMenuToEndWith(std::string_view text, bool inBlocks) {
    Screen().Press({Key::Menu, Key::End});
    EXPECT_EQ(Screen().FocusedText(), text);
    const Surface& picture = Screen().Picture();
    const std::vector<DrawnText>& drawn = TheDesktop().TheScreenDriver().Texts();
    const auto line = std::ranges::find(drawn, text, &DrawnText::text);
    ASSERT_NE(line, drawn.end());
    const auto top = picture.Row(line->ink.top).subspan(line->ink.left, line->ink.Width());
    EXPECT_EQ(std::ranges::count(top, theme::kFocusText) == std::ssize(text) * kBlockWidth, inBlocks);
    Screen().Press(Key::Escape);
  }
};

TEST_F(CustomLanguageThreads, IsTheTenthAndBringsItsFontsForAsLongAsItsFileIsThere) {
  TestScreen& screen = StartAtPage();
  ExpectMenuToEndWith("Exit", false);
  screen.Press(Key::Menu);
  screen.Choose("Setup");
  screen.Choose("Language");
  EXPECT_THAT(screen.ListRows(), testing::SizeIs(10));
  screen.Choose("Dansk");
  screen.ExpectTexts({"SETUP MENU"});
  screen.Press(Key::Escape);
  ExpectMenuToEndWith("Afslut", true);

  StartAtPage();
  ExpectMenuToEndWith("Afslut", true);

  WriteText(PathOf(kCustomFontsFileName), "0 1\r\ncut short");
  StartAtPage();
  ExpectMenuToEndWith("Afslut", false);

  std::filesystem::remove(PathOf(kCustomStringsFileName));
  StartAtPage();
  ExpectMenuToEndWith("Exit", false);
  EXPECT_EQ(ReadSettings(setting::Language), static_cast<int>(Language::English));
}

}  // namespace
}  // namespace plotvista::test
