#include "platform/threads/byte_ring.h"

#include <gtest/gtest.h>

#include <thread>

namespace plotvista {
namespace {

std::string Drain(ByteRing::Reader& reader) {
  std::array<std::uint8_t, 64> buffer{};
  return std::string(AsText(reader.Read(buffer)));
}

TEST(ByteRing, EachReaderLosesOnlyItsOwnOldestBytes) {
  ByteRing ring(8);
  ByteRing::Reader quick(ring);
  ByteRing::Reader slow(ring);
  EXPECT_FALSE(quick.Get());

  ring.Put(AsBytes("abcde"));
  EXPECT_EQ(quick.Get(), 'a');
  EXPECT_EQ(Drain(quick), "bcde");
  ring.Put(AsBytes("fghijklm"));
  EXPECT_EQ(Drain(quick), "fghijklm");
  EXPECT_EQ(Drain(slow), "fghijklm");

  ring.Put(AsBytes("0123456789ABCDEFGHIJ"));
  quick.Discard();
  EXPECT_TRUE(quick.Empty());
  EXPECT_EQ(Drain(slow), "CDEFGHIJ");
}

TEST(ByteRingThreads, AWaitEndsWithDataAStopOrItsTime) {
  ByteRing ring(8);
  ByteRing::Reader reader(ring);
  std::stop_source stop;
  const std::jthread writer([&] { ring.Put(AsBytes("x")); });
  ASSERT_TRUE(reader.Wait(stop.get_token()));
  EXPECT_EQ(reader.Get(), 'x');

  EXPECT_FALSE(reader.WaitFor(SystemClock(), Milliseconds(1)));
  const std::jthread stopper([&] { stop.request_stop(); });
  EXPECT_FALSE(reader.Wait(stop.get_token()));
}

}  // namespace
}  // namespace plotvista
