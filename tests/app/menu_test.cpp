#include <gmock/gmock.h>

#include "core/store/fix_store.h"
#include "tests/support/app/test_app.h"

namespace plotvista::test {
namespace {

class ApplicationMenuThreads : public testing::Test, public TestApp {};

// A line whose command nobody has registered is silently left out, so only the whole program can show that none is.
TEST_F(ApplicationMenuThreads, HasEveryLineAndEachOpensSomething) {
  const std::vector<std::string> lines = {"Receiver Mode",
                                          "DGPS Configuration",
                                          "Initialize RTK",
                                          "Base Station",
                                          "File Manager",
                                          "New Job",
                                          "Open Job",
                                          "Mark",
                                          "GOTO",
                                          "Routes",
                                          "Projection",
                                          "Vert. Profile",
                                          "Setup",
                                          "Customize",
                                          "Tips on...",
                                          "About...",
                                          "Exit"};
  WithStoredData([] { WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime); });
  StartAtPage(PageId::Compass).Press(Key::Menu);
  ASSERT_EQ(Screen().ListRows(), lines);

  for (const std::string& line : lines) {
    TestScreen& screen = StartAtPage(PageId::Compass);
    const Surface page = screen.Picture();
    screen.Press(Key::Menu);
    screen.Choose(line);
    EXPECT_TRUE(line == "Exit" ? !IsRunning() : screen.Picture() != page) << line;
    EXPECT_EQ(Exit(), Application::Outcome::Ended) << line;
  }
}

TEST_F(ApplicationMenuThreads, ResetsTheTripOdometerWhereItIsShownOnceTheUserAgrees) {
  TestScreen& screen = StartAtPage(PageId::Speed);
  for (const double second : {100, 110}) {
    ProcessSolutionFix({.time = {2450, second}, .mode = FixMode::ThreeD}, {.north = 50, .speed = 50});
  }
  for (const auto& [answer, metres] : {std::pair{"No", 500}, {"Yes", 0}}) {
    screen.Press(Key::Menu);
    screen.Choose("Reset Trip");
    screen.ExpectTidy("app-reset-trip");
    screen.TapText(answer);
    EXPECT_EQ(GetTripStatistics().tripOdometer, metres);
  }
  EXPECT_EQ(GetTripStatistics().odometer, 500);
}

}  // namespace
}  // namespace plotvista::test
