#include "navscreens/pages/sbas_freshness.h"
#include "navscreens/pages/shown_satellites.h"
#include "platform/power.h"
#include "tests/navscreens/pages/page_fixture.h"

namespace plotvista::test {
namespace {

constexpr Rect kSkyPlot{0, 0, 239, 176};
constexpr Rect kGauge{100, 275, 230, 310};

SatelliteRecord SbasOrbit(WeekTime received, int referenceTime) {
  return {received.week,
          {.referenceTime = referenceTime,
           .position = {4.0e7, 1.1e7, 0},
           .timeOfWeek = static_cast<std::uint32_t>(received.seconds),
           .prnIndex = 3}};
}

TEST_F(NavigationPages, SatelliteIsPlottedOnceThereIsAFix) {
  FillSky();
  ReceiverStatusRecord& status = ReceiverStatus::Instance().record;
  status.gps.clear();
  status.sbas.clear();
  status.gps.push_back({3, 90, 45});
  status.gps.push_back({5, 0, 30});
  status.channels[1].signalToNoise = 20;
  Open(PageId::SatelliteStatus);
  EXPECT_TRUE(Extent(colour::Blue, kSkyPlot).Empty());

  DeliverFix(home);
  EXPECT_EQ(Extent(colour::Blue, kSkyPlot).Centre(), (Point{156, 91}));
  EXPECT_EQ(Extent(colour::Blue, {0, 177, 24, 228}), (Rect{11, 178, 20, 228}));
  EXPECT_EQ(Extent(colour::Blue, {25, 177, 239, 228}), (Rect{27, 192, 36, 228}));
}

TEST_F(NavigationPages, SbasSatellitesFollowTwelveOfGps) {
  FillSky();
  ReceiverStatus::Instance().record.gps.push_back({32, 10, 10});
  DeliverFix(home);
  StoreSatelliteRecord(SbasOrbit(kNoon, 12 * 3600));
  const std::vector<ShownSatellite> shown = ListShownSatellites();
  ASSERT_EQ(shown.size(), 14U);
  EXPECT_TRUE(shown[0].usable && shown[0].hasOrbit);
  EXPECT_FALSE(shown[3].hasOrbit || shown[11].usable);
  EXPECT_EQ(shown[12].label, "123");
  EXPECT_TRUE(shown[12].hasOrbit);
  EXPECT_FALSE(shown[13].hasOrbit);

  WriteSettings(setting::SbasSatellitesFlag, false);
  EXPECT_EQ(ListShownSatellites().size(), 12U);
}

TEST_F(NavigationPages, SbasOrbitIsFreshForSixMinutesAlsoOverTheWeeksEnd) {
  SatelliteRecord record = SbasOrbit({2450, kSecondsPerWeek - 30}, 64);
  StoreSatelliteRecord(record);
  SetGpsTimeBase({2451, 64 + 360});
  EXPECT_TRUE(IsSbasNavigationFresh(36));
  EXPECT_FALSE(IsSbasNavigationFresh(4) || IsSbasNavigationFresh(65));
  SetGpsTimeBase({2451, 64 + 361});
  EXPECT_FALSE(IsSbasNavigationFresh(36));

  SetGpsTimeBase({2451, 64});
  record.orbit.velocity[1] = -41;
  StoreSatelliteRecord(record);
  EXPECT_FALSE(IsSbasNavigationFresh(36));
}

TEST_F(NavigationPages, DimensionIsHiddenForAnOldPoorFix) {
  struct Case {
    FixMode mode;
    float pdop;
    int age;
    const char* shown;
  };
  Open(PageId::SatelliteStatus);
  EXPECT_FALSE(screen.Shows("3D"));
  for (const Case& c : {Case{FixMode::ThreeD, 10, 15, "3D"},
                        {FixMode::ThreeD, 9.9F, 16, "3D"},
                        {FixMode::ThreeD, 10, 16, ""},
                        {FixMode::TwoD, 10, 16, "2D"}}) {
    FixRecord fix = MakeFix(home);
    fix.mode = c.mode;
    fix.pdop = c.pdop;
    DeliverFix(fix);
    SetGpsTimeBase(fix.time + c.age);
    screen.Settle();
    EXPECT_STREQ(screen.Shows("3D") ? "3D" : screen.Shows("2D") ? "2D" : "", c.shown);
  }
}

TEST_F(NavigationPages, GaugeShowsOnBatteryPowerOnly) {
  Open(PageId::SatelliteStatus);
  Power::Instance().Simulate({.externalPower = false, .batteryPermille = 1000});
  EXPECT_EQ(Extent(colour::Green, kGauge).right, 214);
  Power::Instance().Simulate({.externalPower = false, .batteryPermille = 99});
  EXPECT_EQ(Extent(colour::Red, kGauge).right, 123);
  Power::Instance().Simulate({});
  EXPECT_TRUE(Extent(colour::Red, kGauge).Empty());
  screen.ExpectTexts({"Power External"});
}

}  // namespace
}  // namespace plotvista::test
