#include <gtest/gtest.h>

#include "base/gps_calendar.h"
#include "engine/common/numeric/constants.h"
#include "engine/corrections/smoothing/ca_p1_calibrator.h"
#include "engine/corrections/smoothing/code_smoother.h"

namespace plotvista::engine {
namespace {

using enum SmoothedSignal;

/// A satellite that recedes at 500 m/s through an ionosphere that grows by 2 mm/s.
struct Pass {
  double l1Wavelength = kL1Wavelength;
  double bandRatio = kGpsBandRatio;
  double start = 1000;

  static double Range(double t) { return 2.1e7 + 500 * t; }
  double Delay(double t, SmoothedSignal signal) const {
    return (3 + 0.002 * t) * (signal == P2 ? Square(bandRatio) : 1);
  }

  void Feed(CarrierSmoother& smoother, double t, double codeError = 0) const {
    PerSignal<double> codes;
    PerSignal<double> carriers;
    for (const SmoothedSignal signal : kSmoothedSignals) {
      codes[signal] = (Range(t) + Delay(t, signal) + codeError) / kSpeedOfLight;
      carriers[signal] = (Range(t) - Delay(t, signal)) / (l1Wavelength * (signal == P2 ? bandRatio : 1));
    }
    smoother.Smooth(std::fmod(start + t, kSecondsPerWeek), codes, carriers);
  }
  double Error(const CarrierSmoother& smoother, double t, SmoothedSignal signal) const {
    return smoother.SmoothedCode(signal) * kSpeedOfLight - Range(t) - Delay(t, signal);
  }
};

TEST(CodeSmoother, RemovesNoiseWithoutDivergingFromTheCode) {
  const Pass gps{.start = kSecondsPerWeek - 100};
  const Pass glonass{kSpeedOfLight / GlonassFrequency(Band::L1, -4), kGlonassBandRatio};
  for (const bool twoCarriers : {false, true}) {
    for (const auto& [number, pass] : {std::pair(SvNumber(7), gps), std::pair(SvNumber(40), glonass)}) {
      CodeSmoother smoothers;
      smoothers.SetIntervals(600, 1800, twoCarriers);
      smoothers[number].SetChannel(-4);
      for (int t = 0; t <= 600; ++t) pass.Feed(smoothers[number], t, t % 2 == 0 ? 1 : -1);
      for (const SmoothedSignal signal : kSmoothedSignals) {
        EXPECT_NEAR(pass.Error(smoothers[number], 600, signal), 0, twoCarriers ? 0.005 : 0.03);
        EXPECT_EQ(smoothers[number].SmoothingTime(signal), 255);
      }
    }
  }
}

TEST(CodeSmoother, StartsAfreshAfterAGapASlipOrAJumpOfTheCode) {
  const Pass pass;
  CarrierSmoother smoother;
  smoother.SetIntervals(0, 0, false);
  pass.Feed(smoother, 0);
  pass.Feed(smoother, 100);
  EXPECT_EQ(smoother.SmoothingTime(Ca), 100);
  pass.Feed(smoother, 200.5);
  EXPECT_EQ(smoother.SmoothingTime(Ca), 0);

  pass.Feed(smoother, 202.5);
  smoother.ResetCarriers({{true, false, false}});
  pass.Feed(smoother, 203.5);
  EXPECT_EQ(smoother.SmoothingTime(Ca), 0);
  EXPECT_EQ(smoother.SmoothingTime(P2), 3);

  pass.Feed(smoother, 204.5, 30);
  EXPECT_EQ(smoother.SmoothingTime(P2), 0);
  EXPECT_NEAR(pass.Error(smoother, 204.5, P2), 30, 1e-6);
}

TEST(CaP1Calibrator, SeparatesTheReceiversBiasFromThoseOfTheSatellites) {
  constexpr double kSatelliteBiases[] = {0.4, -0.3, -0.1};
  CaP1Calibrator calibrator;
  for (int t = 0; t < 600; ++t) {
    const double time = (kSecondsPerWeek - 300 + t) % kSecondsPerWeek;
    calibrator.AddObservation(time, 2e7, 0, SvNumber(1));
    for (int i = 0; i < 3; ++i) calibrator.AddObservation(time, 2e7 + 2 + kSatelliteBiases[i], 2e7, SvNumber(i + 1));
    calibrator.AddObservation(time, 2e7 + 50, 2e7, SvNumber(1));
  }
  calibrator.CloseEpoch();
  EXPECT_NEAR(calibrator.ReceiverBias(), 2, 0.01);
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(calibrator.SatelliteBias(SvNumber(i + 1)), kSatelliteBiases[i], 0.01);
}

}  // namespace
}  // namespace plotvista::engine
