#include <gmock/gmock.h>

#include "engine/common/numeric/gps_time.h"
#include "engine/common/numeric/sv_set.h"

namespace plotvista::engine {
namespace {

using testing::ElementsAre;

TEST(Satellites, TheNumberingsPlaceSbasAndGlonassDifferently) {
  const struct {
    int wire, number, index, prn;
  } cases[] = {{1, 1, 0, 1},       {32, 32, 31, 32}, {33, 65, 32, 120}, {120, 65, 32, 120},
               {151, 96, 63, 151}, {65, 33, 64, 1},  {96, 64, 95, 32}};
  for (const auto& c : cases) {
    EXPECT_EQ(MapReceiverSatelliteNumber(c.wire), SvNumber(c.number)) << c.wire;
    EXPECT_EQ(ToSvIndex(SvNumber(c.number)), SvIndex(c.index)) << c.wire;
    EXPECT_EQ(SvIndex(c.index).Prn(), c.prn) << c.wire;
  }
  for (const int wire : {-1, 0, 97, 119, 152, 200}) EXPECT_FALSE(MapReceiverSatelliteNumber(wire)) << wire;
}

TEST(SvSet, RanksAndWalksMembersAcrossAllSystems) {
  const SvIndex gps(3), sbas(63), glonass(64), last(95);
  SvSet set{last, gps, glonass, sbas};
  EXPECT_EQ(std::vector(set.begin(), set.end()), (std::vector{gps, sbas, glonass, last}));
  for (int rank = 0; const SvIndex sv : set) {
    EXPECT_EQ(set.RankOf(sv), rank);
    EXPECT_EQ(set.NthMember(rank++), sv);
  }
  EXPECT_EQ(set.RankOf(SvIndex(41)), -1);
  EXPECT_EQ(set.NthMember(4), SvIndex(0));
  EXPECT_EQ(set.Last(), last);
  EXPECT_EQ((set - kGlonassSatellites).Last(), sbas);
  EXPECT_EQ(set & kSbasSatellites, SvSet::Of(GnssSystem::Sbas, 0x80000000u));
  EXPECT_EQ((~set).Count(), kSatelliteCount - 4);
  EXPECT_THAT(set.CompactIndexMap({sbas, last, SvIndex(11)}), ElementsAre(1, 3));

  for (const SvIndex sv : set) set.Reset(sv);
  EXPECT_TRUE(set.Empty());
}

TEST(GpsTime, CarriesIntoTheWeekOnce) {
  EXPECT_EQ((GpsTime{100, 0.5}.Minus(1)), (GpsTime{99, 604799.5}));
  EXPECT_EQ((GpsTime{100, 0}.Plus(604800)), (GpsTime{100, 604800}));
  EXPECT_EQ((GpsTime{100, 10}.Plus(1209600)), (GpsTime{101, 604810}));
  EXPECT_EQ((GpsTime{101, 0} - GpsTime{100, 604790}), 10);
  EXPECT_TRUE((GpsTime{100, 604800.5}.NotLater({101, 0})));
  EXPECT_TRUE((GpsTime{100, 604800.5}.Later({101, 0})));
  EXPECT_TRUE((GpsTime{100, 604799.5}.Earlier({101, 0})));
}

TEST(GpsTime, TimesOfWeekFoldAtTheWeeksEnd) {
  EXPECT_EQ(ResolveWeek({2450, 604000}, 1).week, 2451);
  EXPECT_EQ(ResolveWeek({2450, 100}, 604500).week, 2449);
  EXPECT_EQ(ResolveWeek({}, 604500).week, -1);
  EXPECT_EQ(ElapsedMs(604799000, 1000), 2000u);
  EXPECT_EQ(DifferenceMs(604799000, 1000), -2000);
  EXPECT_EQ(ToWeekMs(-0.5), 604799500u);
  for (WeekMs time = 345600000; time < 345700000; time += 100) ASSERT_EQ(ToWeekMs(ToSeconds(time)), time);
}

}  // namespace
}  // namespace plotvista::engine
