#include "wire/message_table.h"

#include <algorithm>
#include <array>
#include <cassert>

#include "base/checksums.h"

namespace plotvista {
namespace {

using enum ReceiverMessageType;
using enum ChecksumKind;

constexpr auto kReceiverMessageTable = std::to_array<ReceiverMessageKind>({
    {Alm, "$GPALM"},
    {Gga, "$GPGGA"},
    {Gll, "$GPGLL"},
    {Gsa, "$GPGSA"},
    {Gsv, "$GPGSV"},
    {Rmc, "$GPRMC"},
    {Vtg, "$GPVTG"},
    {Zda, "$GPZDA"},
    {Sat, "$DUROV,SAT"},
    {Pos, "$DUROV,POS"},
    {Mca, "$DUROV,MCA", ByteXor, 36},
    {Mpc, "$DUROV,MPC", ByteXor, 94},
    {Mbn, "$DUROV,MBN", WordSum, 40},
    {Pbn, "$DUROV,PBN", WordSum, 54},
    {Snv, "$DUROV,SNV", WordSum, 130},
    {Sng, "$DUROV,SNG", WordSum, 80},
    {Snw, "$DUROV,SNW", WordSum, 68},
    {Sba, "$DUROV,SBA"},
    {Ion, "$DUROV,ION", WordSum, 74},
    {Tim, "$DUROV,TIM", ByteXor},
    {Ack, "$DUROV,ACK"},
    {Nak, "$DUROV,NAK"},
    {Prt, "$DUROV,PRT"},
    {Obi, "$DUROV,OBI"},
    {A2d, "$DUROV,A2D"},
});
static_assert(kReceiverMessageTable.size() == static_cast<std::size_t>(Unknown));
static_assert(std::ranges::is_sorted(kReceiverMessageTable, {}, &ReceiverMessageKind::type));

constexpr std::array kReceiverBaudTable = {300, 600, 1200, 2400, 4800, 9600, 19200, 38400, 57600, 115200};

constexpr std::size_t kNmeaTailSize = std::string_view("*hh\r\n").size();

struct Payload {
  ByteSpan data;
  std::uint64_t checksum;
};

std::optional<Payload> SplitPayload(ByteSpan message, std::size_t checksumSize) {
  const std::size_t overhead = kPayloadOffset + checksumSize + kMessageEnd.size();
  if (message.size() < overhead || !AsText(message).ends_with(kMessageEnd)) return std::nullopt;
  ByteReader reader(message.subspan(kPayloadOffset), ByteOrder::Big);
  return Payload{reader.Take(message.size() - overhead), reader.Unsigned(checksumSize)};
}

}  // namespace

const ReceiverMessageKind& MessageKindOf(ReceiverMessageType type) {
  assert(type != Unknown);
  return kReceiverMessageTable[static_cast<std::size_t>(type)];
}

ReceiverMessageType IdentifyMessage(ByteSpan bytes) {
  for (const ReceiverMessageKind& kind : kReceiverMessageTable) {
    if (AsText(bytes).starts_with(kind.header)) return kind.type;
  }
  return Unknown;
}

bool HasNmeaChecksumField(ByteSpan message) {
  return message.size() > kNmeaTailSize && message[message.size() - kNmeaTailSize] == '*';
}

bool CheckNmeaChecksum(ByteSpan message) {
  if (!HasNmeaChecksumField(message)) return true;
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  const std::size_t star = message.size() - kNmeaTailSize;
  const std::uint8_t sum = XorBytes(message.subspan(1, star - 1));
  return message[star + 1] == kDigits[sum / 16] && message[star + 2] == kDigits[sum % 16];
}

bool CheckByteXorChecksum(ByteSpan message) {
  const auto payload = SplitPayload(message, 1);
  return payload && XorBytes(payload->data) == payload->checksum;
}

bool CheckWordSumChecksum(ByteSpan message) {
  const auto payload = SplitPayload(message, 2);
  return payload && WordSum16(payload->data, ByteOrder::Big) == payload->checksum;
}

bool PassesChecksum(ReceiverMessageType type, ByteSpan message) {
  if (type == Unknown) return false;
  switch (MessageKindOf(type).checksum) {
    case Nmea: return CheckNmeaChecksum(message);
    case ByteXor: return CheckByteXorChecksum(message);
    case WordSum: return CheckWordSumChecksum(message);
  }
  return false;
}

std::optional<int> ReceiverBaudRate(int code) {
  if (code < 0 || code >= std::ssize(kReceiverBaudTable)) return std::nullopt;
  return kReceiverBaudTable[code];
}

std::optional<int> ReceiverBaudCode(int rate) {
  const auto found = std::ranges::find(kReceiverBaudTable, rate);
  if (found == kReceiverBaudTable.end()) return std::nullopt;
  return static_cast<int>(found - kReceiverBaudTable.begin());
}

}  // namespace plotvista
