#include "engine/corrections/rtcm2/framer.h"

#include <cassert>

#include "engine/corrections/bits/bit_fields.h"
#include "engine/corrections/rtcm2/message_reader.h"

namespace plotvista::engine {
namespace {

constexpr int kDataBitsPerByte = 6;
constexpr int kDataByteMark = 0b01;  // in the two bits above the data
constexpr int kPreambleBits = 8;
constexpr std::uint32_t kPreamble = 0x66;
constexpr std::uint32_t kInvertedPreamble = 0x99;
constexpr double kZCountSeconds = 0.6;

}  // namespace

void Rtcm23Framer::AddByte(std::uint8_t byte) {
  if (byte >> kDataBitsPerByte != kDataByteMark) return;
  assert(queued_ + kDataBitsPerByte <= kCapacity);
  // A serial line sends the lowest bit first, and that is the order of the stream.
  for (int bit = 0; bit < kDataBitsPerByte; ++bit) queue_[(first_ + queued_++) % kCapacity] = (byte >> bit & 1) != 0;
}

Rtcm23Framer::State Rtcm23Framer::FrameStep() {
  while (true) {
    if (wordsChecked_ == 0) {
      if (!HasWord(kHeaderWords - 1)) return State::Searching;
      if (const std::optional<Rtcm23Header> header = ParseHeader()) {
        header_ = *header;
        wordsChecked_ = kHeaderWords;
      } else {
        Resync();
      }
    } else if (wordsChecked_ == kHeaderWords + header_.length) {
      return State::Complete;
    } else if (!HasWord(wordsChecked_)) {
      return State::InBody;
    } else if (!TakeBodyWord()) {
      Resync();
    }
  }
}

void Rtcm23Framer::KeepRest() { Drop(wordsChecked_ * kRtcm23WordBits); }

void Rtcm23Framer::Resync() { Drop(1); }

bool Rtcm23Framer::HasWord(int index) const { return static_cast<int>(queued_) >= (index + 1) * kRtcm23WordBits; }

std::uint32_t Rtcm23Framer::Bits(std::size_t first, int count) const {
  std::uint32_t value = 0;
  for (int i = 0; i < count; ++i) value = value << 1 | queue_[(first_ + first + i) % kCapacity];
  return value;
}

std::uint32_t Rtcm23Framer::Word(int index) const { return Bits(index * kRtcm23WordBits, kRtcm23WordBits); }

std::optional<Rtcm23Header> Rtcm23Framer::ParseHeader() const {
  const std::uint32_t preamble = Bits(0, kPreambleBits);
  if (preamble != kPreamble && preamble != kInvertedPreamble) return std::nullopt;

  // The word before is unknown. The preamble tells its last bit; for the last but one, both values are tried.
  const std::uint32_t lastBit = preamble == kInvertedPreamble;
  std::optional<std::uint32_t> first = CheckParity(Word(0), lastBit);
  if (!first) first = CheckParity(Word(0), 0b10 | lastBit);
  const std::optional<std::uint32_t> second = CheckParity(Word(1), Word(0));
  if (!first || !second) return std::nullopt;

  std::array<std::uint8_t, kHeaderWords * kBytesPerWord> data{};
  ByteWriter words(data, ByteOrder::Big);
  words.Unsigned(*first, kBytesPerWord);
  words.Unsigned(*second, kBytesPerWord);

  BitReader in(data);
  in.Skip(kPreambleBits);
  Rtcm23Header header;
  header.type = in.Unsigned(6);
  header.stationId = in.Unsigned(10);
  header.zCount = in.Unsigned(13) * kZCountSeconds;
  header.sequence = in.Unsigned(3);
  header.length = in.Unsigned(5);
  header.health = in.Unsigned(3);
  if (!Rtcm23MessageReader::Accepts(header)) return std::nullopt;
  return header;
}

bool Rtcm23Framer::TakeBodyWord() {
  const std::optional<std::uint32_t> data = CheckParity(Word(wordsChecked_), Word(wordsChecked_ - 1));
  if (!data) return false;
  const MutableByteSpan place = MutableByteSpan(body_).subspan((wordsChecked_ - kHeaderWords) * kBytesPerWord);
  ByteWriter(place, ByteOrder::Big).Unsigned(*data, kBytesPerWord);
  ++wordsChecked_;
  return true;
}

void Rtcm23Framer::Drop(std::size_t bits) {
  first_ = (first_ + bits) % kCapacity;
  queued_ -= bits;
  wordsChecked_ = 0;
}

}  // namespace plotvista::engine
