#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "jobs/format/job_container.h"

namespace plotvista {

struct LoadedJob {
  JobContainer container;
  /// Where more can be appended: the end of the last whole record. Nothing when there is damage with more behind it,
  /// which appending would either bury or destroy.
  std::optional<std::uint64_t> appendPosition;
  /// Features that keep what they had, as their last edit was interrupted. Other readers of the file take such an edit
  /// for the whole feature, until it is written anew.
  std::vector<FeatureId> interruptedEdits;
};

/// Replays a job or library file up to its end or its first bad record. Nothing for a file that has no valid header or
/// that is too large to be held.
std::optional<LoadedJob> ReadJob(ByteSpan file);

/// One value for each definition, of that definition's kind: from the records that `bytes` start with, else the
/// default.
AttributeValues ReadAttributeValues(ByteSpan bytes, std::span<const AttributeDef> definitions);

}  // namespace plotvista
