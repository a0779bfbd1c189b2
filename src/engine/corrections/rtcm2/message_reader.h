#pragma once

#include <optional>

#include "base/bytes.h"
#include "engine/common/log/engine_log.h"
#include "engine/corrections/bits/bit_fields.h"
#include "engine/corrections/rtcm2/messages.h"

namespace plotvista::engine {

/// Decodes the bodies of RTCM 2.3 messages. SBAS measurements come ahead of their type 18 or 19 message in a type 59,
/// and wait here for it.
class Rtcm23MessageReader {
 public:
  explicit Rtcm23MessageReader(EngineLog log = {}) : log_(log) {}

  /// Whether the type is known and can have this length.
  static bool Accepts(const Rtcm23Header& header);

  /// `body` is the data bits of the message's words. Nothing for a body that cannot be of its type.
  std::optional<Rtcm23Message> Read(const Rtcm23Header& header, ByteSpan body);

 private:
  std::optional<Rtcm23Message> RunHandler(const Rtcm23Header& header, BitReader& in);
  std::optional<Rtcm23Message> ReadCarrierPhases(const Rtcm23Header& header, BitReader& in);
  std::optional<Rtcm23Message> ReadPseudoranges(const Rtcm23Header& header, BitReader& in);
  std::optional<Rtcm23Message> ReadProprietary(const Rtcm23Header& header, BitReader& in);

  /// A Z-count that no message has.
  static constexpr double kNoZCount = 7200;

  EngineLog log_;
  Rtcm23CarrierPhases sbasPhases_{.header = {.zCount = kNoZCount}};
  Rtcm23Pseudoranges sbasPseudoranges_{.header = {.zCount = kNoZCount}};
};

}  // namespace plotvista::engine
