#pragma once

#include <array>
#include <filesystem>
#include <vector>

#include "base/bytes.h"
#include "base/result.h"
#include "tools/sky/instant.h"

namespace plotvista::sky {

struct SbasMessage {
  Instant time;                         ///< when it was received
  int prn = 0;                          ///< 120 to 138
  std::array<std::uint8_t, 32> bits{};  ///< 250, first bit highest

  int Type() const { return bits[1] >> 2; }
};

/// Completes preamble, type and data (the first 226 bits of `content`; zeros where it is shorter) with their CRC.
SbasMessage MakeSbasMessage(Instant time, int prn, ByteSpan content);

/// A log with one message to a line: "week seconds PRN type : " and 226 bits in hexadecimal. Sorted by time.
Result<std::vector<SbasMessage>> ReadSbasMessages(const std::filesystem::path& file);

}  // namespace plotvista::sky
