#include <gmock/gmock.h>

#include "engine/host/monitors/ambiguity_dop.h"
#include "engine/host/monitors/nms_counter.h"
#include "engine/host/monitors/sbas_monitor.h"

namespace plotvista::engine {
namespace {

using testing::ElementsAre;
using testing::Pair;

/// By the number of the tick that gave them.
std::map<int, std::string> Commands(SbasMonitor& monitor, int ticks) {
  std::map<int, std::string> commands;
  for (int tick = 1; tick <= ticks; ++tick) {
    if (!monitor.Tick()) continue;
    EXPECT_TRUE(monitor.Tick()) << "a command waits until it is taken";
    commands[tick] = monitor.TakeCommand().View();
  }
  return commands;
}

TEST(SbasMonitor, RepeatsTheAutomaticCommandOfItsMode) {
  SbasMonitor monitor;
  EXPECT_THAT(Commands(monitor, 1200),
              ElementsAre(Pair(600, "$DIRAD,SBA,AUT,COR\r\n"), Pair(1200, "$DIRAD,SBA,AUT,COR\r\n")));
  monitor.SetMode(SbasMode::ByEphemerides);
  EXPECT_THAT(Commands(monitor, 180), ElementsAre(Pair(60, "$DIRAD,SBA,AUT,EPH\r\n")));
  monitor.SetMode(SbasMode::Off);
  EXPECT_THAT(Commands(monitor, 1200), ElementsAre());
}

TEST(SbasMonitor, FollowsTheBaseStationUntilItsSatellitesAreStale) {
  const std::tuple<int, int, const char*> cases[] = {
      {47, 0, "47,35"}, {0, 44, "44,33"}, {40, 0, "40,39"}, {37, 50, "37,50"}};
  for (const auto& [first, second, numbers] : cases) {
    SbasMonitor monitor;
    monitor.SetBaseDataSbas(SvIndex::FromDisplayNumber(first), SvIndex::FromDisplayNumber(second));
    EXPECT_THAT(Commands(monitor, 500), ElementsAre(Pair(60, std::string("$DIRAD,SBA,MAN,") + numbers + "\r\n"),
                                                    Pair(360, "$DIRAD,SBA,AUT,COR\r\n")));
  }
}

TEST(NmsCounter, FiresAfterTenBadEpochsInARowAndThenHoldsBack) {
  NmsCounter counter;
  std::vector<int> fired;
  for (int epoch = 1; epoch <= 200; ++epoch) {
    counter.NmsUpdate(epoch == 10 ? 2 : 3);
    if (counter.NmsCheck()) fired.push_back(epoch);
  }
  EXPECT_THAT(fired, ElementsAre(20, 150));
}

TEST(AmbiguityDop, TheHighestBitCounts) {
  for (const auto& [bits, percent] : {std::pair(0, 0), {1, 25}, {3, 50}, {5, 75}, {8, 100}, {15, 100}}) {
    EXPECT_EQ(AmbiguityDopPercent(bits), percent) << bits;
  }
}

}  // namespace
}  // namespace plotvista::engine
