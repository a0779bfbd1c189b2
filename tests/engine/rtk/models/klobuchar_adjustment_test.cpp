#include "engine/rtk/models/klobuchar_adjustment.h"

#include <gmock/gmock.h>

#include "base/angles.h"
#include "tests/support/engine_log/captured_log.h"

namespace plotvista::engine {
namespace {

using testing::HasSubstr;

class KlobucharAdjustment : public testing::Test {
 protected:
  KlobucharAdjustment() {
    broadcast_.Update({{1.1e-8, 1.5e-8, -6e-8, -6e-8}, {90112, 16384, -196608, -65536}});
    frame_.SetOrigin(LlhToEcef({0.8, 0.1, 100}));
  }

  /// Ten GPS and two GLONASS satellites whose observations hold nothing but `scale` times the broadcast delay.
  void Observe(double scale, bool dualFrequency = true) {
    rover_ = {};
    rover_.time = 45000000;
    for (const SvIndex sv : SvSet::Of(GnssSystem::Gps, 0x3FF) | SvSet::Of(GnssSystem::Glonass, 0x180)) {
      const double azimuth = WrapToTwoPi(2.4 * sv.Value());
      const double elevation = 0.15 + 0.11 * (sv.Value() % 12);
      const Vector3 local = {std::cos(azimuth) * std::cos(elevation), std::sin(azimuth) * std::cos(elevation),
                             std::sin(elevation)};
      RoverSatellite satellite;
      satellite.sv = sv;
      satellite.satPosition = frame_.origin + frame_.rotation * local * 2e7;
      const double delay = scale * (1 + 16 * std::pow(0.53 - elevation / kPi, 3)) *
                           KlobucharDelay(broadcast_, 45000, 0.8, 0.1, elevation, azimuth);
      for (const Band band : kBands) {
        if (band == Band::L2 && !dualFrequency) continue;
        RoverSignal& signal = satellite.signal[band];
        signal.code = delay * Square(kL1Frequency / channels_.Frequency(sv, band));
        signal.carrier = -signal.code * channels_.CyclesPerMetre(sv, band);
        signal.lockCount = 255;
        rover_.sets.code[band].Set(sv);
        rover_.sets.carrier[band].Set(sv);
      }
      rover_.satellites.Add(satellite);
    }
  }

  KlobCoefficients Adjust() {
    state_.KlobAdjustment(broadcast_, frame_, channels_, extra_, rover_, scales_);
    return state_.Coefficients();
  }

  test::CapturedLog log_;
  KlobAdjustmentState state_{log_.Log()};
  KlobucharParams broadcast_;
  LocalFrame frame_;
  GlonassChannels channels_;
  ExtraParams extra_;
  ComponentScaleTable scales_;
  RoverEpoch rover_;
};

TEST_F(KlobucharAdjustment, TakesTheMeasuredDelayOutOfBothStations) {
  extra_[Extra::KlobucharMode] = 3;
  extra_[Extra::KlobucharPriorSigma] = 1000;
  Observe(1.2);
  BaseEpoch base;
  base.sets = rover_.sets;
  for (const RoverSatellite& satellite : rover_.satellites) {
    const auto& [l1, l2] = satellite.signal;
    base.satellites.Add({satellite.sv, {{l1.code, l1.carrier}, {l2.code, l2.carrier}}});
  }
  const SvIndex sv(3);
  const double delay = rover_.satellites[sv].signal.l1.code;

  EXPECT_NEAR(Adjust().a, 1.2, 1e-5);
  EXPECT_NEAR(scales_.ionoWeight[sv], std::sin(0.48), 1e-6);
  EXPECT_NEAR(rover_.satellites[sv].elevation, 0.48, 1e-9);
  state_.CollectMeasuredIono(channels_, false, rover_);
  EXPECT_EQ(rover_.satellites[sv].signal.l1.code, delay);

  state_.CollectMeasuredIono(channels_, true, rover_);
  state_.ComputeKlobucharIono(broadcast_, frame_, channels_, true, rover_, base);
  for (const SvIndex each : rover_.sets.code.l1) {
    for (const Band band : kBands) {
      EXPECT_NEAR(rover_.satellites[each].signal[band].code, 0, 1e-3);
      EXPECT_NEAR(rover_.satellites[each].signal[band].carrier, 0, 1e-3);
      EXPECT_NEAR(base.satellites[each].signal[band].carrier, 0, 1e-3);
    }
  }
  EXPECT_EQ(state_.KlobucharCorrectionSets().bothValid(), rover_.sets.code.l1);
  EXPECT_NEAR(state_.KlobucharCorrectionSets().base.values[sv], delay, 1e-3);
}

TEST_F(KlobucharAdjustment, FallsBackWhereNothingCanBeFitted) {
  Observe(1, false);
  EXPECT_EQ(Adjust(), (KlobCoefficients{0.5, 0, 0}));
  EXPECT_THAT(log_.Text(), HasSubstr("Unable to solve klobuchar equation (0 measurements)"));
  extra_[Extra::KlobucharMode] = 2;
  extra_[Extra::KlobucharPrior] = 0.7;
  EXPECT_EQ(Adjust(), (KlobCoefficients{0.7, 0, 0}));
  broadcast_ = {};
  EXPECT_EQ(Adjust(), (KlobCoefficients{1, 0, 0}));
}

TEST_F(KlobucharAdjustment, DeselectsWildCodesAndBoundsTheModel) {
  Observe(4);
  rover_.satellites[SvIndex(2)].signal.l2.code += 100;
  const KlobCoefficients bounded = Adjust();
  EXPECT_EQ(bounded.a, 1.5);
  EXPECT_EQ(bounded.b, 0);
  EXPECT_THAT(log_.Text(), AllOf(HasSubstr("deselected( 2)"), HasSubstr("Kob MAX found")));
}

TEST(KlobCoefficientSmoothing, AveragesAcrossTheWeekAndRestartsAfterAGap) {
  KlobCoefficientFilter filter(0.5);
  EXPECT_EQ(filter.SmoothKlobCoefficient(604799, 1, 2, 1800), 1);
  EXPECT_EQ(filter.SmoothKlobCoefficient(604799, 9, 2, 1800), 1);
  EXPECT_NEAR(filter.SmoothKlobCoefficient(0, 2, 2, 1800), 1.5, 1e-6);
  EXPECT_EQ(filter.SmoothKlobCoefficient(1801, 7, 2, 1800), 7);
}

}  // namespace
}  // namespace plotvista::engine
