#include <gtest/gtest.h>

#include "mapstore/map_store.h"
#include "tests/support/device/test_device.h"
#include "tests/support/maps/map_members.h"
#include "tools/mkmap/encode/icon_set_encoder.h"

namespace plotvista {
namespace {

/// One icon of 2 x 3 pixels at 4 bits, typed in by hand. Its odd height makes each column two bytes.
Bytes HandTypedSet() {
  return test::FromHex(
      "00000000 00000000 00000000 00000000 00000000 00000000 00000000 00000000 01000000"
      "07000000 2c000000"
      "07000000 0000 0000 48000000 4c000000 00000000 0200 0300 00 04 0000"
      "12304560 fff00ff0");
}

const IconBitmap kHandTypedIcon{7, 2, 3, 4, {0x12, 0x30, 0x45, 0x60}, {0xFF, 0xF0, 0x0F, 0xF0}};

class Icons : public testing::Test {
 protected:
  static bool Open(Bytes set) {
    test::MountContainer({{"test.ics", std::move(set)}, test::TextMember("after", std::string(1000, 'x'))});
    return OpenIconSetFile(IconSetKind::Waypoints, "test.ics");
  }
  static std::optional<IconBitmap> Read(int position) { return ReadIconImage(IconSetKind::Waypoints, position); }

  test::TestDevice device_;
  MapStore store_;
};

TEST_F(Icons, ReaderAndWriterAgreeWithAHandTypedSet) {
  ASSERT_TRUE(Open(HandTypedSet()));
  EXPECT_EQ(Read(0), kHandTypedIcon);
  EXPECT_FALSE(Read(1));
  EXPECT_FALSE(Read(-1));
  EXPECT_FALSE(ReadIconImage(IconSetKind::BaseMap, 0));
  EXPECT_EQ(*mkmap::EncodeIconSet({&kHandTypedIcon, 1}), HandTypedSet());
  EXPECT_EQ(*mkmap::EncodeIconSet({}), Bytes(36));
}

TEST_F(Icons, OfEveryDepthReadBack) {
  const std::vector<IconBitmap> icons = {{1, 13, 13, 4, Bytes(91, 1)},
                                         {2, 9, 9, 1, Bytes(18, 2), Bytes(18, 3)},
                                         {3, 5, 5, 2, Bytes(10, 4)},
                                         {4, 16, 32, 8, Bytes(512, 5)}};
  ASSERT_TRUE(Open(*mkmap::EncodeIconSet(icons)));
  for (int i = 0; i < std::ssize(icons); ++i) EXPECT_EQ(Read(i), icons[i]);
}

TEST_F(Icons, ThatAreDamagedAreRefused) {
  const struct {
    const char* fault;
    std::size_t offset;
    const char* bytes;
    bool opens;
  } cases[] = {{"huge count", 32, "ffffff7f", false},
               {"negative count", 32, "ffffffff", false},
               {"descriptor outside", 40, "40", true},
               {"no image", 52, "ffffffff", true},
               {"image cut off", 52, "4e", true},
               {"negative sides", 64, "feff fdff", true},
               {"too large", 64, "2000 2800", true},
               {"depth 0", 69, "00", true},
               {"depth 3", 69, "03", true},
               {"depth 16", 69, "10", true}};
  for (const auto& [fault, offset, bytes, opens] : cases) {
    Bytes set = HandTypedSet();
    std::ranges::copy(test::FromHex(bytes), set.begin() + offset);
    EXPECT_EQ(Open(set), opens) << fault;
    EXPECT_FALSE(Read(0)) << fault;
  }
}

TEST_F(Icons, ComeFromAContainerThenTheCardThenTheInternalMemory) {
  const auto setWithId = [](int id) {
    IconBitmap icon = kHandTypedIcon;
    icon.id = id;
    return *mkmap::EncodeIconSet({&icon, 1});
  };
  const auto idFound = [] { return OpenIconSetFile(IconSetKind::Waypoints, "own.ics") ? Read(0)->id : 0; };
  device_.InsertCard();
  EXPECT_EQ(idFound(), 0);
  test::WriteBytes(device_.PathOf("own.ics"), setWithId(1));
  EXPECT_EQ(idFound(), 1);
  test::WriteBytes(device_.PathOf("own.ics", Volume::Card), setWithId(2));
  EXPECT_EQ(idFound(), 2);
  test::MountContainer({{"own.ics", setWithId(3)}});
  EXPECT_EQ(idFound(), 3);
}

}  // namespace
}  // namespace plotvista
