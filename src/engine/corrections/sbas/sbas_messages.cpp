#include "engine/corrections/sbas/sbas_messages.h"

#include <algorithm>
#include <span>

#include "base/gps_calendar.h"
#include "engine/corrections/bits/bit_fields.h"
#include "engine/orbits/ephemeris/time_of_day.h"

namespace plotvista::engine {
namespace {

enum MessageType {
  kTestMode = 0,
  kPrnMask = 1,
  kFastBlock0 = 2,
  kFastBlock1 = 3,
  kFastBlock2 = 4,
  kFastBlock3 = 5,
  kIgpMask = 18,
  kMixed = 24,
  kLongTerm = 25,
  kIonoDelays = 26,
};

constexpr int kPreambleBits = 8;
constexpr int kTypeBits = 6;
constexpr int kFirstHalf = kPreambleBits + kTypeBits;
constexpr int kSecondHalf = 120;
constexpr int kIssueBits = 2;  // IODP, IODF and IODI

constexpr double kMetreUnit = 0.125;
constexpr double kVelocityUnit = 0x1p-11;
constexpr double kClockOffsetUnit = 0x1p-31;
constexpr double kClockDriftUnit = 0x1p-39;
constexpr int kTimeOfDayUnit = 16;

using FastEntries = decltype(SbasFastBlock::entries);
constexpr int kFastPerBlock = FastEntries::kCapacity;

BitReader ReaderAt(const SbasBits& bits, int position) {
  BitReader in(bits);
  in.Skip(position);
  return in;
}

/// At most one of the 26 whole data bytes departs from a test pattern.
bool SbasIsFiller(const SbasBits& bits) {
  constexpr std::array<std::uint8_t, 4> kPatterns = {0x00, 0xFF, 0x55, 0xAA};
  const auto data = std::span(bits).subspan(2, 26);
  return std::ranges::any_of(
      kPatterns, [data](std::uint8_t byte) { return std::ranges::count(data, byte) >= std::ssize(data) - 1; });
}

std::optional<SbasPrnMask> DecodePrnMask(BitReader in) {
  constexpr int kMaskBits = 210;
  SbasPrnMask mask;
  for (int number = 1; number <= kMaskBits; ++number) {
    if (in.Flag() && !mask.numbers.push_back(static_cast<std::uint8_t>(number))) return std::nullopt;
  }
  mask.iodp = in.Unsigned(kIssueBits);
  return mask;
}

FastEntries ReadFastEntries(BitReader& in, int count, SbasTime received) {
  FastEntries entries;
  for (int i = 0; i < count; ++i) entries.push_back({.received = received, .metres = in.Scaled(12, kMetreUnit)});
  for (SbasFastRecord& entry : entries) entry.udrei = in.Unsigned(4);
  return entries;
}

SbasFastBlock DecodeFastCorrections(BitReader in, int block, SbasTime received) {
  in.Skip(kIssueBits);  // IODF
  return {.iodp = in.Unsigned(kIssueBits),
          .firstPosition = kFastPerBlock * block,
          .entries = ReadFastEntries(in, kFastPerBlock, received)};
}

SbasFastBlock DecodeMixedFastCorrections(BitReader in, SbasTime received) {
  const FastEntries entries = ReadFastEntries(in, 6, received);
  return {.iodp = in.Unsigned(kIssueBits), .firstPosition = kFastPerBlock * in.Unsigned(2), .entries = entries};
}

SbasLongTermHalf::Entry ReadLongTermEntry(BitReader& in, bool withRates, SbasTime received) {
  const int position = in.Unsigned(6) - 1;
  SbasLongTermRecord record{.received = received, .t0 = received, .issue = in.Unsigned(8)};
  record.position = in.ScaledVector(withRates ? 11 : 9, kMetreUnit);
  record.clockOffset = in.Scaled(withRates ? 11 : 10, kClockOffsetUnit);
  if (withRates) {
    record.velocity = in.ScaledVector(8, kVelocityUnit);
    record.clockDrift = in.Scaled(8, kClockDriftUnit);
    const SbasTime ahead = kTimeOfDayUnit * in.Unsigned(13) - received % kSecondsPerDay;
    record.t0 += static_cast<SbasTime>(FoldIntoHalfDay(static_cast<double>(ahead)));
  }
  return {position, record};
}

SbasLongTermHalf DecodeLongTerm(BitReader in, SbasTime received) {
  const bool withRates = in.Flag();
  SbasLongTermHalf half;
  half.entries.push_back(ReadLongTermEntry(in, withRates, received));
  if (!withRates) half.entries.push_back(ReadLongTermEntry(in, withRates, received));
  half.iodp = in.Unsigned(kIssueBits);
  return half;
}

std::optional<SbasIgpMask> DecodeIgpMask(BitReader in) {
  in.Skip(4);  // The number of bands being sent.
  SbasIgpMask mask{.band = in.Unsigned(4), .iodi = in.Unsigned(kIssueBits)};
  if (mask.band >= kIgpBandCount) return std::nullopt;
  for (int index = 0; index < kIgpsPerBand; ++index) mask.points[index] = in.Flag();
  return mask;
}

std::optional<SbasIonoBlock> DecodeIonoDelays(BitReader in, SbasTime received) {
  constexpr double kLongestDelay = 62;
  SbasIonoBlock block{.band = in.Unsigned(4)};
  if (block.band >= kIgpBandCount) return std::nullopt;
  block.firstPosition = in.Unsigned(4) * static_cast<int>(block.delays.size());
  for (std::optional<SbasGridDelay>& entry : block.delays) {
    const SbasGridDelay delay{.received = received, .metres = in.Unsigned(9) * kMetreUnit, .givei = in.Unsigned(4)};
    if (delay.metres <= kLongestDelay) entry = delay;
  }
  block.iodi = in.Unsigned(kIssueBits);
  return block;
}

}  // namespace

SbasContent ReadSbasMessage(const SbasBits& bits, SbasTime received) {
  const int type = ReaderAt(bits, kPreambleBits).Unsigned(kTypeBits);
  const BitReader data = ReaderAt(bits, kFirstHalf);
  SbasContent content;
  switch (type) {
    case kTestMode:
      content.doNotUse = SbasIsFiller(bits);
      if (!content.doNotUse) content.fast = DecodeFastCorrections(data, 0, received);
      break;
    case kPrnMask: content.prnMask = DecodePrnMask(data); break;
    case kFastBlock0:
    case kFastBlock1:
    case kFastBlock2:
    case kFastBlock3: content.fast = DecodeFastCorrections(data, type - kFastBlock0, received); break;
    case kIgpMask: content.igpMask = DecodeIgpMask(data); break;
    case kMixed:
      content.fast = DecodeMixedFastCorrections(data, received);
      content.longTerm.push_back(DecodeLongTerm(ReaderAt(bits, kSecondHalf), received));
      break;
    case kLongTerm:
      content.longTerm.push_back(DecodeLongTerm(data, received));
      content.longTerm.push_back(DecodeLongTerm(ReaderAt(bits, kSecondHalf), received));
      break;
    case kIonoDelays: content.iono = DecodeIonoDelays(data, received); break;
  }
  return content;
}

}  // namespace plotvista::engine
