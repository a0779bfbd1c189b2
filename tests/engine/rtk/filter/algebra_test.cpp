// The sparse, in-place steps of the filter against the textbook's dense ones, on a filter with every kind of state.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "engine/orbits/geodesy/coordinates.h"
#include "engine/rtk/filter/time_update.h"
#include "engine/rtk/update/measurement_update.h"

namespace plotvista::engine {
namespace {

struct Dense {
  Dense(int rowCount, int columnCount) : rows(rowCount), columns(columnCount), values(rows * columns) {}

  double& operator()(int r, int c) { return values[r * columns + c]; }
  double operator()(int r, int c) const { return values[r * columns + c]; }

  template <typename Element>
  static Dense Of(int rowCount, int columnCount, Element element) {
    Dense m(rowCount, columnCount);
    for (int i = 0; i < rowCount * columnCount; ++i) m.values[i] = element(i / columnCount, i % columnCount);
    return m;
  }
  static Dense Identity(int n) {
    return Of(n, n, [](int r, int c) { return r == c ? 1.0 : 0.0; });
  }
  Dense T() const {
    return Of(columns, rows, [&](int r, int c) { return (*this)(c, r); });
  }
  Dense operator+(const Dense& m) const {
    return Of(rows, columns, [&](int r, int c) { return (*this)(r, c) + m(r, c); });
  }
  Dense operator-(const Dense& m) const {
    return Of(rows, columns, [&](int r, int c) { return (*this)(r, c) - m(r, c); });
  }
  Dense operator*(const Dense& m) const {
    return Of(rows, m.columns, [&](int r, int c) {
      double sum = 0;
      for (int k = 0; k < columns; ++k) sum += (*this)(r, k) * m(k, c);
      return sum;
    });
  }

  int rows;
  int columns;
  std::vector<double> values;
};

// The states, counted by hand.
enum State : int {
  kN1Sv2,
  kN1Sv5,
  kN1Sv70,
  kN2Sv2,
  kN2Sv70,
  kCommonL2Glo,
  kCommonL2Gps,
  kCommonL1Glo,
  kCommonL1Gps,
  kIono,
  kCodeBias = kIono + 6,
  kPhaseCenter,
  kTropo,
  kX,
  kClock = kX + 3,
  kVx,
  kClockRate = kVx + 3,
  kStates
};

struct Satellite {
  int index;
  int l1State;
  int l2State;
  double commonFactor;
  double gamma;
};

constexpr double kGpsGamma = 1.6469444444444448;
constexpr double kGloGamma = 1.6530612244897962;
constexpr double kCycles = 5.2550354685707275;
constexpr double kSv66Frequency = (2848 - 4) * 562500.0;
constexpr Satellite kSatellites[] = {
    {2, kN1Sv2, kN2Sv2, 1, kGpsGamma},
    {5, kN1Sv5, kCommonL2Gps, 1, kGpsGamma},
    {9, kCommonL1Gps, kCommonL2Gps, 1, kGpsGamma},
    {12, kCommonL1Gps, kCommonL2Gps, 1, kGpsGamma},
    {66, kCommonL1Glo, kCommonL2Glo, 1.602e9 / kSv66Frequency, kGloGamma},
    {70, kN1Sv70, kN2Sv70, 1, kGloGamma},
};
constexpr WeekMs kTime = 604799000;

SvSet Svs(std::initializer_list<int> indexes) {
  SvSet set;
  for (const int index : indexes) set.Set(SvIndex(index));
  return set;
}

class FilterAlgebra : public testing::Test {
 protected:
  FilterAlgebra() {
    filter.tuning.kinematicModel = DynamicsModel::Walking;
    filter.tuning.clockModel = 3;
    filter.tuning.phaseCenterEstimation = true;
    filter.tuning.troposphereSigma = 0.3;
    filter.glonassChannels.SetChannel(SvIndex(66), -4);
    filter.scales.ionoWeight.Fill(0.25F);
    filter.codeBiasAge.Open();
    filter.phaseCenterAge.Open();
    filter.lastEpochTime = kTime;
    filter.fixed = {Svs({9, 12, 66, 67}), Svs({5, 9, 12, 66, 67})};
    filter.states.layout = {.ambiguities = {Svs({2, 5, 70}), Svs({2, 70})},
                            .hasCommon = {{true, true, true, true}},
                            .ionoStates = Svs({2, 5, 9, 12, 66, 70}),
                            .hasCodeDrift = true,
                            .hasPhaseCenter = true,
                            .hasTroposphere = true,
                            .hasVelocity = true,
                            .hasClockVelocity = true};

    x = Dense::Of(kStates, 1, [&](int r, int) { return Random() * (r >= kX && r < kClock ? 20000 : 5); });
    const Dense root = Dense::Of(kStates, kStates, [&](int, int) { return Random(); });
    p = root * root.T();
    filter.states.stateValues.Assign(x.values);
    filter.states.covariance.Assign(kStates, [&](int r, int c) { return p(r, c); });
  }

  double Random() { return std::uniform_real_distribution(-1.0, 1.0)(random); }

  void ExpectFilterIsReference() {
    ASSERT_EQ(filter.states.layout.Dimension(), x.rows);
    ASSERT_EQ(filter.states.covariance.Dimension(), x.rows);
    for (int r = 0; r < x.rows; ++r) {
      ASSERT_NEAR(filter.states.stateValues[r], x(r, 0), 1e-9) << "state " << r;
      for (int c = 0; c <= r; ++c) ASSERT_NEAR(filter.states.covariance(r, c), p(r, c), 1e-9) << r << ", " << c;
    }
  }

  struct Equation {
    Dense h;
    double observed;
  };

  Dense RowFor(int rank, Band band, bool carrier, const Observation& observation) const {
    const Satellite& satellite = kSatellites[rank];
    const auto factorOf = [&](int state) { return state >= kCommonL2Glo ? satellite.commonFactor : 1; };
    Dense h(1, kStates);
    for (int axis = 0; axis < 3; ++axis) h(0, kX + axis) = observation.lineOfSight[axis];
    h(0, kClock) = observation.clock;
    h(0, kTropo) = observation.tropoMapping;
    if (!carrier) {
      h(0, kIono + rank) = band == Band::L1 ? 1 : satellite.gamma;
      h(0, kCodeBias) = band == Band::L2;
    } else if (band == Band::L1) {
      h(0, satellite.l1State) = factorOf(satellite.l1State);
      h(0, kIono + rank) = -1;
    } else {
      h(0, satellite.l1State) = -observation.alpha * factorOf(satellite.l1State);
      h(0, satellite.l2State) = factorOf(satellite.l2State);
      h(0, kIono + rank) = observation.alpha - satellite.gamma;
      h(0, kPhaseCenter) = 0.25;
    }
    return h;
  }

  /// Observations close to the filter's prediction, but for the `faulty` one. The reference takes the sound ones, one
  /// after the other.
  ObservationBatch Observe(Band band, bool carrier, int faulty, std::vector<Equation>& equations) {
    ObservationBatch batch{.time = kTime};
    const Dense prior = x;
    for (int rank = 0; rank < std::ssize(kSatellites); ++rank) {
      Observation observation{.sv = SvIndex(kSatellites[rank].index),
                              .variance = 0.5 + 0.1 * rank,
                              .lineOfSight = {Random(), Random(), Random()},
                              .tropoMapping = 2 + Random(),
                              .alpha = carrier && band == Band::L2 ? 0.3 : 0};
      const Dense h = RowFor(rank, band, carrier, observation);
      const double observed = (h * prior)(0, 0) + 0.3 * Random() + (rank == faulty ? 14 : 0);
      observation.value = (observed - (h * linearisation)(0, 0)) / (carrier ? 1 : kCycles);
      batch.observations.push_back(observation);
      if (rank == faulty) continue;

      const Dense weight =
          Dense::Of(1, 1, [&](int, int) { return 1 / ((h * p * h.T())(0, 0) + observation.variance); });
      const Dense gain = p * h.T() * weight;
      x = x + gain * Dense::Of(1, 1, [&](int, int) { return observed - (h * x)(0, 0); });
      p = p - gain * (h * p);
      equations.push_back({h, observed});
    }
    return batch;
  }

  void RunAllUpdates(int faultyCarrier) {
    for (int state = kX; state <= kClock; ++state) linearisation(state, 0) = x(state, 0);
    std::vector<Equation> equations;
    EXPECT_EQ(updateCodeCA(filter, Observe(Band::L1, false, -1, equations)).accepted, 6);
    EXPECT_EQ(updateCarrierL1(filter, Observe(Band::L1, true, faultyCarrier, equations)).accepted,
              faultyCarrier < 0 ? 6 : 5);
    EXPECT_EQ(updateCodeP(filter, Observe(Band::L2, false, -1, equations)).accepted, 6);
    EXPECT_EQ(updateCarrierL2(filter, Observe(Band::L2, true, -1, equations)).accepted, 6);
    ExpectFilterIsReference();

    // Every block holds its residuals against the final state.
    auto equation = equations.begin();
    for (const auto* block :
         {&filter.codeBlocks.l1, &filter.carrierBlocks.l1, &filter.codeBlocks.l2, &filter.carrierBlocks.l2}) {
      for (const DesignRow& row : block->rows) {
        EXPECT_NEAR(row.residual, equation->observed - (equation->h * x)(0, 0), 1e-9);
        ++equation;
      }
    }
    EXPECT_EQ(arena.Used(), FilterStateSpace::kStorage);
  }

  std::mt19937 random{7};
  Arena<10000> arena;
  RtkFilter filter{arena, {}};
  Dense x{kStates, 1};
  Dense p{kStates, kStates};
  Dense linearisation{kStates, 1};
};

TEST_F(FilterAlgebra, FourUpdatesEqualDenseKalmanSteps) { RunAllUpdates(-1); }

TEST_F(FilterAlgebra, JosephFormGivesTheSame) {
  filter.tuning.josephUpdate = true;
  RunAllUpdates(-1);
}

TEST_F(FilterAlgebra, IsolatedFaultLeavesTheUpdateOfTheOthers) {
  RunAllUpdates(2);
  EXPECT_EQ(filter.carrierBlocks.l1.satellites, Svs({2, 5, 12, 66, 70}));
  EXPECT_EQ(filter.carrierBlocks.l1.degreesOfFreedom, 1) << "it was the post-fit test that found it";
  EXPECT_EQ(filter.skipCounts.l1.counts[SvIndex(9)], 1);
}

TEST_F(FilterAlgebra, TimeUpdateEqualsDenseProjectionAcrossTheEndOfTheWeek) {
  constexpr double kDt = 4;
  constexpr double kNoiseDt = 2;
  filter.tuning.ambiguityDrift = 0.05;
  filter.tuning.gloCommonAmbiguityDrift = 0.25;
  filter.tuning.codeBiasDrift = 0.01;
  filter.tuning.phaseCenterDrift = 0.02;
  filter.fixAges.ages[SvIndex(2)] = 96000;
  const Matrix3 axes = ComputeRotation(0.8, -2);
  Dense f = Dense::Identity(kStates);
  Dense q(kStates, kStates);

  const auto share = [&](std::initializer_list<int> states, double variance) {
    for (const int a : states) {
      for (const int b : states) q(a, b) += variance;
    }
  };
  for (int state = 0; state < kIono; ++state) q(state, state) = Square(0.05 * kNoiseDt);
  share({kN1Sv2, kN1Sv5, kN1Sv70, kCommonL1Glo, kCommonL1Gps}, 100);
  share({kN2Sv2, kN2Sv70, kCommonL2Glo, kCommonL2Gps}, 100);
  share({kN1Sv70, kCommonL1Glo}, 0.25);
  share({kN2Sv70, kCommonL2Glo}, 0.25);
  share({kN1Sv5}, 4 * kNoiseDt);
  share({kN2Sv70}, 0.25);
  share({kCodeBias}, Square(0.01 * kNoiseDt * kCycles));
  share({kPhaseCenter}, Square(0.02 * kNoiseDt * kCycles));

  const auto fade = [&](int state, double tau, double variance) {
    f(state, state) = std::exp(-kNoiseDt / tau);
    q(state, state) = (1 - Square(f(state, state))) * variance;
  };
  const double ionoVariance = Square(3e-6 * std::hypot(x(kX, 0), x(kX + 1, 0), x(kX + 2, 0))) + 2.7615397775936364e-5;
  const double taus[] = {150, 1, 250, 250, 250, 1};  // Fixed 100 s ago; on one band only; on both; never.
  for (int rank = 0; rank < 6; ++rank) fade(kIono + rank, taus[rank], ionoVariance);
  fade(kTropo, 10, 0.09);

  const auto accelerate = [&](int a, int b, double variance) {
    constexpr int kToRate = kVx - kX;
    f(a, a + kToRate) = kDt;
    q(a, b) = variance * std::pow(kDt, 4) / 3;
    q(a, b + kToRate) = q(a + kToRate, b) = variance * std::pow(kDt, 3) / 2;
    q(a + kToRate, b + kToRate) = variance * kDt * kDt;
  };
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      const double walking = axes(i, 0) * axes(j, 0) + axes(i, 1) * axes(j, 1) + 0.25 * axes(i, 2) * axes(j, 2);
      accelerate(kX + i, kX + j, walking * Square(kCycles));
    }
  }
  accelerate(kClock, kClock, Square(0.5 * kCycles));
  x = f * x;
  p = f * p * f.T() + q;

  const auto projection =
      timeUpdate(filter, axes, 3000, {.warnings = {Svs({5}), {}}, .slipWarnings = {Svs({5}), Svs({70})}});
  ASSERT_TRUE(projection);
  ExpectFilterIsReference();
  EXPECT_NEAR(projection->predicted.baseline.y, x(kX + 1, 0) / kCycles, 1e-9);
}

TEST_F(FilterAlgebra, ReleasedAmbiguityIsCommonStatePlusInteger) {
  filter.fixedValues.l1[SvIndex(9)] = 17;
  filter.fixedValues.l2[SvIndex(5)] = -60;
  filter.fixedValues.l2[SvIndex(66)] = 7;
  filter.fixed.l2.Reset(SvIndex(67));
  refloatFixedAmbiguities(filter, {Svs({2, 9}), Svs({5, 66})});

  // Three states come, and the L2 GLONASS common state goes with its last satellite.
  std::vector<int> sources = {kN1Sv2, kN1Sv5, kCommonL1Gps, kN1Sv70, kN2Sv2, kCommonL2Gps, kCommonL2Glo, kN2Sv70};
  for (int state = kCommonL2Gps; state < kStates; ++state) sources.push_back(state);
  const Dense t = Dense::Of(kStates + 2, kStates, [&](int r, int c) { return sources[r] == c ? 1.0 : 0.0; });
  x = t * x;
  p = t * p * t.T();
  x(2, 0) += 17;
  x(5, 0) -= 77;
  x(6, 0) = (x(6, 0) * 1.602e9 + 9 * 1.57542e9) / kSv66Frequency;
  for (const int state : {2, 5, 6}) p(state, state) += 1e-4;
  ExpectFilterIsReference();
}

TEST_F(FilterAlgebra, PartialResetKeepsTheOtherStates) {
  resetFilter(filter, {ResetPart::L1Ambiguities, ResetPart::Biases});
  std::vector<int> kept = {kN2Sv2, kN2Sv70, kCommonL2Glo, kCommonL2Gps};
  for (int state = kIono; state < kStates; ++state) {
    if (state != kCodeBias && state != kPhaseCenter) kept.push_back(state);
  }
  const Dense t =
      Dense::Of(static_cast<int>(kept.size()), kStates, [&](int r, int c) { return kept[r] == c ? 1.0 : 0.0; });
  x = t * x;
  p = t * p * t.T();
  ExpectFilterIsReference();
}

TEST_F(FilterAlgebra, FullSpaceRefusesFurtherStates) {
  for (const Band band : kBands) {
    for (const SvIndex sv : SvSet::All()) insertAmbiguityState(filter.states, band, sv, 1, 1);
  }
  addIonoState(filter.states, SvIndex(30), 1);
  EXPECT_EQ(filter.states.layout.Dimension(), kMaxStates);
  EXPECT_EQ(filter.states.stateValues.size(), kMaxStates);
  EXPECT_EQ(readBaselineStates(filter.states).x, x(kX, 0));
}

}  // namespace
}  // namespace plotvista::engine
