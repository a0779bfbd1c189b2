#include "engine/corrections/sbas/sbas_store.h"

#include <gtest/gtest.h>

#include <random>

#include "base/angles.h"
#include "tests/support/rtcm/rtcm_streams.h"

namespace plotvista::engine {
namespace {

using test::BitFields;
using test::operator+;

constexpr int kGeo = 129;
constexpr int kOtherGeo = 137;
constexpr int kIodp = 2;
constexpr int kIssue = 77;
constexpr double kClockUnit = kSpeedOfLight * 0x1p-31;

BitFields Repeated(int count, const BitFields& fields) {
  BitFields all;
  while (count-- > 0) all = all + fields;
  return all;
}

SbasBits Message(int type, const BitFields& data) {
  SbasBits bits{};
  std::ranges::copy(test::PackFields(BitFields{{0x53, 8}, {type, 6}} + data), bits.begin());
  return bits;
}

/// Lists the numbers from 1 to `count`, so that PRN n is the nth.
SbasBits PrnMask(int count = 32) {
  return Message(1, Repeated(count, {{1, 1}}) + Repeated(210 - count, {{0, 1}}) + BitFields{{kIodp, 2}});
}

SbasBits Fast(double metres, int udrei = 0, int type = 2) {
  return Message(
      type, BitFields{{0, 2}, {kIodp, 2}} + Repeated(13, {{std::lround(metres * 8), 12}}) + Repeated(13, {{udrei, 4}}));
}

/// For `prn`, after an empty entry: 1 m up along z, and a clock offset.
BitFields LongTermHalf(int prn, int clockUnits) {
  return {{0, 1}, {0, 51}, {prn, 6}, {kIssue, 8}, {0, 18}, {8, 9}, {clockUnits, 10}, {kIodp, 2}, {0, 1}};
}
SbasBits LongTerm(int clockUnits = 0) { return Message(25, LongTermHalf(1, clockUnits) + LongTermHalf(2, clockUnits)); }

class Sbas : public testing::Test {
 protected:
  Sbas() {
    store.SelectPrns(std::array{kGeo, kOtherGeo});
    Advance(0);
    Send({PrnMask()});
  }

  void Advance(int seconds) { store.SetCurrentTime(request.time.AddSeconds(seconds)); }

  void Send(std::initializer_list<SbasBits> messages, int prn = kGeo) {
    for (const SbasBits& bits : messages) ASSERT_TRUE(store.DecodeMessage(prn, bits));
  }

  /// One epoch. The satellites stand in the zenith, and see the receiver along -z.
  SbasCorrections Ask(std::initializer_list<int> prns) {
    request.satellites.clear();
    for (const int prn : prns)
      request.satellites.push_back({*SvIndex::FromGpsPrn(prn), kIssue, {0, kHalfPi}, {0, 0, -1}});
    store.UpdateIonoGridWindow(request, klobuchar);
    return store.ComputeEpochCorrections(request);
  }
  SbasCorrection Ask(int prn = 1) { return Ask({prn}).front(); }

  /// Sends a whole band; `delayAt` gives metres, or nothing for a point that is not monitored.
  template <typename DelayAt>
  void SendBand(int band, DelayAt delayAt, int prn = kGeo) {
    Send({Message(18, BitFields{{1, 4}, {band, 4}, {1, 2}} + Repeated(kIgpsPerBand, {{1, 1}}))}, prn);
    for (int block = 0; block < 14; ++block) {
      BitFields fields = {{band, 4}, {block, 4}};
      for (int i = 0; i < 15; ++i) {
        const std::optional<double> delay = delayAt(IgpOfBand(band, 15 * block + i).value_or(GridPoint{}));
        fields = fields + BitFields{{std::lround(8 * delay.value_or(0)), 9}, {delay ? 3 : 15, 4}};
      }
      Send({Message(26, fields + BitFields{{1, 2}})}, prn);
    }
  }

  std::optional<double> IonosphereAt(double latitude, double longitude) {
    request.receiver = {ToRadians(latitude), ToRadians(longitude)};
    return Ask().ionosphere;
  }

  SbasStore store;
  SbasRequest request{.time = {2451, 0}};  // Messages of this epoch were sent in the previous week.
  KlobucharCoefficients klobuchar;
};

TEST_F(Sbas, CorrectsClockAndOrbitUntilTheDataIsTooOld) {
  Send({Fast(-35, 4)});
  EXPECT_EQ(Ask().fast, -20);
  EXPECT_DOUBLE_EQ(Ask().variance, 0.4678 + 3);
  EXPECT_FALSE(Ask(14).Any());
  Advance(120);
  EXPECT_FALSE(Ask().fast) << "too old to be used alone";

  Send({LongTerm(-10)});
  EXPECT_EQ(Ask().fast, -20);
  EXPECT_NEAR(Ask().longTerm.value(), -1 - 10 * kClockUnit, 1e-9);
  EXPECT_FALSE(Ask(2).recomputeOrbit);
  request.satellites[0].issue = kIssue - 1;
  EXPECT_TRUE(store.ComputeEpochCorrections(request).front().recomputeOrbit);

  Advance(480);
  Send({Fast(1)});
  EXPECT_EQ(Ask().fast, -20) << "the mask is 600 s old";
  Advance(600);
  EXPECT_FALSE(Ask().fast);
  EXPECT_TRUE(Ask().longTerm);
  Advance(120);
  EXPECT_FALSE(Ask().longTerm);
}

TEST_F(Sbas, ReadsMixedMessagesWithRates) {
  Advance(102);
  // PRN 15 is the second of block 1. Its t0 lies 32 s before midnight, and the epoch 102 s after it.
  Send({Message(24,
                BitFields{{0, 12}, {-3, 12}, {0, 48}, {0, 24}, {kIodp, 2}, {1, 2}, {0, 6}} + BitFields{{1, 1},
                                                                                                       {15, 6},
                                                                                                       {kIssue, 8},
                                                                                                       {0, 22},
                                                                                                       {-16, 11},
                                                                                                       {5, 11},
                                                                                                       {0, 16},
                                                                                                       {64, 8},
                                                                                                       {-2, 8},
                                                                                                       {5398, 13},
                                                                                                       {kIodp, 2}})});
  EXPECT_EQ(Ask(15).fast, -0.375);
  EXPECT_NEAR(Ask(15).longTerm.value(), 2 - 134.0 / 32 + (5 - 134.0 / 128) * kClockUnit, 1e-9);
}

TEST_F(Sbas, HeedsWarnings) {
  Send({LongTerm(), Fast(1, 14)});
  EXPECT_FALSE(Ask().Any()) << "not monitored";
  Send({PrnMask(52), Fast(2, 0, 0)});
  EXPECT_EQ(Ask().fast, 2) << "type 0 with data, under the old mask";

  Send({Message(0, Repeated(106, {{2, 2}}))});
  for (int i = 0; i < 59; ++i) Send({Fast(3)});
  EXPECT_FALSE(Ask().Any());
  Send({Fast(3)});
  EXPECT_EQ(Ask().fast, 3);
  EXPECT_FALSE(store.DecodeMessage(120, Fast(4)));
}

TEST_F(Sbas, BringsASecondSatelliteOntoTheTimeScaleOfTheBest) {
  Send({Fast(1), Fast(1, 0, 3), LongTerm()});
  Send({PrnMask(), Fast(4), LongTerm(), Message(25, LongTermHalf(3, 0) + LongTermHalf(0, 0))}, kOtherGeo);
  const SbasCorrections corrections = Ask({1, 3, 14, 15});
  EXPECT_EQ(corrections[0].fast, 1);
  EXPECT_EQ(corrections[0].interGeoBias, 0);
  EXPECT_EQ(corrections[1].fast, 4) << "only the second has both corrections";
  EXPECT_EQ(corrections[1].interGeoBias, -3);

  const SbasCorrections many = Ask({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15});
  EXPECT_TRUE(many[13].Any());
  EXPECT_FALSE(many[14].Any());
}

TEST_F(Sbas, InterpolatesTheGridAcrossTheDateLineAndKeepsItWhenTheWindowMoves) {
  const auto plane = [](double latitude, double longitude) {
    return 2 + 0.05 * std::abs(latitude) + 0.025 * (longitude < 0 ? longitude + 200 : longitude - 160);
  };
  EXPECT_FALSE(IonosphereAt(-48, 178));
  for (const int band : {8, 0}) SendBand(band, [&](GridPoint point) { return plane(point.latitude, point.longitude); });
  for (const auto& [latitude, longitude] : {std::pair{-48.0, 178.0}, {-49.0, -177.5}, {-41.0, -171.0}}) {
    EXPECT_NEAR(IonosphereAt(latitude, longitude).value_or(0), -plane(latitude, longitude), 1e-9) << longitude;
  }
  EXPECT_NEAR(Ask().variance, 6 + 0.1331, 1e-9);

  request.satellites[0].direction = {kHalfPi, ToRadians(30)};  // Pierces 4.8 degrees of arc to the east.
  EXPECT_NEAR(store.ComputeEpochCorrections(request)[0].ionosphere.value(), -1.7514 * plane(-40.824, -164.63), 0.002);
  EXPECT_NEAR(IonosphereAt(-61, 174).value(), -plane(-61, 174), 1e-9) << "between points 10 degrees apart";
  Advance(5400);
  EXPECT_FALSE(Ask().ionosphere);
}

TEST_F(Sbas, FillsGapsFromTheOtherSatelliteOrElseFromTheTiltedBroadcastModel) {
  klobuchar.beta = {90000};  // 1.5 m everywhere
  const auto delayAt = [](GridPoint point) { return 3 + 0.1 * (point.latitude - 40); };
  const auto allBut = [&](GridPoint gap, double offset) {
    return [=](GridPoint point) { return point == gap ? std::nullopt : std::optional(delayAt(point) + offset); };
  };
  IonosphereAt(41, 1);
  Send({Fast(0)});
  SendBand(4, allBut({45, 5}, 0));
  EXPECT_FALSE(IonosphereAt(44, 4)) << "three points, and the broadcast model has not reached the fourth";
  for (int epoch = 0; epoch < 300; ++epoch) Ask();
  EXPECT_NEAR(IonosphereAt(44, 4).value(), -3.4, 0.001);
  EXPECT_GT(Ask().variance, 3.5);

  SendBand(4, allBut({}, 2), kOtherGeo);
  EXPECT_NEAR(IonosphereAt(44, 4).value(), -3.4, 1e-9);
  EXPECT_NEAR(Ask().variance, 0.052 + 3 + 0.1331, 1e-9);
}

TEST_F(Sbas, SurvivesRandomMessages) {
  std::mt19937 random(1);
  for (int i = 0; i < 20000; ++i) {
    SbasBits bits;
    const bool sparse = random() % 2 == 0;
    for (std::uint8_t& byte : bits)
      byte = static_cast<std::uint8_t>(sparse ? random() & random() & random() : random());
    bits[1] = static_cast<std::uint8_t>(std::array{1, 2, 5, 18, 24, 25, 26}[random() % 7] << 2 | random() % 4);
    const int prn = 120 + static_cast<int>(random() % 5);
    if (i % 500 == 0) store.SelectPrns(std::array{prn, 120});
    store.DecodeMessage(prn, bits);
    if (i % 20 != 0) continue;
    IonosphereAt(static_cast<double>(random() % 181) - 90, static_cast<double>(random() % 361) - 180);
    ASSERT_TRUE(std::isfinite(Ask(1 + i / 20 % 32).variance));
  }
}

TEST(SbasGeometry, AgreesWithTheStandard) {
  // The first and last bits of columns, from the band table of RTCA DO-229.
  const std::tuple<int, int, GridPoint> points[] = {{0, 1, {-75, -180}},  {0, 28, {85, -180}},  {0, 29, {-55, -175}},
                                                    {0, 201, {55, -145}}, {1, 1, {-85, -140}},  {2, 78, {85, -90}},
                                                    {4, 128, {85, 0}},    {7, 151, {-85, 130}}, {8, 200, {55, 175}}};
  for (const auto& [band, bit, point] : points) EXPECT_EQ(IgpOfBand(band, bit - 1), point) << band << ", " << bit;
  EXPECT_FALSE(IgpOfBand(8, 200));

  const PiercePoint overThePole = SbasPiercePoint({ToRadians(-88), ToRadians(10)}, {kPi, ToRadians(30)});
  EXPECT_NEAR(overThePole.latitude, -87.18, 0.01);
  EXPECT_NEAR(overThePole.longitude, 190, 1e-6);

  const KlobucharCoefficients flat{.alpha = {2e-8}, .beta = {86400}};
  EXPECT_NEAR(SbasKlobucharVertical(flat, {40, 30}, 12 * 3600).metres, 1.000432 * 25e-9 * kSpeedOfLight, 1e-6);
  EXPECT_NEAR(SbasKlobucharVertical(flat, {40, 30}, 0).variance, Square(1.000432 * 4.5 / 5), 1e-6);
}

}  // namespace
}  // namespace plotvista::engine
