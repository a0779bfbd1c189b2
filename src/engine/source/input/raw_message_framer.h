#pragma once

#include <array>
#include <optional>

#include "base/bytes.h"
#include "wire/message_table.h"

namespace plotvista::engine {

struct RawMessage {
  ReceiverMessageType type;
  ByteSpan bytes;  ///< From "$" to LF; valid until the next push.
  bool intact;     ///< Its checksum and its line end are right.
};

/// Finds the messages that the engine uses in the receiver's byte stream, however that is cut up. All else is skipped.
class RawMessageFramer {
 public:
  /// Takes as many bytes as there is room for and gives their count: at least one after `Next` has given nothing.
  std::size_t Push(ByteSpan bytes);
  /// Nothing when more bytes are needed. The search goes on inside a damaged message, as one that has lost bytes
  /// reaches into the next.
  std::optional<RawMessage> Next();

 private:
  static constexpr std::size_t kMaxMessageSize = 2047;

  ByteSpan Unread() const { return ByteSpan(buffer_).subspan(begin_, end_ - begin_); }
  std::optional<ReceiverMessageType> MatchHeader();
  std::optional<std::size_t> WholeSize(ReceiverMessageType type) const;

  std::array<std::uint8_t, kMaxMessageSize> buffer_{};
  std::size_t begin_ = 0;
  std::size_t end_ = 0;
};

}  // namespace plotvista::engine
