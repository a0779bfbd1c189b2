#include "base/bytes.h"

#include <gtest/gtest.h>

#include <array>

#include "base/checksums.h"

namespace plotvista {
namespace {

TEST(Bytes, FieldsHaveTheirPlaceInBothOrders) {
  const std::pair<ByteOrder, Bytes> cases[] = {
      {ByteOrder::Big, {0xFF, 0xFE, 0x3F, 0xC0, 0, 0, 1, 2, 3, 'a', 'b', 0, 0, 'c', 0}},
      {ByteOrder::Little, {0xFE, 0xFF, 0, 0, 0xC0, 0x3F, 3, 2, 1, 'a', 'b', 0, 0, 'c', 0}},
  };
  for (const auto& [order, expected] : cases) {
    Bytes bytes;
    ByteWriter writer(bytes, order);
    writer.I16(-2);
    writer.F32(1.5F);
    writer.Unsigned(0x010203, 3);
    writer.Text("ab", 4);
    writer.TerminatedText("c");
    EXPECT_EQ(bytes, expected);

    ByteReader reader(expected, order);
    EXPECT_EQ(reader.I16(), -2);
    EXPECT_EQ(reader.F32(), 1.5F);
    EXPECT_EQ(reader.Unsigned(3), 0x010203U);
    EXPECT_EQ(reader.Text(4), "ab");
    EXPECT_EQ(reader.TerminatedText(), "c");
    EXPECT_TRUE(reader.Ok());
  }
}

TEST(Bytes, RunningPastTheEndFailsForGood) {
  std::array<std::uint8_t, 3> buffer{1, 2, 3};
  ByteReader reader(buffer, ByteOrder::Big);
  EXPECT_EQ(reader.U32(), 0U);
  EXPECT_EQ(reader.U8(), 0);
  EXPECT_FALSE(reader.Ok());

  ByteReader unterminated(buffer, ByteOrder::Big);
  EXPECT_EQ(unterminated.TerminatedText(), "");
  EXPECT_FALSE(unterminated.Ok());

  ByteWriter writer(buffer, ByteOrder::Big);
  writer.U16(0x0A0B);
  writer.U16(0x0C0D);
  writer.U8(0x0E);
  EXPECT_FALSE(writer.Ok());
  EXPECT_EQ(buffer, (std::array<std::uint8_t, 3>{0x0A, 0x0B, 3}));
}

TEST(Checksums, GiveTheCataloguedCheckValues) {
  const ByteSpan digits = AsBytes("123456789");
  EXPECT_EQ(Crc16(digits), 0x31C3);
  EXPECT_EQ(Crc24q(digits), 0xCDE703U);
  EXPECT_EQ(WordSum16(digits, ByteOrder::Big), 0xD0D4);
}

}  // namespace
}  // namespace plotvista
