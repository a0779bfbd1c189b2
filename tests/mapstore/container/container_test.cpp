#include <gmock/gmock.h>

#include "mapstore/container/map_file.h"
#include "mapstore/map_store.h"
#include "tests/support/device/test_device.h"
#include "tests/support/maps/map_members.h"

namespace plotvista {
namespace {

using test::TextMember;

/// Two members in a table of three, typed in by hand.
Bytes HandTypedContainer() {
  return test::FromHex(
      "02000000 03000000"
      "6d6574610000000000 63666700000000 53000000 02000000"  // meta.cfg
      "524541444d45000000 00000000000000 50000000 03000000"  // README
      "737061726500000000 00000000000000 ffffffff ffffffff"  // spare: not counted
      "616263 5859");
}

std::optional<std::string> ContentOf(std::string_view member) {
  const std::optional<Bytes> content = MapFile(member).ReadAll();
  return content ? std::optional(std::string(AsText(*content))) : std::nullopt;
}

class Containers : public testing::Test {
 protected:
  bool Accepts(ByteSpan container) {
    test::WriteBytes(device_.PathOf("test.imi"), container);
    return CheckMapFile("TEST.IMI", Volume::Internal);
  }

  test::TestDevice device_;
  MapStore store_;
};

TEST_F(Containers, ReadsAHandTypedContainer) {
  ASSERT_TRUE(Accepts(HandTypedContainer()));
  EXPECT_TRUE(CheckMapFile("test.imi", Volume::Internal, "readme"));
  EXPECT_FALSE(CheckMapFile("test.imi", Volume::Internal, "spare"));
  EXPECT_FALSE(CheckMapFile("other.imi", Volume::Internal));

  Result<File> file = OpenFileOnVolume("test.imi", Volume::Internal);
  store_.containers.Set(ContainerSlot::Detail, MapContainer::Open(std::move(*file)));
  EXPECT_EQ(ContentOf("META.CFG"), "XY");
  EXPECT_EQ(ContentOf("readme"), "abc");
  EXPECT_EQ(ContentOf("meta"), std::nullopt);
  EXPECT_THAT(store_.containers.ContainerSizes(), testing::ElementsAre(85));
}

TEST_F(Containers, RefusesADamagedDirectory) {
  const struct {
    const char* fault;
    std::size_t offset;
    const char* bytes;
  } cases[] = {{"no members", 0, "00"},
               {"more members than entries", 0, "04"},
               {"negative count", 0, "ffffffff"},
               {"table beyond the file", 4, "04"},
               {"name without its end", 8, "616161616161616161"},
               {"extension without its end", 17, "61616161616161"},
               {"negative offset", 24, "ffffffff"},
               {"member beyond the file", 28, "03"}};
  for (const auto& [fault, offset, bytes] : cases) {
    Bytes container = HandTypedContainer();
    std::ranges::copy(test::FromHex(bytes), container.begin() + offset);
    EXPECT_FALSE(Accepts(container)) << fault;
  }
  const Bytes whole = HandTypedContainer();
  for (std::size_t size = 0; size < whole.size(); ++size) EXPECT_FALSE(Accepts(ByteSpan(whole).first(size))) << size;
}

TEST_F(Containers, HoldAtMost299MembersIn300Entries) {
  const auto withCounts = [](const char* counts) {
    Bytes container = test::FromHex(counts);
    container.resize(8000);
    return container;
  };
  EXPECT_TRUE(Accepts(withCounts("2b010000 2c010000")));
  EXPECT_FALSE(Accepts(withCounts("2c010000 2c010000")));
  EXPECT_FALSE(Accepts(withCounts("01000000 2d010000")));
}

TEST_F(Containers, PreferTheBaseMapsMember) {
  test::MountContainer({TextMember("both.txt", "base")});
  test::MountContainer({TextMember("both.txt", "detail"), TextMember("fullname.sixsix", "long")},
                       ContainerSlot::Detail);
  EXPECT_EQ(ContentOf("both.txt"), "base");
  EXPECT_EQ(ContentOf("fullname.sixsix"), "long");
  EXPECT_EQ(ContentOf("fullname.sixsixx"), std::nullopt);
}

TEST_F(Containers, ReadsStopAtTheMembersEnd) {
  test::MountContainer({TextMember("first", "12345"), TextMember("second", "67890")});
  Bytes buffer(4);
  const std::optional<MemberHandle> member = OpenMember("first");
  EXPECT_EQ(member->ReadMember(3, buffer), 2u);
  EXPECT_EQ(member->ReadMember(std::uint64_t(-1), buffer), 0u);
  EXPECT_EQ(member->ReadMember(0, buffer), 4u);

  MapFile file("first");
  EXPECT_FALSE(file.ReadAt(2, buffer));
  EXPECT_FALSE(file.ReadAt(1, buffer)) << "the error lasts";
  file.Close();
  ASSERT_TRUE(file.ReadAt(1, buffer));
  EXPECT_EQ(AsText(buffer), "2345");
}

TEST_F(Containers, AreListedByVolumeWithoutTheBaseMaps) {
  device_.InsertCard();
  for (const char* name : {"zone.imi", "basemap1.imi", "world.VXB"}) test::WriteText(device_.PathOf(name), "");
  for (const char* name : {"BaseMap.IMI", "alps.imi"}) test::WriteText(device_.PathOf(name, Volume::Card), "");
  const auto named = [](const char* name) { return testing::Field(&MapCatalogEntry::name, name); };
  const auto list = [](std::span<const MapCatalogEntry> entries) {
    return std::vector(entries.begin(), entries.end());
  };

  const MapCatalog& maps = store_.catalogs.ListDetailMaps();
  EXPECT_THAT(list(maps.Entries()), testing::ElementsAre(named("zone.imi"), named("alps.imi")));
  EXPECT_THAT(list(maps.RangeOf(Volume::Card).entries), testing::ElementsAre(named("alps.imi")));
  EXPECT_TRUE(maps.RangeOf(Volume::Card).narrowed);
  EXPECT_EQ(maps.RangeOf(Volume::Internal).entries.size(), 2u);
  EXPECT_FALSE(maps.RangeOf(Volume::Internal).narrowed);
  EXPECT_EQ(store_.catalogs.DefaultBaseMapName(), "BaseMap.IMI");
  EXPECT_THAT(list(store_.catalogs.ListBaseMaps().Entries()), testing::ElementsAre(named("world.VXB")));

  device_.RemoveCard();
  EXPECT_FALSE(store_.catalogs.ListDetailMaps().RangeOf(Volume::Card).narrowed);
  EXPECT_EQ(store_.catalogs.DefaultBaseMapName(), "basemap1.imi");
}

}  // namespace
}  // namespace plotvista
