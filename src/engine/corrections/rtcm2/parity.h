#pragma once

#include <cstdint>
#include <optional>

// The 30-bit word of RTCM 2.3, which is that of the GPS navigation message (IS-GPS-200): 24 data bits, inverted when
// the previous word ended with a 1, then 6 parity bits. Words are held in the low 30 bits, the first bit sent highest.

namespace plotvista::engine {

inline constexpr int kRtcm23WordBits = 30;
inline constexpr int kRtcm23DataBits = 24;
inline constexpr int kRtcm23ParityBits = kRtcm23WordBits - kRtcm23DataBits;

/// The parity bits for 24 upright data bits. Of `previousWord` only the last two bits count.
std::uint32_t Rtcm23Parity(std::uint32_t data, std::uint32_t previousWord);

/// The upright data bits of a received word; nothing when its parity is wrong.
std::optional<std::uint32_t> CheckParity(std::uint32_t word, std::uint32_t previousWord);

}  // namespace plotvista::engine
