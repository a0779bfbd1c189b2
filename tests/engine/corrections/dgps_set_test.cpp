#include "engine/corrections/rtcm2/dgps_set.h"

#include <gtest/gtest.h>

namespace plotvista::engine {
namespace {

TEST(DgpsSet, NeedsAZCountWithinTheHourAndAKnownStationRange) {
  EXPECT_TRUE(IsSoundHeader({.type = 9, .stationId = 1023, .zCount = 3600, .length = 31}));
  EXPECT_FALSE(IsSoundHeader({.type = 9, .stationId = 1024, .zCount = 3600, .length = 31}));
  EXPECT_FALSE(IsSoundHeader({.type = 9, .stationId = 1023, .zCount = 3600.5, .length = 31}));
  EXPECT_FALSE(IsSoundHeader({.type = 9, .stationId = 1023, .zCount = 3600, .length = 0}));
}

}  // namespace
}  // namespace plotvista::engine
