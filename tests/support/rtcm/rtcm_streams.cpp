#include "tests/support/rtcm/rtcm_streams.h"

#include <cmath>

#include "engine/corrections/rtcm2/parity.h"

namespace plotvista::test {

using namespace engine;

BitFields operator+(BitFields a, const BitFields& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

BitFields TextFields(std::string_view text) {
  BitFields fields;
  for (const char character : text) fields.push_back({character, 8});
  return fields;
}

Bytes PackFields(const BitFields& fields) {
  Bytes bytes(8 * fields.size());
  BitWriter out(bytes);
  for (const BitField& field : fields) out.PutBits(field.value, field.bits);
  bytes.resize(out.Written().size());
  return bytes;
}

Bytes Join(const std::vector<Bytes>& parts) {
  Bytes all;
  for (const Bytes& part : parts) all.insert(all.end(), part.begin(), part.end());
  return all;
}

Bytes Rtcm3Frame(ByteSpan body) {
  Bytes frame(RTCM30Transport::kHeaderSize + body.size() + RTCM30Transport::kCrcSize);
  frame.resize(RTCM30Transport::PackMsg(body, frame));
  return frame;
}

void Rtcm23Encoder::Add(const Rtcm23Header& header, const BitFields& body) {
  Bytes data = PackFields(body);
  data.resize((data.size() + 2) / 3 * 3, 0xAA);
  const Bytes head = PackFields({{0x66, 8},
                                 {header.type, 6},
                                 {header.stationId, 10},
                                 {std::llround(header.zCount / 0.6), 13},
                                 {header.sequence, 3},
                                 {std::ssize(data) / 3, 5},
                                 {header.health, 3}});
  const Bytes message = Join({head, data});
  for (BitReader in(message); in.BitsAhead() > 0;) {
    const std::uint32_t upright = in.Unsigned(kRtcm23DataBits);
    const std::uint32_t sent = (previousWord_ & 1) != 0 ? ~upright : upright;
    previousWord_ = sent << kRtcm23ParityBits | Rtcm23Parity(upright, previousWord_);
    for (int bit = kRtcm23WordBits - 1; bit >= 0; --bit) bits_.push_back((previousWord_ >> bit & 1) != 0);
  }
}

void Rtcm23Encoder::AddIdleBits(int count) {
  bits_.insert(bits_.end(), count, false);
  previousWord_ <<= std::min(count, 2);
}

Bytes Rtcm23Encoder::Stream(bool inverted) const {
  Bytes stream((bits_.size() + 5) / 6, 0x40);
  for (std::size_t i = 0; i < bits_.size(); ++i) stream[i / 6] |= (bits_[i] != inverted) << i % 6;
  return stream;
}

Bytes Rtcm23Encoder::TakeStream() {
  const std::size_t left = bits_.size() % 6;
  const std::vector<bool> rest(bits_.end() - static_cast<std::ptrdiff_t>(left), bits_.end());
  bits_.resize(bits_.size() - left);
  const Bytes stream = Stream();
  bits_ = rest;
  return stream;
}

BitFields Rtcm23Encoder::Correction(int prn, int pseudorangeSteps, int rangeRateSteps, int issue) {
  return {{0, 3}, {prn, 5}, {pseudorangeSteps, 16}, {rangeRateSteps, 8}, {issue, 8}};
}

BitFields Rtcm23Encoder::MeasurementTime(int microseconds, int frequency) {
  return {{frequency, 2}, {0, 2}, {microseconds, 20}};
}

BitFields Rtcm23Encoder::CarrierPhase(int prn, double cycles, int lossOfContinuity) {
  return {{0, 3}, {prn, 5}, {0, 3}, {lossOfContinuity, 5}, {std::llround(cycles * 256), 32}};
}

BitFields Rtcm23Encoder::Pseudorange(int prn, double metres) {
  return {{0, 3}, {prn, 5}, {0, 8}, {std::llround(metres / 0.02), 32}};
}

}  // namespace plotvista::test
