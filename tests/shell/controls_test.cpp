#include <gmock/gmock.h>

#include "tests/support/shell/test_shell.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;

/// In `keys`, "^", "v", "<" and ">" are the arrows, and "@" taps on the first "2".
void Press(std::string_view keys, MaskedText& text) {
  for (const char key : keys) {
    if (key == '^' || key == 'v') {
      text.Cycle(key == '^' ? 1 : -1);
    } else if (key == '<' || key == '>') {
      text.MoveCursor(key == '>' ? 1 : -1);
    } else if (key == '@') {
      text.SetCursor(static_cast<int>(text.Text().find('2')));
    } else {
      text.Type(key);
    }
  }
}

std::string Edit(const EntryField& entry, std::string_view keys) {
  MaskedText text(entry);
  text.ShowLeadingZeros();
  Press(keys, text);
  text.HideLeadingZeros();
  return text.Text();
}

TEST(MaskedText, EditsAsItsMaskAllows) {
  struct Case {
    EntryField entry;
    std::string_view keys;
    std::string expected;
  };
  const Case cases[] = {
      {{"19:30", "nnsnn"}, ">>4", "19:40"},
      {{"19:30", "insmn"}, "2119", "21:19"},
      {{"19:30", "nnsnn"}, "<<2>>>>>>5<<8", "28:35"},
      {{"3", "j"}, "^", "0"},
      {{"0", "j"}, "v", "3"},
      {{"9", "o"}, "^^", "B"},
      {{"17DEC06", "jnMMMnn"}, ">>^>1", "17JAN16"},
      {{"17JAN06", "jnMMMnn"}, ">>><vv", "17NOV06"},
      {{"11AM", "hnuu"}, ">>>^", "11PM"},
      {{"45N 7E", "nntsnt"}, ">>^>>v", "45S 7W"},
      {{" 12", "tnn"}, "^", "-12"},
      {{"-12", "tnn"}, "+3", "+03"},
      {{"-12", "tnn"}, "@3", "-13"},
      {{"1N", "nt"}, ">-", "1N"},
      {{"9-..", "bbbb"}, "^>v>^>v", "-90-"},
      {{"Z.A", "aaa"}, "^>^>q", " AQ"},
      {{"!(/:z\xE9", "cccccc"}, "^>^>^>^>^>^", "'-0A  "},
      {{"!(/:z\x01", "cccccc"}, "v>v>v>v>v>v", " '.9ZZ"},
      {{"007.5", "nnnsn"}, "", "  7.5"},
      {{"000.5", "nnn.n"}, "", "  0.5"},
      {{"  7.5", "nnnsn"}, "^", "107.5"},
      {{"1234", "nn"}, "9999", "9934"},
      {{"abc", ""}, "^>1", "abc"},
      {{"JA", "MMM"}, "^", "JA"},
      {{std::string(40, '1'), std::string(40, 'n')}, "", std::string(34, '1')},
  };
  for (const Case& test : cases) EXPECT_EQ(Edit(test.entry, test.keys), test.expected) << test.entry.text << test.keys;
}

class Controls : public ScreenTest {
 protected:
  Controls() {
    field.onEditEnd = [this](bool kept) { ends.push_back(kept); };
  }

  TitledDialog& dialog = screen.Open<TitledDialog>("Antenna");
  SipTextField& field = dialog.Add<SipTextField>(Rect{20, 40, 219, 64}, EntryField{"  2.50", "nnnsnn"});
  std::vector<bool> ends;
};

TEST(MaskedText, TakesNumbersAsTheyAreWritten) {
  const EntryField height{"-00012.345m", "tnnnnnsnnns"}, antenna{"02.345", "nnsnnn"}, count{"120", "nnn"},
      bearing{"135.50\fT", "nnnsnnss"}, latitude{"45\f30'20.5N", "mnsknsknsnt"}, minutes{"45\f30.20N", "mnsknsnnt"},
      longitude{"151.20000\fW", "hnnsnnnnnst"}, square{"71666.448 39109.816", "nnnnnsnnnsnnnnnsnnn"},
      easting{"E    -111.319", "snnnnnnnnsnnn", true}, time{"02:40AM", "hnsknu"}, date{"17 DEC 06", "jnsMMMsnn"},
      gaussKrueger{"3 500000.000E", "ssnnnnnnsnnns"}, tenMetres{"7166 3910", "nnnnsnnnn"},
      utm{"32 565563.906E", "nnsnnnnnnsnnns"};
  const struct {
    EntryField entry;
    std::string_view keys;  ///< With "<" for Backspace
    std::string expected;   ///< Empty when refused
  } cases[] = {
      {height, "442.1", "+00442.100m"},
      {height, "-7", "-00007.000m"},
      {height, "-", "-00012.345m"},
      {height, "<5", "+00005.000m"},
      {height, "", "-00012.345m"},
      {height, "12345678", "+12345.678m"},
      {height, "123456", ""},
      {antenna, "1.8", " 1.800"},
      {antenna, ".5", " 0.500"},
      {antenna, "13<2.75<", "12.700"},
      {antenna, ".", ""},
      {antenna, "1. 2", ""},
      {antenna, "1.2.3", ""},
      {antenna, "1.2345", ""},
      {antenna, "1.2345<", " 1.234"},
      {antenna, "-1", ""},
      {antenna, "1 5", ""},
      {antenna, " 1.8 ", " 1.800"},
      {antenna, " ", ""},
      {height, " 442.1 ", "+00442.100m"},
      {bearing, "5. 6", ""},
      {bearing, "5.6", "  5.60\fT"},
      {count, "7", "  7"},
      {count, "1<<<7", "  7"},
      {count, "1.5", ""},
      {count, "1234", ""},
      {count, "1O5", ""},
      {latitude, "7S", " 7\f00'00.0S"},
      {latitude, "7", " 7\f00'00.0N"},
      {latitude, "S", "45\f30'20.5S"},
      {latitude, "335212", "33\f52'12.0N"},
      {latitude, "33\26052'12", "33\f52'12.0N"},  // With a degree sign
      {latitude, "9\260S", " 9\f00'00.0S"},
      {latitude, "33 5 2.5", "33\f05'02.5N"},
      {latitude, "33 52 12 S", "33\f52'12.0S"},
      {latitude, "9 S", " 9\f00'00.0S"},
      {latitude, " 33 52 ", "33\f52'00.0N"},
      {latitude, "S33 5 2", "33\f05'02.0S"},
      {latitude, "s 9", " 9\f00'00.0S"},
      {latitude, "-335212.5", "33\f52'12.5S"},
      {latitude, "-3352<<<9", "39\f00'00.0S"},
      {latitude, "-335", ""},
      {latitude, "-33N", ""},
      {latitude, "W33", ""},
      {latitude, "--9", ""},
      {longitude, "-9.5", "  9.50000\fW"},
      {longitude, "+9.5", "  9.50000\fE"},
      {latitude, "33 5 2 5", ""},
      {latitude, "33'5", ""},
      {minutes, "433.9", ""},
      {latitude, "3352.5", ""},
      {minutes, "33.5", ""},
      {minutes, "3352.5", "33\f52.50N"},
      {latitude, "335", ""},
      {latitude, "33521S", ""},
      {latitude, "45.5", ""},
      {latitude, "95", ""},
      {square, "12345 6789.5", "12345.000 06789.500"},
      {square, "1234567890", ""},
      {square, "12345.67890", ""},
      {tenMetres, "123 456", ""},
      {tenMetres, "0123 0456", " 123 0456"},
      {utm, "4 500000", " 4 500000.000E"},
      {easting, "", "E    -111.319"},
      {easting, "1", "E       1.000"},
      {easting, "-222638.98", "E -222638.980"},
      {easting, "+5", "E       5.000"},
      {easting, "E 5", "E       5.000"},
      {time, "439PM", ""},
      {time, "0439PM", " 4:39PM"},
      {time, "4:39pm", " 4:39PM"},
      {time, "4:39 pm", " 4:39PM"},
      {time, "4 39", " 4:39AM"},
      {time, "5P", " 5:00PM"},
      {date, "05JUN26", " 5 JUN 26"},
      {date, "5 jul", " 5 JUL 06"},
      {date, "05JXN", ""},
      {date, "0512", ""},
      {gaussKrueger, "390117.336", "3 390117.336E"},
      {gaussKrueger, "3390117.336", "3 390117.336E"},
      {gaussKrueger, "3 390117E", "3 390117.000E"},
      {gaussKrueger, "4390117", ""},
      {gaussKrueger, "390117W", ""},
  };
  for (const auto& [entry, keys, expected] : cases) {
    MaskedText text(entry);
    text.ShowLeadingZeros();
    for (const char key : keys) key == '<' ? text.Erase() : text.Type(key);
    text.HideLeadingZeros();
    EXPECT_EQ(text.IsAsTyped() ? text.Text() : "", expected) << entry.text << ' ' << keys;
  }
}

TEST(MaskedText, MarksWhatADigitReplaces) {
  const EntryField latitude{"49\f12'11.3N", "mnsknsknsnt"}, height{"-00012.345m", "tnnnnnsnnns"},
      utm{"32 565563.946E", "nnsnnnnnnsnnns"}, date{"12 DEC 26", "jnsMMMsnn"}, count{"123", "nnn"};
  const struct {
    EntryField entry;
    std::string_view keys;
    std::string marked;
  } cases[] = {
      {latitude, "", "[49\f12'11.3]N"},
      {latitude, "@", "49\f1[2]'11.3N"},
      {latitude, "3", "03[]\f00'00.0N"},
      {latitude, "33", "33\f[00'00.0]N"},
      {latitude, "S", "[49\f12'11.3]S"},
      {latitude, "33S", "33\f00'00.0S[]"},
      {height, "", "[-00012.345]m"},
      {height, "^", "+[00012.345]m"},
      {height, "@", "-0001[2].345m"},
      {height, ">", "-[00012.345]m"},
      {height, ">>", "-0[0]012.345m"},
      {height, "3.4", "+00003.4[00]m"},
      {utm, "", "[32] 565563.946E"},
      {utm, "33", "33 [565563.946]E"},
      {date, "5 ", "05 [DEC] 26"},
      {date, "5 J", "05 J[AN] 26"},
      {count, "<", "[1]23"},
      {count, ">>5", "125[]"},
  };
  for (const auto& [entry, keys, marked] : cases) {
    MaskedText text(entry);
    Press(keys, text);
    const auto [start, end] = text.Mark();
    const std::string before = text.Text();
    EXPECT_EQ(std::string(before).insert(end, "]").insert(start, "["), marked) << keys;
    if (start == end) continue;
    text.Type('7');
    const std::string replacement = text.Text().substr(start, end - start);
    EXPECT_EQ(replacement.find_first_of("1234569"), std::string::npos) << marked << " became " << text.Text();
    EXPECT_EQ(std::string(before).replace(start, end - start, replacement), text.Text()) << marked;
  }
}

TEST_F(Controls, FieldKeepsOnEnterAndRestoresOnEsc) {
  screen.Type("5");
  EXPECT_EQ(field.GetText(), "  2.50");
  EXPECT_FALSE(TheDesktop().InputPanel().SipShown());

  screen.Press(Key::Enter);
  EXPECT_TRUE(TheDesktop().InputPanel().SipShown());
  screen.Type("013");
  screen.Press(Key::Up);
  EXPECT_EQ(field.GetText(), "013.10");
  screen.ExpectTidy("shell-masked-field");
  screen.Press(Key::Enter);
  EXPECT_EQ(field.GetText(), " 13.10");
  EXPECT_FALSE(TheDesktop().InputPanel().SipShown());

  screen.TapText("13.10");
  screen.TapText("9");
  EXPECT_EQ(field.GetText(), "009.00");
  EXPECT_EQ(field.GetCursor(), 2);
  screen.Press(Key::Escape);
  EXPECT_EQ(field.GetText(), " 13.10");
  EXPECT_THAT(ends, ElementsAre(true, false));
  EXPECT_EQ(screen.Front<TitledDialog>(), &dialog);

  field.AlignText(kScreenWidth);
  EXPECT_NEAR(field.Bounds().Centre().x, kScreenWidth / 2, 1);
  screen.ExpectTidy("shell-aligned-field");
}

/// In `inputs`, "e" is Enter, "t" taps the right edge of the first digit, and "a" does so at once again. `marked` is
/// what "9" replaces.
TEST_F(Controls, TheFirstTapIntoANumberLeavesItToBeTypedOver) {
  const struct {
    std::string_view inputs, marked, expected;
  } cases[] = {{"e9", "002.50", "009.00"},   {"et9", "002.50", "009.00"}, {"ett9", "0", "902.50"},
               {"eta9", "002.50", "009.00"}, {"t9", "002.50", "009.00"},  {"tt9", "0", "902.50"},
               {"ta9", "002.50", "009.00"},  {"e1t9", "0", "901.00"}};
  const Point start{
      field.Bounds().Centre().x - TextWidth("002.50", field.Style().font) / 2 + TextWidth("0", field.Style().font) - 1,
      52};
  for (const auto& [inputs, marked, expected] : cases) {
    for (const char input : inputs) {
      if (input == '9') {
        EXPECT_EQ(field.GetText().substr(field.GetMarkStart(), field.GetMarkEnd() - field.GetMarkStart()), marked);
      }
      if (input == 'e') {
        screen.Press(Key::Enter);
      } else if (input == 't' || input == 'a') {
        input == 't' ? screen.Tap(start) : screen.TapAgain(start);
      } else {
        screen.Type({&input, 1});
      }
    }
    EXPECT_EQ(field.GetText(), expected) << inputs;
    screen.Press(Key::Escape);
  }
}

TEST_F(Controls, EditSurvivesAPopupAndIsKeptByATapOnSave) {
  std::string saved;
  dialog.Add<KitTextButton>(Rect{20, 80, 219, 104}, TextId::Save, [&] { saved = field.GetText(); });
  screen.Press(Key::Enter);
  screen.Type("0");
  screen.Do([] { ShowError("Interruption"); });
  EXPECT_FALSE(TheDesktop().InputPanel().SipShown());
  screen.Press(Key::Enter);
  EXPECT_TRUE(TheDesktop().InputPanel().SipShown());
  screen.Type("4");
  screen.TapText("Save");
  EXPECT_EQ(saved, "  4.00");
  EXPECT_THAT(ends, ElementsAre(true));

  screen.TapText("4.00");
  screen.Type("1.2.3");
  screen.TapText("Save");
  screen.ExpectTexts({"Invalid"});
  screen.Press(Key::Enter);
  EXPECT_TRUE(field.IsEditing() && field.HasFocus());
  EXPECT_EQ(field.GetText(), "004.00");
  EXPECT_THAT(ends, ElementsAre(true));
}

TEST_F(Controls, ComboBoxReportsTheChosenId) {
  std::vector<int> chosen;
  const std::vector<ComboItem> items{{"Slant", 10}, {"Vertical", 20}, {"Unknown", 30, true}};
  auto& upper = dialog.Add<ComboBox>(Rect{20, 80, 219, 104}, items, 20, [&](int id) { chosen.push_back(id); });
  auto& lower = dialog.Add<ComboBox>(Rect{20, 280, 219, 304}, items, 99);
  screen.Press({Key::Down, Key::Enter});
  EXPECT_EQ(screen.FocusedText(), "Vertical");
  EXPECT_GT(TheDesktop().FrontWindow()->Bounds().top, upper.Bounds().bottom);
  screen.ExpectTidy("shell-combo-box");
  screen.Press({Key::Right, Key::Down, Key::Enter});
  EXPECT_EQ(screen.FocusedText(), "Unknown");
  screen.Press({Key::Enter, Key::Up, Key::Escape});
  EXPECT_EQ(upper.SelectedId(), 30);
  EXPECT_THAT(chosen, ElementsAre(30));

  upper.SetPromptText("Choose");
  EXPECT_EQ(upper.GetText(), "Choose");
  upper.SetPromptText(std::nullopt);
  EXPECT_EQ(upper.GetText(), "Unknown");

  EXPECT_EQ(lower.GetText(), "");
  screen.Tap(lower.Bounds().Centre());
  EXPECT_EQ(screen.FocusedText(), "");
  EXPECT_LT(TheDesktop().FrontWindow()->Bounds().bottom, lower.Bounds().top);
  screen.Tap({5, 150});
  EXPECT_EQ(screen.Front<TitledDialog>(), &dialog);
}

}  // namespace
}  // namespace plotvista::test
