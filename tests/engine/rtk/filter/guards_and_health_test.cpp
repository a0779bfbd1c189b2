#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/rtk/solution/health.h"
#include "engine/rtk/solution/solution_fill.h"
#include "engine/rtk/update/clock_guards.h"
#include "engine/rtk/update/fault_guards.h"

namespace plotvista::engine {
namespace {

using testing::ElementsAre;

SvSet Gps(std::uint32_t mask) { return SvSet::Of(GnssSystem::Gps, mask); }

TEST(ClockGuards, MostFrequentMillisecondWins) {
  const std::pair<std::vector<double>, int> cases[] = {
      {{1, 1, -1, -1}, 1}, {{0, 2}, 0}, {{-1, -1.2, 3}, -1}, {{21, 21, 20}, 20}, {{NAN, 1e300, 2}, 2}};
  for (auto [residuals, jump] : cases) {
    for (double& residual : residuals) residual *= 299792.458;
    EXPECT_EQ(correctMillisecondJumps(residuals), jump);
  }
}

TEST(ClockGuards, SteeringShiftsAnOutlierWithoutCountingIt) {
  std::vector<double> residuals = {99, 50100, 100, 101};
  const ClockOffset clock = clockStearing(residuals, {});
  EXPECT_THAT(residuals, ElementsAre(-1, 50000, 0, 1));
  EXPECT_EQ(clock.offset, 100);
  EXPECT_EQ(clock.variance, 1);
}

TEST(FaultGuards, ChiSquareTableHoldsThe99PercentQuantiles) {
  for (int freedom = 1; freedom <= 36; ++freedom) {
    const double a = freedom / 2.0;
    const double x = chiSquare99(freedom) / 2;
    double probability = 0;
    for (int n = 0; n < 200; ++n) probability += std::exp((a + n) * std::log(x) - x - std::lgamma(a + n + 1));
    EXPECT_NEAR(probability, 0.99, 3e-6) << freedom;
  }
  EXPECT_NEAR(chiSquare99(50), 58.619, 1e-5);
}

MeasurementBlock BlockOf(WeekMs time, const std::vector<double>& residuals, int freedom) {
  MeasurementBlock block{.epochTime = time, .degreesOfFreedom = freedom};
  for (const double residual : residuals) {
    const SvIndex sv(block.satellites.Count());
    block.satellites.Set(sv);
    block.rows.push_back({.sv = sv, .geometry = {0, 0, 0, 1}, .residual = residual, .variance = 1});
  }
  return block;
}

TEST(FaultGuards, PrefitMustLeaveThreeSatellites) {
  Arena<10> arena;
  PackedSymMatrix covariance(arena, kPosClockStates);
  covariance(3, 3) = 3;
  for (const auto& [suspects, left] : {std::pair{Gps(0), Gps(0b10101)}, {Gps(0b1), Gps(0)}}) {
    MeasurementBlock block = BlockOf(0, {5.9, 6.1, -5.9, NAN, 0}, 0);
    prefitGuard(block, covariance, suspects, ObservationType::Code1, {});
    EXPECT_EQ(block.satellites, left);
  }
}

TEST(SolutionHealth, FollowsTheResidualsAndInflatesThoseThatPersist) {
  const std::vector<double> residuals = {2, -2, 1, -1, 0, 0};
  const double factor = 0.96875 * 2 + 0.03125;
  for (const bool inflate : {false, true}) {
    HealthSection section(0.5, 10);
    for (int epoch = 1; epoch <= 6; ++epoch) {
      const double expected = std::min(factor * (inflate ? epoch : 1), 10.0);
      EXPECT_NEAR(section.UpdateSection(BlockOf(epoch * 1000, residuals, 5), inflate), expected, 1e-12);
    }
    EXPECT_EQ(section.UpdateSection(BlockOf(36000, residuals, 5), inflate), 0) << "it starts again after 30 s";
  }
}

TEST(SolutionHealth, WeighsTheKindsThatTheStatusRestsOn) {
  Arena<FilterStateSpace::kStorage> arena;
  RtkFilter filter(arena, {});
  filter.lastEpochTime = 5000;
  filter.codeBlocks.l1 = BlockOf(5000, {99, 99, 99}, 1);
  filter.carrierBlocks.l1 = BlockOf(5000, {0}, 4);
  filter.carrierBlocks.l2 = BlockOf(4000, {99}, 1);
  for (const auto& [status, factor] : {std::pair{RtkStatus::None, 1.0},
                                       {RtkStatus::Code, 20},
                                       {RtkStatus::Float, 60.5 / 4},
                                       {RtkStatus::Fixed, 0.5}}) {
    HealthMonitor monitor;
    EXPECT_EQ(solutionHealth(filter, monitor, status, true), factor);
  }

  UpdateStatistics statistics;
  fillResidualStatistics(filter, statistics);
  EXPECT_NEAR(statistics.code.l1.statistic, 99 * std::sqrt(3) * kL1Wavelength, 1e-12);
  EXPECT_EQ(statistics.carrier.l2.statistic, 0);
}

TEST(SolutionStatus, CountsFixedPartialAndFloatSatellites) {
  EXPECT_EQ(classifySolution({Gps(1), {}}, {}, Gps(1), 1), RtkStatus::Fixed);
  EXPECT_EQ(classifySolution({Gps(7), {}}, {}, Gps(7), 2), RtkStatus::None);
  EXPECT_EQ(classifySolution({Gps(7), {}}, {}, Gps(15), 2), RtkStatus::Code);
  EXPECT_EQ(classifySolution({Gps(7), {}}, {{}, Gps(8)}, Gps(15), 2), RtkStatus::Float);
  EXPECT_EQ(classifySolution({Gps(15), {}}, {{}, Gps(8)}, Gps(15), 2), RtkStatus::PartiallyFixed);
}

TEST(EpochInterval, PassesOverTheFirstEpochGapsAndTheEndOfTheWeek) {
  EpochInterval interval;
  interval.updateEpochInterval(604500000);
  EXPECT_EQ(interval.meanEpochInterval(), 1);
  for (const WeekMs time : {604530000, 604770000, 0, 10000}) interval.updateEpochInterval(time);
  EXPECT_EQ(interval.meanEpochInterval(), 20);

  EpochInterval everySecond;
  for (const WeekMs time : {1000, 2000, 3000, 93000, 94000}) everySecond.updateEpochInterval(time);
  EXPECT_EQ(everySecond.meanEpochInterval(), 1);
}

}  // namespace
}  // namespace plotvista::engine
