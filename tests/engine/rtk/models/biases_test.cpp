#include <gmock/gmock.h>

#include "engine/rtk/models/code_calibrators.h"
#include "engine/rtk/models/glo_inter_channel_bias.h"
#include "engine/rtk/models/sbas_geo_slots.h"
#include "tests/support/engine_log/captured_log.h"

namespace plotvista::engine {
namespace {

constexpr SvIndex kSbas(40);
constexpr SvIndex kGlonass(GnssSystem::Glonass, 7);
constexpr float kUnknown = 25 + 2500;

/// With a GPS satellite before it.
ResidualRecord ResidualOf(SvIndex sv, double value) { return {0, {SvIndex(3), sv}, {-99, value}}; }

TEST(CodeCalibrators, AnSbasBiasIsLearntFadesAndExpires) {
  test::CapturedLog log;
  SbasCodeCalibrator calibrator(log.Log());
  calibrator.SetModel(CodeBiasModel::FromSigma(5, 100));
  EXPECT_EQ(calibrator.GetCorrection(kSbas).variance, kUnknown);
  for (int second = 604770; second < 604800; ++second) {
    calibrator.Update(second, ResidualOf(kSbas, 4 - calibrator.GetCorrection(kSbas).correction));
  }
  const CodeCorrection learnt = calibrator.GetCorrection(kSbas);
  EXPECT_NEAR(learnt.correction, 4, 0.1);
  EXPECT_LT(learnt.variance, 1);

  calibrator.Update(58, {});
  EXPECT_NEAR(calibrator.GetCorrection(kSbas).correction, learnt.correction * std::exp(-0.59), 1e-4);
  calibrator.Update(60, {});
  EXPECT_EQ(calibrator.GetCorrection(kSbas).variance, kUnknown);
  EXPECT_EQ(log.Text(), "RemoveSbas from calibrator: 41\n");
}

TEST(CodeCalibrators, AGlonassBiasBelongsToItsChannelUntilTenRejections) {
  constexpr SvIndex kAntipode(GnssSystem::Glonass, 30);
  GlonassChannels channels;
  channels.SetChannel(kAntipode, channels.Channel(kGlonass));
  GloCodeCalibrator calibrator;
  calibrator.SetModel(CodeBiasModel::FromSigma(5, 1000));
  calibrator.Update(100, ResidualOf(kGlonass, 2.6), channels);
  for (int count = 0; count < 10; ++count) {
    EXPECT_FLOAT_EQ(calibrator.GetCorrection(kAntipode, channels).correction, 2.5);
    calibrator.Update(5000 + count, ResidualOf(kGlonass, 51), channels);
  }
  EXPECT_EQ(calibrator.GetCorrection(kGlonass, channels).variance, kUnknown);

  channels.SetChannel(kGlonass, 25);
  calibrator.Update(6000, ResidualOf(kGlonass, 1), channels);
  EXPECT_EQ(calibrator.GetCorrection(kGlonass, channels).variance, kUnknown);
}

class ChannelBiases : public testing::Test {
 protected:
  /// The filter's states are these biases, a datum and whole cycles, less what the table already knows.
  void Sample(std::initializer_list<std::pair<int, double>> biases, double datum) {
    ChannelValues values;
    for (const auto& [channel, bias] : biases) {
      values[channel - GloChannelBiasTable::kFirstChannel] = 17 * channel + datum + bias - table_.Bias(channel);
    }
    UpdateChannelBiasTable(table_, values, std::nullopt);
  }

  PerBand<SvSet> Warnings() const {
    PerBand<SvSet> warnings;
    UpdateGloBiasStatus(filter_, warnings);
    return warnings;
  }

  Arena<FilterStateSpace::kStorage> arena_;
  RtkFilter filter_{arena_, {}};
  GloChannelBiasTable& table_ = filter_.gloChannelBiases.l1;
};

TEST_F(ChannelBiases, SettleAfterAHundredSamplesWhateverTheDatum) {
  ASSERT_EQ(filter_.glonassChannels.Channel(kGlonass), 2);
  for (int epoch = 0; epoch < 99; ++epoch) Sample({{-3, 0}, {2, 0.3}, {5, -0.45}}, 0.37 * epoch);
  EXPECT_EQ(Warnings().l1, kGlonassSatellites);
  Sample({{2, 0.3}, {5, -0.45}}, 0.8);
  EXPECT_NEAR(table_.Bias(2), 0.3, 1e-9);
  EXPECT_NEAR(table_.Bias(5), -0.45, 1e-9);
  EXPECT_FALSE(Warnings().l1.Test(kGlonass));
  EXPECT_EQ(Warnings().l2, kGlonassSatellites);

  Sample({{-3, 0}, {2, 0.41}, {5, -0.45}}, 0);
  EXPECT_TRUE(Warnings().l1.Test(kGlonass));
  Sample({{7, 0.1}}, 0);
  EXPECT_FALSE(table_[2].valid);
}

TEST_F(ChannelBiases, ASampleMovesTheStatesOfItsChannel) {
  const double wavelength = kL1Frequency / GlonassFrequency(Band::L1, 2);
  insertAmbiguityState(filter_.states, Band::L1, kGlonass, 10.25 * wavelength, 1);
  filter_.states.layout.hasCommon[AmbiguityGroup::L1Glonass] = true;
  filter_.states.stateValues.Insert(1, 3.05 * kL1Frequency / GlonassFrequency(Band::L1, 0));
  MeasurementBlock& block = filter_.carrierBlocks.l1;
  block.epochTime = 1000;

  block.satellites = filter_.fixed.l1 = SvSet::Of(GnssSystem::Gps, 0x7) | SvSet{kGlonass};
  UpdateGloInterChannelBias(filter_, 1000);
  EXPECT_FALSE(table_[2].valid);

  block.satellites = filter_.fixed.l1 |= SvSet{SvIndex(9)};
  UpdateGloInterChannelBias(filter_, 1000);
  EXPECT_NEAR(table_.Bias(2), 0.2, 1e-9);
  EXPECT_NEAR(filter_.states.stateValues[0], 10.05 * wavelength, 1e-9);
}

class GeoSlots : public testing::Test {
 protected:
  /// The satellite drifts at 2 m/s; its ephemeris puts it `offset` metres further along.
  void Feed(SvIndex sv, int second, int issue, double offset = 0) {
    const Vector3 position = {4.2e7, 2.0 * second + offset, 0};
    slots_.Update(ToWeekMs(604795 + second), sv, issue, position, {6e6, 0, 0}, {6e6, 3600, 0});
  }

  SbasGeoSlots slots_{{}};
  ExtraParams extra_;
};

TEST_F(GeoSlots, ASatelliteIsUsableWhileItsLastThreeJumpsAreSmall) {
  EXPECT_EQ(slots_.GetError(kSbas), std::nullopt);
  Feed(kSbas, 0, 1);
  Feed(kSbas, 1, 1);
  EXPECT_EQ(slots_.GetError(kSbas), SbasGeoSlots::kUnknownError);
  EXPECT_FALSE(slots_.IsUsable(kSbas, extra_));

  Feed(kSbas, 9, 2, 10);
  EXPECT_NEAR(slots_.GetError(kSbas).value(), 10 * 3600 / 3.6e7, 1e-8);
  EXPECT_TRUE(slots_.IsUsable(kSbas, extra_));
  for (int issue = 3; issue <= 6; ++issue) {
    Feed(kSbas, 7 + issue, issue, 70);
    EXPECT_EQ(slots_.IsUsable(kSbas, extra_), issue == 6);
  }
}

TEST_F(GeoSlots, TheStalestSatelliteGivesWay) {
  Feed(SvIndex(33), 0, 1);
  Feed(SvIndex(34), 1, 1);
  Feed(SvIndex(33), 6, 1);
  Feed(SvIndex(35), 7, 1);
  EXPECT_FALSE(slots_.GetError(SvIndex(34)));
  slots_.ExpireOld(302000);
  EXPECT_FALSE(slots_.GetError(SvIndex(33)));
  EXPECT_TRUE(slots_.GetError(SvIndex(35)));
}

}  // namespace
}  // namespace plotvista::engine
