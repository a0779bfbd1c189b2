#include "core/store/settings.h"

#include <gtest/gtest.h>

#include "base/checksums.h"
#include "core/store/word_check.h"

namespace plotvista {
namespace {

TEST(WordCheck, IsTheXorOfTheWordsPlusOne) {
  EXPECT_EQ(ComputeWordCheck({}), 1);
  EXPECT_EQ(ComputeWordCheck(Bytes{0x34, 0x12, 0xFF, 0x00}), 0x12CC);
  EXPECT_FALSE(HasValidWordCheck(Bytes(8), 6));
}

TEST(Settings, TheFactoryBlockIsPartOfTheFileFormat) {
  const Settings settings;
  const Bytes stored = settings.Encode();
  ASSERT_EQ(stored.size(), 1272);
  EXPECT_EQ(Crc24q(ByteSpan(stored).first(SettingsBlock::kSize)), 0xAFDD63);
}

TEST(Settings, EachKindOfValueComesBackAndLeavesItsNeighboursAlone) {
  Settings settings;
  WriteSettings(setting::LocalUtcOffset, -18000);
  WriteSettings(setting::RawDataInterval, 200);
  WriteSettings(setting::PdopLimit, 6.9F);
  WriteSettings(setting::ReceiverId, "TOO LONG");
  WriteSettings(setting::PageMask, {PageBit::Map, PageBit::Speed});
  WriteSettings(setting::DataPageFields[4], NavFieldKind::Eta);
  WriteSettings(setting::PoiVisibility(511), false);
  settings.CheckSettingsBlock(settings.Encode());

  EXPECT_EQ(ReadSettings(setting::LocalUtcOffset), -18000);
  EXPECT_EQ(ReadSettings(setting::RawDataInterval), 200);
  EXPECT_EQ(ReadSettings(setting::PdopLimit), 6.9F);
  EXPECT_EQ(ReadSettings(setting::ReceiverId), "TOO L");
  EXPECT_EQ(ReadSettings(Setting<int>{setting::ReceiverId.offset + setting::ReceiverId.width, 2}), 0);
  EXPECT_EQ(ReadSettings(setting::PageMask).ToBits(), 0x102);
  EXPECT_EQ(ReadSettings(setting::DataPageFields[4]), NavFieldKind::Eta);
  EXPECT_TRUE(ReadSettings(setting::PoiVisibility(510)));
  EXPECT_FALSE(ReadSettings(setting::PoiVisibility(511)));
  EXPECT_EQ(ReadSettings(setting::ActiveRoute), -1);
}

TEST(Settings, NothingOutOfRangeGetsInOrOut) {
  Settings settings;
  const Bytes factory = settings.Encode();
  WriteSettings(Setting<int>{SettingsBlock::kSize - 2, 4}, -1);
  WriteSettings(setting::PoiVisibility(512), true);
  EXPECT_EQ(settings.Encode(), factory);

  WriteSettings(setting::DistanceUnit, DistanceUnit{5});
  WriteSettings(setting::SecondaryDatum, -3);
  EXPECT_EQ(ReadSettings(setting::DistanceUnit), DistanceUnit::MilesFeet);
  EXPECT_EQ(ReadSettings(setting::SecondaryDatum), 1);
}

TEST(Settings, AnOverrideIsNeverSaved) {
  Settings settings;
  WriteSettings(setting::RasterMapName, "town.tif");
  OverrideSetting(setting::RasterMapName, "a");
  OverrideSetting(setting::RasterMapName, "");
  WriteSettings(setting::ZoomLevel, 7);
  EXPECT_EQ(ReadSettings(setting::RasterMapName), "");
  settings.CheckSettingsBlock(settings.Encode());
  EXPECT_EQ(ReadSettings(setting::RasterMapName), "town.tif");
  EXPECT_EQ(ReadSettings(setting::ZoomLevel), 7);
}

}  // namespace
}  // namespace plotvista
