#include "engine/corrections/rtcm2/parity.h"

#include <array>
#include <bit>

namespace plotvista::engine {
namespace {

/// The terms of the six parity equations: the data bits in the top 24 bits, the previous word's last two at the bottom.
constexpr std::array<std::uint32_t, kRtcm23ParityBits> kParityTerms{0xEC7CD202, 0x763E6901, 0xBB1F3402,
                                                                    0x5D8F9A01, 0xAEC7CD01, 0x2DEA2702};
constexpr std::uint32_t kDataMask = (1u << kRtcm23DataBits) - 1;
constexpr std::uint32_t kParityMask = (1u << kRtcm23ParityBits) - 1;

}  // namespace

std::uint32_t Rtcm23Parity(std::uint32_t data, std::uint32_t previousWord) {
  const std::uint32_t bits = data << (32 - kRtcm23DataBits) | (previousWord & 0b11);
  std::uint32_t parity = 0;
  for (const std::uint32_t terms : kParityTerms) parity = parity << 1 | (std::popcount(bits & terms) & 1);
  return parity;
}

std::optional<std::uint32_t> CheckParity(std::uint32_t word, std::uint32_t previousWord) {
  const bool inverted = (previousWord & 1) != 0;
  const std::uint32_t data = (inverted ? ~word : word) >> kRtcm23ParityBits & kDataMask;
  if (Rtcm23Parity(data, previousWord) != (word & kParityMask)) return std::nullopt;
  return data;
}

}  // namespace plotvista::engine
