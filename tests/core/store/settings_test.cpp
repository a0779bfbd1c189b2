#include "core/store/settings.h"

#include <gtest/gtest.h>

#include <map>
#include <regex>

#include "base/checksums.h"
#include "core/store/word_check.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"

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

/// The header is their only list.
TEST(Settings, NoTwoShareAByteOfTheBlock) {
  const std::regex field(R"((\w+)(?:\{| =\s+Choice\(| =\s+PageFields<(\d)>\()\s*0x([0-9A-F]+)(?:,\s+(\d+))?)");
  const std::string header = test::ReadText(test::SourcePath("src/core/store/setting_fields.h"));
  std::map<std::size_t, std::string> owners;
  for (std::size_t i = 0; i < setting::kPoiCategoryCount; ++i) owners[setting::PoiVisibility(i).offset] = "POIs";
  int count = 0;
  for (std::sregex_iterator match(header.begin(), header.end(), field), end; match != end; ++match, ++count) {
    const std::string name = (*match)[1];
    const std::size_t offset = std::stoul((*match)[3], nullptr, 16);
    const std::size_t width = (*match)[2].matched ? 4 * std::stoul((*match)[2]) : std::stoul((*match)[4]);
    EXPECT_LE(offset + width, SettingsBlock::kSize) << name;
    for (std::size_t i = offset; i < offset + width; ++i) {
      const auto [owner, isFree] = owners.emplace(i, name);
      ASSERT_TRUE(isFree) << name << " and " << owner->second;
    }
  }
  EXPECT_GT(count, 100);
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
