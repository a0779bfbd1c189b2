#pragma once

#include <cstdint>
#include <map>

#include "base/bytes.h"

// The layout of MEMORY.DAT, little-endian: a magic word twice, the size of all before the first region, a directory of
// (id, offset, size) that ends with id 255, the regions back to back, and the count of saves in this run.

namespace plotvista {

/// The file also has six regions that nothing uses; they are carried along.
enum class Region : std::uint32_t {
  Almanac = 1,        ///< 32 records of 56 bytes
  UtcModelBlock = 2,  ///< 32 bytes
  Waypoints = 3,
  Routes = 4,
  Settings = 5,
  CurrentFix = 6,
  TrackLog = 12,
  LongNames = 14,
  UserDatums = 16,
  UserGrids = 18,
};

using Regions = std::map<Region, Bytes>;

/// A region that is missing is written as zeros.
Bytes EncodeMemoryFile(const Regions& regions, std::uint32_t saveCount);

/// The known regions that have the right size and lie wholly inside the file; none when the magic is wrong.
Regions DecodeMemoryFile(ByteSpan file);

}  // namespace plotvista
