#include <gmock/gmock.h>

#include "base/sentence.h"
#include "tests/support/app/test_app.h"

namespace plotvista::test {
namespace {

class AppHostThreads : public testing::Test, protected TestApp {
 protected:
  void Say(std::string sentence) {
    AppendNmeaChecksum(sentence);
    ASSERT_TRUE(cable_.Write(AsBytes(sentence)));
  }

  /// What arrives before the port is served for the first time is dropped, so the question is repeated.
  std::string AskForTheMaps() {
    std::uint8_t first[1];
    EXPECT_TRUE(AdvanceUntil([&] {
      Say("$PQVWCMD,MPH");
      return cable_.Read(first, Milliseconds(5)) == 1;
    }));
    return ReadUntil(cable_);
  }

  Application::Outcome AwaitTheEnd() {
    EXPECT_TRUE(AdvanceUntil([this] {
      Screen().Settle();
      return !IsRunning();
    }));
    return Exit();
  }

  PseudoTerminal cable_ = PlugInDataPort("COM3:");
};

TEST_F(AppHostThreads, AHostUploadsAWaypointChoosesAMapAndEndsTheProgram) {
  StartAtPage();
  EXPECT_THAT(AskForTheMaps(), testing::StartsWith("PQVWMPH,1,"));
  Say("$PQVWWPL,4916.450,N,00207.500,E,0000123,M,GATE,,a");
  std::filesystem::copy_file(PathOf(kDefaultBaseMapName), PathOf("OTHER.VXB"));
  Say("$PQVWCMD,MAP,10OTHER.VXB");
  EXPECT_EQ(AwaitTheEnd(), Application::Outcome::Restart);

  std::uint8_t unread[256];
  while (cable_.Read(unread, {}) > 0) continue;
  Start();
  AskForTheMaps();
  EXPECT_EQ(ReadSettings(setting::BaseMapName), "OTHER.VXB");
  EXPECT_TRUE(FindWaypointByName("GATE"));
  Say("$DIRAD,EXIT");
  EXPECT_EQ(AwaitTheEnd(), Application::Outcome::Ended);
}

}  // namespace
}  // namespace plotvista::test
