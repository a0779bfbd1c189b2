#include "core/store/word_check.h"

namespace plotvista {

std::uint16_t ComputeWordCheck(ByteSpan record) {
  ByteReader words(record, ByteOrder::Little);
  std::uint16_t check = 0;
  while (words.Remaining() >= 2) check ^= words.U16();
  return static_cast<std::uint16_t>(check + 1);
}

bool HasValidWordCheck(ByteSpan record, std::size_t checkOffset) {
  ByteReader reader(record, ByteOrder::Little);
  const ByteSpan covered = reader.Take(checkOffset);
  return reader.U16() == ComputeWordCheck(covered) && reader.Ok();
}

void AppendWordCheck(Bytes& record, std::size_t size) {
  ByteWriter(record, ByteOrder::Little).U16(ComputeWordCheck(record));
  record.resize(size);
}

}  // namespace plotvista
