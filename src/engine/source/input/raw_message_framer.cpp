#include "engine/source/input/raw_message_framer.h"

#include <algorithm>
#include <cstring>

namespace plotvista::engine {
namespace {

using enum ReceiverMessageType;

constexpr std::array kDecodedTypes = {Mca, Mpc, Mbn, Pbn, Snv, Sng, Snw, Sba, Ion};

/// A text message must have its checksum field here, though the receiver leaves it out of some others.
bool IsIntact(ReceiverMessageType type, ByteSpan message) {
  return (MessageKindOf(type).IsBinary() || HasNmeaChecksumField(message)) && PassesChecksum(type, message);
}

}  // namespace

std::size_t RawMessageFramer::Push(ByteSpan bytes) {
  if (bytes.size() > buffer_.size() - end_) {
    std::memmove(buffer_.data(), buffer_.data() + begin_, end_ - begin_);
    end_ -= begin_;
    begin_ = 0;
  }
  const std::size_t count = std::min(bytes.size(), buffer_.size() - end_);
  std::copy_n(bytes.data(), count, buffer_.data() + end_);
  end_ += count;
  return count;
}

std::optional<RawMessage> RawMessageFramer::Next() {
  const std::optional<ReceiverMessageType> type = MatchHeader();
  const std::optional<std::size_t> size = type ? WholeSize(*type) : std::nullopt;
  if (!size) return std::nullopt;
  const ByteSpan bytes = Unread().first(*size);
  const bool intact = IsIntact(*type, bytes);
  begin_ += intact ? *size : 1;
  return RawMessage{*type, bytes, intact};
}

/// Skips to the next header of a decoded type, or to what may be the beginning of one.
std::optional<ReceiverMessageType> RawMessageFramer::MatchHeader() {
  for (; end_ - begin_ >= kProprietaryHeaderSize; ++begin_) {
    if (buffer_[begin_] != '$') continue;
    const ReceiverMessageType type = IdentifyMessage(Unread());
    if (std::ranges::count(kDecodedTypes, type) > 0) return type;
  }
  return std::nullopt;
}

/// Of the message at the front, once all of it is there.
std::optional<std::size_t> RawMessageFramer::WholeSize(ReceiverMessageType type) const {
  const std::string_view unread = AsText(Unread());
  const ReceiverMessageKind& kind = MessageKindOf(type);
  std::size_t size = kMaxMessageSize;
  if (kind.IsBinary()) {
    size = kind.MessageSize();
  } else if (const std::size_t lineFeed = unread.find('\n'); lineFeed != std::string_view::npos) {
    size = lineFeed + 1;
  }
  return size <= unread.size() ? std::optional(size) : std::nullopt;
}

}  // namespace plotvista::engine
