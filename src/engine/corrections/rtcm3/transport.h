#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>

#include "base/bytes.h"
#include "engine/common/log/engine_log.h"

namespace plotvista::engine {

/// The RTCM 3 frame: the preamble, 6 reserved bits, the body's length in 10 bits, the body, CRC-24Q.
struct RTCM30Transport {
  static constexpr std::uint8_t kPreamble = 0xD3;
  static constexpr std::size_t kHeaderSize = 3;
  static constexpr std::size_t kCrcSize = 3;
  static constexpr std::size_t kMaxBodySize = 1023;

  /// Frames `body` into `out` and returns the frame's size: 0 when the body is too long or `out` too short.
  static std::size_t PackMsg(ByteSpan body, MutableByteSpan out, EngineLog log = {});

  /// The frame that `bytes`, which start with a preamble, announce; nothing while some of it is missing.
  static std::optional<ByteSpan> FrameAt(ByteSpan bytes);
  static bool HasCorrectCrc(ByteSpan frame);
  static ByteSpan BodyOf(ByteSpan frame) { return frame.subspan(kHeaderSize, frame.size() - kHeaderSize - kCrcSize); }
};

}  // namespace plotvista::engine
