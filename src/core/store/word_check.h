#pragma once

#include <cstddef>
#include <cstdint>

#include "base/bytes.h"

namespace plotvista {

/// The check word of every stored record: the XOR of its little-endian 16-bit words, plus 1, so that a record of
/// nothing but zeros fails.
std::uint16_t ComputeWordCheck(ByteSpan record);

/// Whether the word at `checkOffset` is the check of the bytes before it.
bool HasValidWordCheck(ByteSpan record, std::size_t checkOffset);

/// Appends the check of all that `record` holds, then zeros up to `size` bytes.
void AppendWordCheck(Bytes& record, std::size_t size);

}  // namespace plotvista
