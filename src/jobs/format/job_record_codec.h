#pragma once

#include <optional>

#include "base/bytes.h"
#include "jobs/format/job_records.h"

// A record is its type byte, three zero bytes, its body, and the 16-bit sum of the body's bytes. Zero bytes between
// records are padding. All numbers are big-endian.

namespace plotvista {

inline constexpr ByteOrder kJobByteOrder = ByteOrder::Big;

void WriteJobRecord(JobRecord record, Bytes& out);

/// The next record of `file`, which `in` reads. Nothing at the end, and for a record that is cut short (the reader has
/// then failed), of an unknown type or damaged.
std::optional<JobRecord> ReadJobRecord(ByteReader& in, ByteSpan file);

}  // namespace plotvista
