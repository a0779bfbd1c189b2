#include <gtest/gtest.h>

#include "core/store/word_check.h"
#include "receiver/stores/built_in_almanac.h"
#include "receiver/stores/receiver_stores.h"
#include "receiver/stores/satellite_health.h"
#include "tests/support/core/test_core.h"

namespace plotvista {
namespace {

using namespace std::chrono_literals;

struct SatelliteStores : testing::Test, test::TestCore {
  void SaveAndRestart() {
    ASSERT_TRUE(SaveMemoryFile());
    stores.reset();
    ASSERT_TRUE(Restart());
    stores.emplace();
  }

  std::optional<ReceiverStores> stores{std::in_place};
};

AlmanacRecord Almanac(int health) {
  return *ToAlmanacRecord({.week = 2450, .health = health, .referenceTime = 8192, .inclination = 0.5, .sqrtA = 5153});
}

TEST_F(SatelliteStores, AlmanacsAreSavedAndADamagedOneFallsBackAlone) {
  for (const int prn : {0, 7, 8, 33}) StoreAlmanacRecord(Almanac(1), prn);
  Bytes region = ReadStoredRegion(Region::Almanac);
  ASSERT_EQ(region.size(), 1792U);
  ByteReader stored(ByteSpan(region).subspan(7 * 56, 56), ByteOrder::Little);
  EXPECT_EQ(stored.F64(), -7.2921151467e-5);
  EXPECT_EQ(stored.F32(), 8192);
  stored.Seek(16);
  EXPECT_EQ(stored.F32(), 5153.0F * 5153.0F);
  stored.Seek(24);
  EXPECT_EQ(stored.F32(), 1);
  stored.Seek(40);
  EXPECT_NEAR(stored.F32(), 1.4591e-4, 1e-8);  // Two orbits in a sidereal day
  EXPECT_EQ(stored.I16(), 2450);
  EXPECT_EQ(stored.I8(), 1);

  region[6 * 56 + 20] ^= 1;
  const MutableByteSpan absurd = MutableByteSpan(region).subspan(8 * 56, 56);
  ByteWriter(absurd.subspan(12), ByteOrder::Little).F32(1e30F);
  ByteWriter(absurd.subspan(48), ByteOrder::Little).U16(ComputeWordCheck(absurd.first(48)));
  WriteStoredRegion(Region::Almanac, region);
  SaveAndRestart();
  EXPECT_EQ(GetAlmanacRecord(8), Almanac(1));
  EXPECT_EQ(GetAlmanacRecord(7), BuiltInAlmanac(7));
  EXPECT_EQ(GetAlmanacRecord(9), BuiltInAlmanac(9));
  EXPECT_EQ(GetAlmanacRecord(32)->week, 1221);
  EXPECT_FALSE(GetAlmanacRecord(33));

  StoreAlmanacRecord(Almanac(63), 8);
  EXPECT_FALSE(GetAlmanacRecord(8));
}

TEST_F(SatelliteStores, AStoredUtcModelIsUsedOnlyWhileWhole) {
  Bytes block;
  ByteWriter out(block, ByteOrder::Little);
  out.F32(0.25F);
  out.F32(0);
  out.I16(19);
  out.I16(20);
  for (const int field : {0, 2450, 2450, 561610}) out.I32(field);
  out.U16(1);
  AppendWordCheck(block, 32);
  WriteStoredRegion(Region::UtcModelBlock, block);
  SaveAndRestart();
  SetGpsTimeBase(kStartTime);
  EXPECT_EQ(GetUtcMinusGps(), -19.25);
  Advance(10s);
  EXPECT_EQ(GetUtcMinusGps(), -20.25);

  block[8] ^= 1;
  WriteStoredRegion(Region::UtcModelBlock, block);
  SaveAndRestart();
  EXPECT_EQ(GetUtcMinusGps(), -18);
  EXPECT_TRUE(HasValidWordCheck(ReadStoredRegion(Region::UtcModelBlock), 30));
}

TEST_F(SatelliteStores, EveryEphemerisLastsTwoHoursFromAReferenceTimeInTheNextWeek) {
  for (std::uint8_t index = 0; index <= 32; ++index) {
    StoreEphemeris({.week = 2450, .timeOfWeek = 600000, .toe = 0, .prnIndex = index});
  }
  const std::pair<WeekTime, EphemerisState> ages[] = {
      {{2450, 600000}, EphemerisState::BeforeReferenceTime},
      {{2451, 7200}, EphemerisState::AfterReferenceTime},
      {{2451, 7201}, EphemerisState::None},
      {{2451, 0}, EphemerisState::None},
  };
  for (const auto& [now, state] : ages) {
    SetGpsTimeBase(now);
    for (int prn = 1; prn <= 32; ++prn) EXPECT_EQ(GetEphemerisState(prn), state) << prn << " at " << now.seconds;
  }
}

TEST_F(SatelliteStores, HealthComesFromTheEphemerisAndElseFromTheAlmanac) {
  const struct {
    int almanac;
    std::optional<std::int16_t> ephemeris;
    bool healthy;
  } cases[] = {{0, {}, true},    {23, {}, false}, {0x20, {}, false}, {0xFF, {}, false},
               {0x40, {}, true}, {23, 1, true},   {0, 23, false},    {0, 0x40, false}};
  int prn = 0;
  for (const auto& [almanac, ephemeris, healthy] : cases) {
    SnvMessage snv{.week = 2450, .timeOfWeek = 561600, .toe = 561600, .prnIndex = static_cast<std::uint8_t>(prn++)};
    snv.health = ephemeris.value_or(0);
    if (ephemeris) StoreEphemeris(snv);
    StoreAlmanacRecord(Almanac(almanac), prn);
    EXPECT_EQ(IsSatelliteHealthy(prn), healthy) << prn;
  }
  EXPECT_FALSE(IsSatelliteHealthy(33));
}

}  // namespace
}  // namespace plotvista
