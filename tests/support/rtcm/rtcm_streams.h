#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "engine/corrections/rtcm2/messages.h"
#include "engine/corrections/rtcm3/message_writer.h"
#include "engine/corrections/rtcm3/transport.h"

// Correction streams made to order.

namespace plotvista::test {

struct BitField {
  std::int64_t value;
  int bits;
};
using BitFields = std::vector<BitField>;

BitFields operator+(BitFields a, const BitFields& b);
BitFields TextFields(std::string_view text);
/// The fields one after another, with zero bits up to the end of the last byte.
Bytes PackFields(const BitFields& fields);

/// The parts one after another.
Bytes Join(const std::vector<Bytes>& parts);

Bytes Rtcm3Frame(ByteSpan body);
inline Bytes Rtcm3Frame(const BitFields& body) { return Rtcm3Frame(PackFields(body)); }

/// `message` is one of 1001 to 1008.
template <typename Message>
Bytes Rtcm3FrameOf(const Message& message) {
  std::array<std::uint8_t, engine::RTCM30Transport::kMaxBodySize> buffer{};
  engine::BitWriter body(buffer);
  engine::WriteRtcm3Message(body, message);
  return Rtcm3Frame(body.Written());
}

/// Builds an RTCM 2.3 stream.
class Rtcm23Encoder {
 public:
  /// Appends a message, its last word filled up. The header's length is taken from the body.
  void Add(const engine::Rtcm23Header& header, const BitFields& body);
  /// Appends zero bits, which moves what follows off the byte boundary.
  void AddIdleBits(int count);

  /// The stream so far, six bits to a byte; `inverted` turns every one of them over.
  Bytes Stream(bool inverted = false) const;
  /// What has been added since the last call. Bits that do not fill a byte wait for the next.
  Bytes TakeStream();

  /// One satellite of type 1, 2 or 9; both corrections in steps of the fine scale.
  static BitFields Correction(int prn, int pseudorangeSteps, int rangeRateSteps, int issue);
  /// The first word of types 18 to 21.
  static BitFields MeasurementTime(int microseconds, int frequency = 0);
  /// One GPS satellite of type 18, with the phase as sent, and of type 19.
  static BitFields CarrierPhase(int prn, double cycles, int lossOfContinuity = 0);
  static BitFields Pseudorange(int prn, double metres);

 private:
  std::vector<bool> bits_;
  std::uint32_t previousWord_ = 0;
};

}  // namespace plotvista::test
