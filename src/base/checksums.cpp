#include "base/checksums.h"

#include <array>
#include <functional>
#include <numeric>

namespace plotvista {
namespace {

template <int Width, std::uint32_t Polynomial>
std::uint32_t Crc(ByteSpan bytes) {
  constexpr std::uint32_t kMask = (1U << Width) - 1;
  static constexpr auto kTable = [] {
    std::array<std::uint32_t, 256> table{};
    for (std::uint32_t byte = 0; byte < table.size(); ++byte) {
      std::uint32_t crc = byte << (Width - 8);
      for (int bit = 0; bit < 8; ++bit) crc = (crc << 1 ^ (crc >> (Width - 1) ? Polynomial : 0)) & kMask;
      table[byte] = crc;
    }
    return table;
  }();

  std::uint32_t crc = 0;
  for (const std::uint8_t byte : bytes) crc = (crc << 8 & kMask) ^ kTable[crc >> (Width - 8) ^ byte];
  return crc;
}

}  // namespace

std::uint8_t XorBytes(ByteSpan bytes) {
  return std::accumulate(bytes.begin(), bytes.end(), std::uint8_t{0}, std::bit_xor<std::uint8_t>());
}

std::uint32_t SumBytes(ByteSpan bytes) { return std::accumulate(bytes.begin(), bytes.end(), std::uint32_t{0}); }

std::uint16_t WordSum16(ByteSpan bytes, ByteOrder order) {
  ByteReader reader(bytes, order);
  std::uint16_t sum = 0;
  while (reader.Remaining() >= 2) sum += reader.U16();
  return sum;
}

std::uint16_t Crc16(ByteSpan bytes) { return static_cast<std::uint16_t>(Crc<16, 0x1021>(bytes)); }

std::uint32_t Crc24q(ByteSpan bytes) { return Crc<24, 0x1864CFB>(bytes); }

}  // namespace plotvista
