#pragma once

#include <cstdint>

// A job's size is limited by a count of fixed charges, which is the same on every machine and never falls while the job
// is open. Opening charges for what the job holds, not for what edits have replaced, and logging charges at least as
// much for all that it adds. So logging stops in time for every job to be opened again.

namespace plotvista::job_memory {

inline constexpr std::uint64_t kLimit = 5'000'000;

inline constexpr int kFeatureType = 64;
inline constexpr int kGridFeatureType = 88;
inline constexpr int kMenuDefinition = 36;
inline constexpr int kNumericDefinition = 48;
inline constexpr int kTextDefinition = 28;
inline constexpr int kPoint = 12;
inline constexpr int kLinePart = 40;
inline constexpr int kAreaPart = 48;
inline constexpr int kMultiPart = 16;

/// For each place that a list has room for.
inline constexpr int kListSlot = 4;
inline constexpr int kIndexEntry = 12;
inline constexpr int kVertex = 8;

}  // namespace plotvista::job_memory
