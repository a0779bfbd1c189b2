#include <gmock/gmock.h>

#include "mapstore/map_store.h"
#include "mapstore/profile/profile_file.h"
#include "tests/support/device/test_device.h"
#include "tests/support/maps/test_maps.h"

namespace plotvista {
namespace {

/// Section "A" with the keys K = "hi" and N = "-7", scrambled by a script that shares no code with the reader.
constexpr std::string_view kCatalogue =
    "4d62725276746c6bcda83b63335376746c696d674d62725376746c696d674d62725376746c696d65"
    "4d6272533d746c696d674d62725376746c696d674d62725376746c696d674d623c5376746c696d67"
    "4d62725376746c696d674d62725376746c696d64250b727e4174";

/// The catalogue with one of its plain bytes changed from `was`, and a checksum that is right again.
Bytes Forged(std::size_t offset, std::uint8_t was, std::uint8_t value) {
  constexpr std::uint8_t kKeyAtChecksum[] = {'l' + 1, 'e' + 2, 'M', 'a' + 1};
  Bytes bytes = test::FromHex(kCatalogue);
  bytes[offset] ^= was ^ value;
  std::uint32_t sum = 0, change = value - was;
  for (std::size_t i = offset + 1; i < bytes.size(); ++i) change *= 3;
  for (int i = 0; i < 4; ++i) sum = sum << 8 | (bytes[8 + i] ^ kKeyAtChecksum[i]);
  for (int i = 0; i < 4; ++i) bytes[8 + i] = ((sum + change) >> (24 - 8 * i)) ^ kKeyAtChecksum[i];
  return bytes;
}

TEST(TextProfile, FindsWhatTheLineRulesAllow) {
  const std::pair<const char*, const char*> cases[] = {
      {"[A]\r\nK=1\r\n", "1"},
      {"[A]\rK =  1 2 \r", "1 2 "},
      {"[A]\r\nK=\r\n", ""},
      {"[A]\r\nK=1\r\nK=2\r\n", "1"},
      {"[A]\rK=\r", "default"},
      {"[A]\nK=1\n", "default"},
      {"[A]\r\nK=1", "default"},
      {"[a]\r\nK=1\r\n", "default"},
      {"[A]\r\n K=1\r\n;K=2\r\nKK=3\r\n", "default"},
      {"K=1\r\n[A]\r\n[B]\r\nK=2\r\n", "default"},
  };
  for (const auto& [text, value] : cases) {
    EXPECT_EQ(ProfileFile(DecodeTextProfile(text)).GetString("A", "K", "default"), value) << text;
  }
}

TEST(TextProfile, WalksOnFromTheLastKeyFound) {
  const ProfileFile profile(DecodeTextProfile("[A]\r1=a\r0=b\r1=c\r[B]\r2=d\r"));
  ProfileWalk walk(profile, "A");
  EXPECT_EQ(walk.GetNextString("0"), "b");
  EXPECT_EQ(walk.GetNextString("2"), "");
  EXPECT_EQ(walk.GetNextString("1"), "c");
  EXPECT_EQ(walk.GetNextString("0"), "");
}

TEST(CompiledProfile, ComesBeforeTheTextAndDoesNotFallBackToIt) {
  test::TestDevice device;
  MapStore store;
  test::Members members{test::ProfileMember("x.ini", "[A]\nK=text"),
                        test::ProfileMember("y.ini", "[A]\nK=text"),
                        {"x.dat", test::FromHex(kCatalogue)}};
  test::MountContainer(members);
  const ProfileFile compiled = ProfileFile::Open("x.ini").value();
  EXPECT_EQ(compiled.GetString("A", "K"), "hi");
  EXPECT_EQ(compiled.GetInt("A", "N", 3), -7);
  EXPECT_EQ(compiled.GetInt("A", "M", 3), 3);
  EXPECT_EQ(ProfileFile::Open("y.ini").value().GetString("A", "K"), "text");
  EXPECT_FALSE(ProfileFile::Open("z.ini"));
  EXPECT_FALSE(ProfileFile::Open("x"));

  members.back().content.back() ^= 1;
  test::MountContainer(members);
  EXPECT_FALSE(ProfileFile::Open("x.ini"));
}

TEST(CompiledProfile, RefusesWhatLeadsOutsideDespiteAGoodChecksum) {
  ASSERT_EQ(DecodeCompiledProfile(Forged(100, 'h', 'H')).value()[0].entries[0].value, "Hi");
  EXPECT_FALSE(DecodeCompiledProfile(Forged(0, 0, 0xFF))) << "section count";
  EXPECT_FALSE(DecodeCompiledProfile(Forged(7, 2, 3))) << "key count";
  EXPECT_FALSE(DecodeCompiledProfile(Forged(39, 2, 3))) << "keys of the section";
  EXPECT_FALSE(DecodeCompiledProfile(Forged(43, 0, 1))) << "first key";
  EXPECT_FALSE(DecodeCompiledProfile(Forged(99, 3, 6))) << "value offset";
  EXPECT_FALSE(DecodeCompiledProfile(Forged(105, 0, '!'))) << "last NUL";
}

TEST(FieldCursor, SplitsAtBlanksOnly) {
  FieldCursor fields(" 3  +7x a\tb -1.5e1 99999999999 first.elv,second");
  EXPECT_EQ(fields.NextInt(), 3);
  EXPECT_EQ(fields.NextInt(), 7);
  EXPECT_EQ(fields.ReadWord(), "a\tb");
  EXPECT_EQ(fields.NextDouble(), -15);
  EXPECT_EQ(fields.NextInt(), std::numeric_limits<int>::max());
  EXPECT_EQ(fields.CopyUntil(',', 5), "first");
  EXPECT_EQ(fields.NextToken(), "second");
  EXPECT_TRUE(fields.AtEnd());
  EXPECT_EQ(fields.NextInt(), 0);
}

}  // namespace
}  // namespace plotvista
