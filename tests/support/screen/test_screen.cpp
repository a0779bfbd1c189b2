#include "tests/support/screen/test_screen.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

namespace plotvista::test {

using testing::PrintToString;

TestScreen::TestScreen(ManualClock& clock, Program program)
    : GuiDriver(std::move(program), [&clock](Milliseconds time) { clock.Advance(time); }) {}

void TestScreen::TapText(std::string_view text) {
  EXPECT_TRUE(GuiDriver::TapText(text)) << "no \"" << text << "\" to tap among " << PrintToString(Texts());
}

void TestScreen::Choose(std::string_view text) {
  EXPECT_TRUE(GuiDriver::Choose(text)) << "no row \"" << text << "\" in " << PrintToString(ListRows())
                                       << "; the screen shows " << PrintToString(Texts());
}

void TestScreen::ExpectTexts(std::initializer_list<std::string_view> texts) {
  for (const std::string_view text : texts) {
    EXPECT_TRUE(Shows(text)) << "no \"" << text << "\" among " << PrintToString(Texts());
  }
}

void TestScreen::ExpectTidy(std::string_view name) {
  const std::span<const Colour> pixels = Picture().Pixels();
  EXPECT_LT(std::ranges::count(pixels, pixels.front()), std::ssize(pixels)) << name << " is blank";
  for (const std::string& fault : LayoutFaults()) ADD_FAILURE() << name << ": " << fault;
  if (const char* const folder = std::getenv("PLOTVISTA_SHOTS")) {
    const Result<void> saved = SavePng(std::filesystem::path(folder) / (std::string(name) + ".png"), 2);
    EXPECT_TRUE(saved) << saved.Error().message;
  }
}

}  // namespace plotvista::test
