#include <gtest/gtest.h>

#include "engine/common/records/dgps_corrections.h"
#include "engine/common/records/rtk_epoch.h"

namespace plotvista::engine {
namespace {

TEST(SatelliteRecords, AreFoundBySatelliteAfterARemoval) {
  SatelliteRecords<BaseSatellite> records;
  for (int i = 95; i > 95 - kMaxEpochSatellites; --i) ASSERT_TRUE(records.Add({.sv = SvIndex(i), .issue = i}));
  EXPECT_FALSE(records.Add({.sv = SvIndex(0)}));
  records.Remove(SvIndex(90));
  EXPECT_FALSE(records.Add({.sv = SvIndex(95)}));
  EXPECT_EQ(records.Present().Count(), kMaxEpochSatellites - 1);
  for (const SvIndex sv : records.Present()) EXPECT_EQ(records[sv].issue, sv.Value());
}

TEST(RtkEpochQueue, KeepsOnlyTheNewestPair) {
  RtkEpochQueue queue;
  queue.Push({.baseId = 1});
  queue.Push({.baseId = 2});
  EXPECT_EQ(queue.Pop()->baseId, 2);
  EXPECT_EQ(queue.Pop(), nullptr);
}

DgpsCorrectionSet SetOf(double seconds, int station, int satellite, double metres) {
  DgpsCorrectionSet set{.time = {2450, seconds}, .stationId = station};
  set.corrections.push_back({SvNumber(satellite), metres});
  return set;
}

TEST(DgpsCorrections, FallBackFromBaseEpochsToType1ToType9AsTheyAge) {
  DgpsCorrections dgps;
  EXPECT_FALSE(dgps.GetDgpsCorrections({-1, 5}));
  dgps.SetReference({1, 2, 3}, 7);
  dgps.AddType1a(SetOf(0, 7, 1, 10));
  dgps.AddType1(SetOf(10, 8, 1, 20));
  dgps.AddType9(SetOf(20, 7, 1, 30));
  const struct {
    double seconds, metres, age;
    bool groupDelay, hasPosition;
  } cases[] = {{119, 10, 119, true, true}, {120, 20, 110, false, false}, {130, 30, 110, false, true}};
  for (const auto& c : cases) {
    const DgpsSelection selection = dgps.GetDgpsCorrections({2450, c.seconds}).value();
    EXPECT_EQ(selection.Find(SvNumber(1))->metres, c.metres);
    EXPECT_EQ(selection.age, c.age);
    EXPECT_EQ(selection.containsGroupDelay, c.groupDelay);
    EXPECT_EQ(selection.basePosition.has_value(), c.hasPosition);
  }
  EXPECT_FALSE(dgps.GetDgpsCorrections({2450, 140}));
}

TEST(DgpsCorrections, MergeTheLastFourType9SetsOfOneStation) {
  DgpsCorrections dgps;
  for (int second = 0; const int satellite : {1, 2, 3, 4, 3}) {
    ++second;
    dgps.AddType9(SetOf(second, 7, satellite, second));
  }
  const DgpsSelection merged = dgps.GetDgpsCorrections({2450, 6}).value();
  EXPECT_EQ(merged.Find(SvNumber(1)), nullptr);
  EXPECT_EQ(merged.Find(SvNumber(2))->metres, 2);
  EXPECT_EQ(merged.Find(SvNumber(3))->metres, 5);

  dgps.AddType9(SetOf(6, 8, 9, 0));
  EXPECT_EQ(dgps.GetDgpsCorrections({2450, 6})->corrections.size(), 1u);
}

}  // namespace
}  // namespace plotvista::engine
