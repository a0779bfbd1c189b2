#include "wire/message_reader.h"

#include <algorithm>
#include <cassert>

namespace plotvista {
namespace {

constexpr std::chrono::milliseconds kDispatchTimeout{3000};
constexpr std::chrono::milliseconds kSilencePause{100};

/// By the character after "$"; 0 when no message begins so.
std::size_t HeaderSize(std::uint8_t prefix) {
  if (prefix == 'G') return kNmeaHeaderSize;
  return prefix == 'D' || prefix == 'P' ? kProprietaryHeaderSize : 0;
}

}  // namespace

ReceiverMessageReader::Slots& ReceiverMessageReader::SlotsOf(ReceiverMessageType type) {
  assert(type != ReceiverMessageType::Unknown);
  return slots_[static_cast<std::size_t>(type)];
}

void ReceiverMessageReader::RegisterHandler(ReceiverMessageType type, const void* owner, Handler handler) {
  Slots& slots = SlotsOf(type);
  const auto free = std::ranges::find(slots, nullptr, &Slot::owner);
  if (free != slots.end()) *free = {owner, std::move(handler)};
}

void ReceiverMessageReader::UnregisterHandler(ReceiverMessageType type, const void* owner) {
  Slots& slots = SlotsOf(type);
  const auto slot = std::ranges::find(slots, owner, &Slot::owner);
  if (slot != slots.end()) slot->owner = nullptr;  // The function stays, as it may be the one that is running.
}

void ReceiverMessageReader::CallHandlers(const ReceiverMessage& message) {
  for (const Slot& slot : SlotsOf(message.type)) {
    if (slot.owner != nullptr && slot.handler(message)) return;
  }
}

std::optional<ReceiverMessage> ReceiverMessageReader::ReadMessage(std::chrono::milliseconds timeout) {
  Attempt attempt{timeout, source_.Now() + timeout};
  while (!stopped_ && !source_.IsClosed() && source_.Now() < attempt.deadline) {
    std::uint8_t byte = 0;
    const std::optional<std::size_t> count = source_.Read({&byte, 1});
    if (!count) break;
    if (*count == 1) {
      attempt.state = Advance(attempt, byte);
    } else if (attempt.state == State::Search) {
      source_.Sleep(kSilencePause);
      break;
    }
    if (attempt.state == State::Broken) break;
    if (attempt.state != State::Complete) continue;
    if (attempt.type != ReceiverMessageType::Unknown) lastMessageAt_ = source_.Now();
    return ReceiverMessage{attempt.type, ByteSpan(buffer_).first(attempt.size)};
  }
  return std::nullopt;
}

ReceiverMessageReader::State ReceiverMessageReader::Advance(Attempt& attempt, std::uint8_t byte) {
  if (byte == '$') {
    if (attempt.state == State::Search) attempt.deadline = source_.Now() + attempt.timeout;
    buffer_[0] = byte;
    attempt.size = 1;
    return State::Prefix;
  }
  if (attempt.state == State::Search || attempt.size == buffer_.size()) return State::Search;
  buffer_[attempt.size++] = byte;
  switch (attempt.state) {
    case State::Prefix: return HeaderSize(byte) != 0 ? State::Header : State::Search;
    case State::Header: return attempt.size == HeaderSize(buffer_[1]) ? FinishHeader(attempt) : State::Header;
    case State::Text: return byte == '\r' ? State::LineFeed : State::Text;
    case State::CarriageReturn: return byte == '\r' ? State::LineFeed : State::Broken;
    case State::LineFeed: return byte == '\n' ? State::Complete : State::Broken;
    default: return attempt.state;
  }
}

ReceiverMessageReader::State ReceiverMessageReader::FinishHeader(Attempt& attempt) {
  attempt.type = IdentifyMessage(ByteSpan(buffer_).first(attempt.size));
  attempt.deadline = source_.Now() + attempt.timeout;
  if (attempt.type == ReceiverMessageType::Unknown || !MessageKindOf(attempt.type).IsBinary()) return State::Text;

  // Binary data is read in one piece and never searched, so it may hold "$" and CR.
  const std::size_t commaAndPayload = 1 + MessageKindOf(attempt.type).PayloadSize();
  if (source_.Read(MutableByteSpan(buffer_).subspan(attempt.size, commaAndPayload)) != commaAndPayload) {
    return State::Broken;
  }
  attempt.size += commaAndPayload;
  return State::CarriageReturn;
}

void ReceiverMessageReader::DispatchNext() {
  if (onBeforeRead_) onBeforeRead_();
  const std::optional<ReceiverMessage> message = ReadMessage(kDispatchTimeout);
  if (!message || !PassesChecksum(message->type, message->bytes)) return;
  CallHandlers(*message);
  lastMessageAt_ = source_.Now();  // However long they took, the receiver has not been silent.
}

void ReceiverMessageReader::Run() {
  while (!stopped_ && !source_.IsClosed()) DispatchNext();
}

}  // namespace plotvista
