#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <optional>

#include "base/bounded_vector.h"
#include "engine/corrections/sbas/geo_slots.h"
#include "engine/corrections/sbas/igp_bands.h"
#include "engine/corrections/sbas/iono_grid.h"

// The SBAS messages that the engine uses (RTCA DO-229, appendix A), in metres and seconds.

namespace plotvista::engine {

/// All 250 bits of a message, the first one highest.
using SbasBits = std::array<std::uint8_t, 32>;

/// Type 1: the satellites to which later messages refer by their position, counted from 0.
struct SbasPrnMask {
  int iodp = 0;
  BoundedVector<std::uint8_t, 51> numbers;  ///< 1 to 32 are GPS PRNs.
};

/// Types 2 to 5, and the first half of type 24.
struct SbasFastBlock {
  int iodp = 0;
  int firstPosition = 0;
  BoundedVector<SbasFastRecord, 13> entries;
};

/// Either half of type 25, and the second half of type 24.
struct SbasLongTermHalf {
  struct Entry {
    int position = 0;  ///< -1: no satellite.
    SbasLongTermRecord record;
  };

  int iodp = 0;
  BoundedVector<Entry, 2> entries;
};

/// Type 18: the grid points of one band for which delays are sent.
struct SbasIgpMask {
  int band = 0;
  int iodi = 0;
  std::bitset<kIgpsPerBand> points;
};

/// Type 26.
struct SbasIonoBlock {
  int band = 0;
  int iodi = 0;
  int firstPosition = 0;                                ///< Among the points of the band's mask.
  std::array<std::optional<SbasGridDelay>, 15> delays;  ///< Nothing above 62 m, which includes "do not use".
};

/// All that one message holds; nothing for a type that is not used.
struct SbasContent {
  /// A type 0 filled with a test pattern. One with data is read as type 2.
  bool doNotUse = false;
  std::optional<SbasPrnMask> prnMask;
  std::optional<SbasFastBlock> fast;
  BoundedVector<SbasLongTermHalf, 2> longTerm;
  std::optional<SbasIgpMask> igpMask;
  std::optional<SbasIonoBlock> iono;
};

/// The receiver has checked the CRC. `received` stamps the records, and gives a long-term correction its day.
SbasContent ReadSbasMessage(const SbasBits& bits, SbasTime received);

}  // namespace plotvista::engine
