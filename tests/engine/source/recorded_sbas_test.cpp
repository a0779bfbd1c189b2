#include <gtest/gtest.h>

#include "engine/orbits/atmosphere/troposphere.h"
#include "tests/support/engine_source/fed_source.h"
#include "tests/support/test_paths.h"

// Five minutes of two Japanese SBAS satellites, from the receiver's bytes to range corrections.

namespace plotvista::engine {
namespace {

/// Where the antenna stood for the first 200 s, to about 3 m.
constexpr Vector3 kAntenna{-3869304.5, 3436559.0, 3717357.5};

SbasRequest RequestFor(const RoverRawEpoch& epoch) {
  LocalFrame frame;
  frame.SetOrigin(kAntenna);
  SbasRequest request{epoch.time, frame.position};
  for (const RoverSatMeasurement& satellite : epoch.satellites) {
    const Vector3 toAntenna = kAntenna - satellite.state.position;
    request.satellites.push_back({ToSvIndex(satellite.number), satellite.state.issue,
                                  computeAzimuthElevation(frame.rotation, kAntenna, satellite.state.position),
                                  toAntenna / Norm(toAntenna)});
  }
  return request;
}

/// Measured less modelled range, without the ionosphere and the receiver's clock.
double Residual(const RawSignal& signal, const SatelliteState& state) {
  const double range = Distance(state.position, kAntenna);
  const DryWet zenith = StandardZenithDelays(EcefToLlh(kAntenna));
  const DryWet mapping = ChaoMappedTropo(state.position, kAntenna, range, TropoMappingAtCutoff());
  return (signal.travelTime + state.clockOffset - state.groupDelay) * kSpeedOfLight - range -
         SagnacTerm(state.position, kAntenna) - zenith.dry * mapping.dry - zenith.wet * mapping.wet;
}

struct CorrectedEpoch {
  RoverRawEpoch epoch;
  SbasRequest request;
  SbasCorrections corrections;
};

class RecordedSbas : public testing::Test {
 protected:
  void SetUp() override { REQUIRE_FIELD_DATA("gnss/sbas"); }

  void Play(SvSet allowed = {}) {
    fed.source->Configure({.kfp = {.allowedSbasSatellites = allowed}});
    const auto folder = test::FieldDataPath("gnss/sbas");
    const auto recording = sky::ReadRecording(folder / "rover.obs", folder / "nav.rnx", folder / "messages.sbs");
    ASSERT_TRUE(recording) << recording.Error().message;
    for (const sky::Epoch& recorded : recording->epochs) {
      fed.Feed(recorded, *recording);
      if (const std::optional<RoverRawEpoch> epoch = fed.Take()) {
        const SbasRequest request = RequestFor(*epoch);
        bySecond[std::lround(epoch->time.seconds)] = {*epoch, request,
                                                      fed.source->ComputeSbasCorrections(request).corrections};
      }
    }
  }

  test::FedSource fed;
  std::map<long, CorrectedEpoch> bySecond;
};

TEST_F(RecordedSbas, AgreesWithAnotherDecoder) {
  // In metres, from the trace of rnx2rtkp 2.4.3 at 06:06:33, when it followed PRN 137. Left out are two low satellites
  // whose grid squares are not fully monitored.
  struct Judged {
    int prn;
    Vector3 orbit;
    double clock;
    double fast;
    double slantDelay;
  };
  const Judged judged[] = {{5, {2.207, 1.870, -0.163}, -0.98, 0, 1.94},
                           {9, {0.988, 4.887, 0.387}, 0.70, -0.125, 1.93},
                           {18, {-0.191, 1.750, -1.382}, 1.40, -0.125, 2.02},
                           {22, {-0.222, 1.597, -3.069}, -1.54, -0.5, 1.67},
                           {30, {3.319, 2.229, -0.535}, -2.93, 0.125, 2.62}};
  Play({*SvIndex::FromSbasPrn(137)});
  const auto& [epoch, request, corrections] = bySecond.at(108393);
  for (const auto& [prn, orbit, clock, fast, slantDelay] : judged) {
    SCOPED_TRACE(prn);
    const auto satellite = std::ranges::find(request.satellites, SvIndex(prn - 1), &SbasSatelliteRequest::sv);
    const SbasCorrection& correction = corrections[satellite - request.satellites.begin()];
    EXPECT_EQ(correction.fast, fast);
    EXPECT_NEAR(correction.longTerm.value(), clock + Vec3Dot(orbit, satellite->lineOfSight), 0.02);
    EXPECT_NEAR(correction.ionosphere.value(), -slantDelay, 0.01);
  }
}

TEST_F(RecordedSbas, BringsThePositionNearerToTheTruth) {
  constexpr int kFirstWithAllMessages = 108210;
  constexpr int kLastStanding = 108290;
  Play();
  double squaresBefore = 0;
  double squaresAfter = 0;
  for (int second = kFirstWithAllMessages; second <= kLastStanding; ++second) {
    const auto& [epoch, request, corrections] = bySecond.at(second);
    LsmSolver before(4);
    LsmSolver after(4);
    for (std::size_t i = 0; i < corrections.size(); ++i) {
      const RoverSatMeasurement& satellite = epoch.satellites[i];
      const SbasCorrection& correction = corrections[i];
      if (satellite.elevationDegrees < 10) continue;
      ASSERT_TRUE(correction.fast && correction.longTerm && correction.ionosphere) << second;
      // Some long-term corrections are still for the ephemerides before those of the recording.
      const double sum = *correction.fast + (correction.recomputeOrbit ? 0 : *correction.longTerm) +
                         *correction.ionosphere + correction.interGeoBias;
      const auto [x, y, z] = request.satellites[i].lineOfSight;
      before.AddObservation({x, y, z, 1}, Residual(satellite.ca, satellite.state));
      after.AddObservation({x, y, z, 1}, Residual(satellite.ca, satellite.state) + sum);
    }
    const auto errorOf = [](const LsmSolver& solver) {
      const auto [x, y, z, clock] = solver.Solve().value().solution;
      return std::hypot(x, y, z);
    };
    squaresBefore += Square(errorOf(before));
    squaresAfter += Square(errorOf(after));
    EXPECT_LT(errorOf(after), 8) << second;
  }
  EXPECT_LT(squaresAfter, squaresBefore / 2);
}

}  // namespace
}  // namespace plotvista::engine
