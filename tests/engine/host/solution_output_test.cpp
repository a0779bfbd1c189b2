#include "engine/host/output/solution_output.h"

#include <gmock/gmock.h>

#include "base/angles.h"
#include "engine/orbits/geodesy/coordinates.h"

namespace plotvista::engine {
namespace {

// On the equator at 90 degrees east, north is +z, east is -x and up is +y.
const Matrix3 kAxes = ComputeRotation(0, kHalfPi);
const BaseStation kBase{{0, kWgs84SemiMajorAxis, 0}, 17};

RtkEpochResult FixedAt(WeekMs time) {
  return {.valid = true,
          .status = RtkStatus::Fixed,
          .time = time,
          .baseline = {-3, 1, 4},
          .positionCovariance = Matrix3::FromDiagonal({1e-4, 9e-4, 4e-4}),
          .ambiguityRatio = 12};
}

TEST(RtkRecord, IsInTheRoversHorizon) {
  RtkEpochResult result = FixedAt(1000);
  result.velocity = {1, 0.5, 1};
  result.contrastVector = {0, 0.25, 0};
  const SolutionRecord record = AssembleRtkRecord(result, kBase, kAxes);
  EXPECT_NEAR(record.altitude, 1.25, 1e-3);
  EXPECT_NEAR(record.baselineEast, 3, 1e-9);
  EXPECT_NEAR(record.baselineNorth, 4, 1e-9);
  EXPECT_NEAR(record.baselineUp, 1.25, 1e-9);
  EXPECT_NEAR(ToDegrees(record.courseOverGround), 315, 1e-9);
  EXPECT_NEAR(record.velU, 0.5, 1e-9);
  EXPECT_NEAR(record.posRmsE, 0.01, 1e-9);
  EXPECT_NEAR(record.posRmsN, 0.02, 1e-9);
  EXPECT_NEAR(record.posRmsV, 0.03, 1e-9);
  EXPECT_EQ(record.baseId, "0017");

  result.velocity = {0.01, 0, 0.01};
  EXPECT_EQ(AssembleRtkRecord(result, kBase, kAxes).courseOverGround, 0);
}

TEST(RtkRecord, IsFixedOnlyWithinTheLimitOfItsBaseline) {
  const std::tuple<double, double, bool> cases[] = {
      {15e3, 0.079, true}, {15e3, 0.09, false}, {50e3, 0.09, true}, {50e3, 0.096, false}, {500e3, 0.111, false}};
  for (const auto& [length, sigma, fixed] : cases) {
    RtkEpochResult result = FixedAt(1000);
    result.baseline = {length, 0, 0};
    result.positionCovariance = Matrix3::FromDiagonal({sigma * sigma, 0, 0});
    EXPECT_EQ(AssembleRtkRecord(result, kBase, kAxes).posSolIndicator == SolutionIndicator::RtkFixed, fixed) << length;
  }
}

TEST(RtkRecord, CountsEchoesOfTheCodesUntilTheyAverageOut) {
  RtkEpochResult result = FixedAt(1000);
  result.positionCovariance = {};
  result.dop.local = Matrix3::FromDiagonal({1, 1, 4});
  EXPECT_EQ(AssembleRtkRecord(result, kBase, kAxes).posRmsV, 0) << "a fix does not rest on codes";
  result.status = RtkStatus::Float;
  const std::tuple<double, double, double> cases[] = {{1, 0.1, 0.8}, {60, 0.1, 0.8}, {12000, 0.1, 0.08}, {1, 2, 2}};
  for (const auto& [seconds, residualRms, sigma] : cases) {
    result.codeSeconds = seconds;
    result.code.l1.rms = residualRms;
    EXPECT_NEAR(AssembleRtkRecord(result, kBase, kAxes).posRmsV, sigma, 1e-9) << seconds;
  }
}

TEST(RtkRecord, KeepsFourteenSatellitesWithTheirOwnResiduals) {
  RtkEpochResult result = FixedAt(1000);
  result.satellites = SvSet::Of(GnssSystem::Gps, 0x1FFFE);
  result.codeResiduals.satellites = {SvIndex(2), SvIndex(3)};
  result.codeResiduals.values.push_back(-0.0002);
  result.codeResiduals.values.push_back(-0.7);
  result.carrier.l1.rms = 0.003;
  result.code.l1.rms = 0.4;
  const SolutionRecord record = AssembleRtkRecord(result, kBase, kAxes);
  EXPECT_EQ(record.numSvUsed, 14);
  EXPECT_THAT(record.satellites, testing::ElementsAre(2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15));
  EXPECT_THAT(record.resid, testing::ElementsAre(0, 0.001, -0.7, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0.003, 0.4));
}

/// A rover that moves 1 m north in each second, from 5 s before the end of week 2450.
class Output : public testing::Test {
 protected:
  static WeekMs TimeOf(int second) { return ToWeekMs(second - 5); }

  void Filter(int second, bool continuous = true) {
    const WeekMs time = TimeOf(second);
    output_.OutputKfpSolution({.time = {second < 5 ? 2450 : 2451, ToSeconds(time)},
                               .solution = {.valid = true,
                                            .time = time,
                                            .position = kBase.position + Vector3{0, 0, 1.0 * second},
                                            .covariance = Matrix3::Identity(),
                                            .correctionType = type_},
                               .displacement = {continuous, TimeOf(second - 1), {0, 0, 1}, {}},
                               .localAxes = kAxes});
  }

  void Rtk(int second, bool valid = true) {
    output_.EmitRtk(valid ? FixedAt(TimeOf(second)) : RtkEpochResult{.time = TimeOf(second)}, kBase, kAxes);
  }

  /// A letter for each record: Autonomous, Differential, Sbas, Float or fiXed; in lower case for an empty one.
  std::string Delivered() {
    std::string letters;
    for (const SolutionRecord& record : std::exchange(records_, {})) {
      letters += (record.valid ? "ADSFX" : "adsfx")[static_cast<int>(record.posSolIndicator)];
    }
    return letters;
  }

  CorrectionType type_ = CorrectionType::Dgps;
  std::vector<SolutionRecord> records_;
  EngineSharedSettings shared_;
  std::unique_ptr<RawDataSource> source_ = std::make_unique<RawDataSource>(shared_);
  SolutionOutput output_{shared_, *source_, [this](const SolutionRecord& record) { records_.push_back(record); }};
};

TEST_F(Output, CarriesALateRtkSolutionForwardForAMinute) {
  for (int second = 0; second <= 3; ++second) Filter(second);
  Rtk(1);
  for (int second = 4; second <= 62; ++second) Filter(second);

  const SolutionRecord& carried = records_.at(8);
  EXPECT_EQ(carried.wn, 2451);
  EXPECT_EQ(carried.tow, 3);
  EXPECT_EQ(carried.leapSeconds, 18);
  EXPECT_DOUBLE_EQ(carried.baseCorrAge, 7);
  EXPECT_NEAR(carried.baselineNorth, 4 + 7, 1e-9);
  EXPECT_EQ(carried.ambigRatio, 12);
  EXPECT_EQ(Delivered(), "DDDD" + std::string(18, 'X') + std::string(40, 'F') + "D");
}

TEST_F(Output, ExtrapolatesOnlyOverKnownMovement) {
  for (int second = 0; second <= 10; ++second) Filter(second);
  Delivered();
  Rtk(0);
  Filter(11);
  EXPECT_EQ(Delivered(), "D") << "older than the ten sums";
  Rtk(12);
  Filter(12);
  EXPECT_EQ(records_.back().baseCorrAge, 0);
  EXPECT_EQ(Delivered(), "X") << "ahead of the filter";
  Filter(13, false);
  Rtk(12);
  Filter(14);
  Rtk(13);
  Filter(15);
  EXPECT_EQ(Delivered(), "DDX") << "the filter was reset";
}

TEST_F(Output, AFixOutlastsFloatResultsForFiveSecondsUnlessRtkStartsAfresh) {
  const auto play = [&](int first, bool restart) {
    for (int second = 0; second < 8; ++second) {
      RtkEpochResult result = FixedAt(TimeOf(first + second));
      result.epochCounter = restart && second > 0 ? second : 100 + second;
      if (second > 0) result.status = RtkStatus::Float;
      output_.EmitRtk(result, kBase, kAxes);
      Filter(first + second);
    }
    return Delivered();
  };
  EXPECT_EQ(play(0, false), "XXXXXXFF");
  EXPECT_EQ(play(8, true), "XFFFFFFF");
}

TEST_F(Output, AFloatSolutionGivesWayToADgpsPositionThatIsSurerOrVeryFar) {
  struct Case {
    double metresOff, sigma;
    CorrectionType type;
    const char* expected;
  };
  int second = 0;
  for (const auto& [metresOff, sigma, type, expected] :
       {Case{8, 3, CorrectionType::Dgps, "D"}, Case{8, 0.1, CorrectionType::Dgps, "F"},
        Case{40, 0.1, CorrectionType::Dgps, "D"}, Case{2, 3, CorrectionType::Dgps, "F"},
        Case{20, 3, CorrectionType::None, "F"}}) {
    type_ = type;
    second += 10;
    RtkEpochResult result = FixedAt(TimeOf(second));
    result.status = RtkStatus::Float;
    result.baseline = {metresOff, 0, 1.0 * second};
    result.positionCovariance = Matrix3::Identity() * (sigma * sigma);
    result.dop.local =
        Matrix3::Identity() * 100;  // Echoes make it less sure by metres, but no solution is chosen by that.
    output_.EmitRtk(result, kBase, kAxes);
    Filter(second);
    EXPECT_EQ(Delivered(), expected) << second;
  }
}

TEST_F(Output, WithoutFastOutputTheFilterFillsInAfterTenSeconds) {
  shared_.fastRtkOutput = false;
  Filter(5);  // At the start of the week, where "no RTK solution yet" must not pass for one of time 0.
  Rtk(5, false);
  Rtk(4);
  EXPECT_EQ(records_.back().wn, 2450);
  Rtk(5);
  EXPECT_EQ(Delivered(), "DXX");
  for (int second = 6; second <= 17; ++second) {
    Filter(second);
    Rtk(second, false);
  }
  EXPECT_EQ(Delivered(), std::string(10, 'f') + "DD");
}

TEST_F(Output, FollowsTheModes) {
  using enum PvtMode;
  const std::tuple<PvtMode, bool, UnifixMode, const char*> cases[] = {
      {RtkOnly, true, UnifixMode::Any, "fX"},         {RtkOnly, false, UnifixMode::Any, "Xf"},
      {FilterOnly, true, UnifixMode::Any, "SS"},      {FilterOnly, false, UnifixMode::SbasOnly, "SS"},
      {FilterOnly, true, UnifixMode::DgpsOnly, "dd"}, {Best, true, UnifixMode::Autonomous, "aX"}};
  type_ = CorrectionType::Sbas;
  int second = 0;
  for (const auto& [pvt, fast, unifix, expected] : cases) {
    shared_.pvtMode = pvt;
    shared_.fastRtkOutput = fast;
    shared_.unifixMode = unifix;
    second += 100;
    Filter(second);
    Rtk(second);
    Filter(second + 1);
    Rtk(second + 1, false);
    EXPECT_EQ(Delivered(), expected) << second;
  }
}

}  // namespace
}  // namespace plotvista::engine
