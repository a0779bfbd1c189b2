#include <gmock/gmock.h>

#include "base/code_page.h"
#include "kit/controls/edit_string.h"
#include "kit/fonts/font_table.h"
#include "tests/support/device/test_device.h"
#include "tests/support/screen/test_screen.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;

int Ink(const Font& font, char character) {
  std::string_view text(&character, 1);
  const Glyph glyph = font.TakeGlyph(text);
  int ink = 0;
  for (int i = 0; i < glyph.width * glyph.height; ++i) ink += glyph.Opacity(i % glyph.width, i / glyph.width);
  return ink;
}

TEST(Fonts, EveryTextFontHasTheWholeCodePageAndTheUnits) {
  constexpr std::string_view kWithoutInk = "\x09\x20\x7F\x81\x8D\x8F\x90\x9D\xA0\xAD";
  for (int id = 0; id < static_cast<int>(FontId::Symbols); ++id) {
    const Font& font = BuiltInFont(static_cast<FontId>(id));
    for (int code = 1; code < 256; ++code) {
      const char character = static_cast<char>(code);
      if ((code > 18 && code < ' ') || kWithoutInk.find(character) != std::string_view::npos) continue;
      EXPECT_GT(Ink(font, character), 0) << kFontCatalog[id].name << " lacks " << code;
    }
    EXPECT_GT(font.Width(" "), 0);
  }
  for (int number = 0; number < symbol::kWaypointCount; ++number) {
    EXPECT_GT(Ink(BuiltInFont(FontId::Symbols), symbol::Waypoint(number)), 0) << number;
  }
}

class Specimen : public KitWindow {
 public:
  explicit Specimen(std::string sample) : sample_(std::move(sample)) {}

  void Draw(Painter& painter) override {
    KitWindow::Draw(painter);
    int y = 0;
    for (int id = 0; id < static_cast<int>(FontId::Symbols); ++id) {
      const auto font = static_cast<FontId>(id);
      painter.DrawText({0, y}, GetFont(font).Prefix(sample_, kScreenWidth), font, colour::Black);
      y += TextHeight(font);
    }
  }

 private:
  std::string sample_;
};

TEST(FontsThreads, LinesOfEveryFontStayApart) {
  TestScreen screen;
  screen.Open<Specimen>(Utf8ToWindows1252("Ågy É 48°51.2'N Waypoint jüß Quick fix 0123456789"));
  screen.ExpectTidy("kit-fonts");
  std::string units;
  for (char code = 1; code <= 18; ++code) units += std::string{'8', code};
  screen.Open<Specimen>(units.substr(16) + units);
  screen.ExpectTidy("kit-units");
}

TEST(TextLayout, ATextShrinksBeforeItIsShortened) {
  const std::string_view text = "Receiver Mode";
  const int width = TextWidth(text, FontId::BArial16);
  const TextStyle style{FontId::BArial16};
  EXPECT_EQ(FitText(text, style, width, 20).font, FontId::BArial16);
  EXPECT_EQ(FitText("  Receiver Mode ", style, width, 20).font, FontId::BArial16);
  EXPECT_EQ(FitText(text, style, width - 1, 20).font, FontId::BArial15);
  EXPECT_EQ(FitText(text, style, width, 10).font, FontId::B11Arial);

  const FittedText squeezed = FitText(text, style, 40, 20);
  EXPECT_TRUE(squeezed.shortened);
  EXPECT_THAT(squeezed.lines, ElementsAre(testing::EndsWith("...")));
  EXPECT_LE(TextWidth(squeezed.lines[0], squeezed.font), 40);
}

TEST(TextLayout, WrapsBetweenWordsAndBreaksOnlyWordsThatAreTooWide) {
  const int fourDigits = TextWidth("0000", FontId::Arial15);
  EXPECT_THAT(WrapText("1 2 3333 444444\n\n5", FontId::Arial15, fourDigits, '\n'),
              ElementsAre("1 2", "3333", "4444", "44", "", "5"));
  EXPECT_THAT(WrapText("12", FontId::Arial15, 0, '\n'), ElementsAre("1", "2"));
  EXPECT_THAT(FitText("a$$b\n", {.multiline = true}, 100, 100).lines, ElementsAre("a", "", "b\n"));

  const std::string path = "/dev/serial/by-id/usb-FTDI_FT232R_USB_UART_A50285BI-if00-port0";
  const TextStyle large{.font = FontId::BArial16, .multiline = true};
  EXPECT_EQ(FitText("COM1: (" + path + "): Permission denied", large, 180, 180).font, FontId::BArial16);
}

constexpr std::string_view kCustomFile =
    "1 1\r\n; two glyphs\r\nArial_11 NoSuchFont Small8\r\n2 161\r\n"
    "2 65 66 1\r\n65 3\r\n*.*\r\n.*.\r\n66 0\r\n"
    "2 45217 45217 1\r\n45217 5\r\n*****\r\n*...*\r\n";

TEST(CustomFonts, ReplaceTheNamedFontsWhileTheCustomLanguageIsOn) {
  const TestDevice device;
  Texts texts;
  FontTable table;
  WriteText(device.PathOf(kCustomFontsFileName), kCustomFile);
  EXPECT_TRUE(LoadCustomFonts());
  EXPECT_FALSE(table.IsDoubleByteFonts()) << "read without custom strings";

  WriteText(device.PathOf(kCustomStringsFileName), "2.14\r\nOwn\r\n");
  texts.LoadCustomStrings();
  EXPECT_TRUE(LoadCustomFonts());
  EXPECT_TRUE(table.IsDoubleByteFonts());
  ApplyFontSettings();
  EXPECT_EQ(TextHeight(FontId::Arial11), 14);

  texts.LoadLanguageTexts(Language::Custom);
  ApplyFontSettings();
  EXPECT_EQ(TextHeight(FontId::Small8), 2);
  EXPECT_EQ(TextHeight(FontId::Arial15), 16);
  EXPECT_EQ(TextWidth("\xB0\xA1", FontId::Arial11), 5);
  EXPECT_EQ(TextWidth("\xB0"
                      "A",
                      FontId::Arial11),
            3);
  EXPECT_EQ(TextWidth("A\xA1", FontId::Arial11), 3);

  Surface surface(4, 3);
  Painter(surface).DrawText({1, 1}, "A", FontId::Arial11, colour::Red);
  EXPECT_EQ(std::ranges::count(surface.Pixels(), colour::Red), 3);
  EXPECT_EQ(surface.At({2, 2}), colour::Red);
}

TEST(CustomFontsThreads, AnEntryNeverSplitsADoubleByteCharacter) {
  FontTable table;
  table.SetCustomFonts(std::move(*ParseCustomFonts(kCustomFile)));
  table.SelectFontTable(true);
  const std::string wide = "\xB0\xA1";
  TestScreen screen;
  auto& entry = screen.Open<KitWindow>().Add<KitEditString>(Rect{9, 57, 230, 81}, wide + "A" + wide + wide, 20,
                                                            TextStyle{FontId::Arial11});
  screen.Press({Key::End, Key::Left, Key::Backspace, Key::Home, Key::Right, Key::Delete});
  EXPECT_EQ(entry.GetText(), wide + wide);
  screen.Press(Key::Delete);
  EXPECT_EQ(entry.GetText(), wide);
}

TEST(CustomFonts, AMalformedFileIsRefusedWithItsLine) {
  const std::pair<std::string_view, std::string_view> kCases[] = {
      {"", "line 1: the file ends too early"},
      {"0 1\n\nSmall8\n1 0\n1 66 65 1\n", "line 5: bad last character"},
      {"0 1\n\nSmall8\n1 0\n1 65 65 1\n65 9\n*********\n", "line 6: bad glyph width"},
      {"0 1\n\nSmall8\n1 0\n2 65 65 1\n65 2\n**\n*\n", "line 8: a row is shorter than its glyph's width"},
  };
  for (const auto& [file, complaint] : kCases) EXPECT_EQ(ParseCustomFonts(file).Error().message, complaint);
  for (std::size_t size = 0; size < kCustomFile.size() - 2; ++size) {
    EXPECT_FALSE(ParseCustomFonts(kCustomFile.substr(0, size))) << size;
  }
}

}  // namespace
}  // namespace plotvista::test
