#include "engine/corrections/rtcm3/transport.h"

#include "base/checksums.h"

namespace plotvista::engine {

std::size_t RTCM30Transport::PackMsg(ByteSpan body, MutableByteSpan out, EngineLog log) {
  if (out.size() < kHeaderSize + body.size() + kCrcSize) return 0;
  if (body.size() > kMaxBodySize) {
    log.EngineLogRtcm("\tRTCM30Transport::PackMsg -> Too big buffer of data to pack\n");
    return 0;
  }
  ByteWriter frame(out, ByteOrder::Big);
  frame.U8(kPreamble);
  frame.U16(static_cast<std::uint16_t>(body.size()));
  frame.Append(body);
  frame.Unsigned(Crc24q(frame.Written()), kCrcSize);
  return frame.Size();
}

std::optional<ByteSpan> RTCM30Transport::FrameAt(ByteSpan bytes) {
  if (bytes.size() < kHeaderSize) return std::nullopt;
  const std::size_t bodySize = (bytes[1] << 8 | bytes[2]) & kMaxBodySize;
  const std::size_t size = kHeaderSize + bodySize + kCrcSize;
  return bytes.size() < size ? std::nullopt : std::optional(bytes.first(size));
}

// Taken over the bytes and their own CRC, the CRC is 0.
bool RTCM30Transport::HasCorrectCrc(ByteSpan frame) { return Crc24q(frame) == 0; }

}  // namespace plotvista::engine
