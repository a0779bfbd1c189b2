#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <functional>
#include <optional>

#include "base/bytes.h"
#include "wire/message_table.h"

namespace plotvista {

/// A whole message in the reader's buffer, valid until the next read.
struct ReceiverMessage {
  ReceiverMessageType type = ReceiverMessageType::Unknown;
  ByteSpan bytes;

  std::string_view Text() const { return AsText(bytes); }
};

/// The port that the reader reads, with the clock that its time-outs run on.
class ReceiverByteSource {
 public:
  virtual ~ReceiverByteSource() = default;

  /// Fills `buffer` as far as the port's time-out allows and gives the count; nothing when the port fails.
  virtual std::optional<std::size_t> Read(MutableByteSpan buffer) = 0;
  virtual bool IsClosed() const = 0;
  /// From any steady origin.
  virtual std::chrono::milliseconds Now() const = 0;
  virtual void Sleep(std::chrono::milliseconds duration) = 0;
};

/// Cuts the receiver's byte stream into messages and hands those that pass their checksum to handlers.
/// Everything but Stop belongs to one thread. Nothing is allocated for a message.
class ReceiverMessageReader {
 public:
  /// Returns true when it has consumed the message, which keeps it from the later handlers of its type.
  using Handler = std::function<bool(const ReceiverMessage&)>;

  explicit ReceiverMessageReader(ReceiverByteSource& source) : source_(source), lastMessageAt_(source.Now()) {}

  /// `owner` identifies the registration. A type has room for four handlers; a fifth is ignored.
  void RegisterHandler(ReceiverMessageType type, const void* owner, Handler handler);
  /// A handler may unregister itself.
  void UnregisterHandler(ReceiverMessageType type, const void* owner);
  /// Run calls `action` before every attempt to read, also while the receiver is silent.
  void SetBeforeRead(std::function<void()> action) { onBeforeRead_ = std::move(action); }

  /// The next message, of any type and with its checksum unchecked. Nothing when the line is silent, the framing is
  /// broken, the port fails or the reader is stopped. The time-out starts anew at the "$" and after the header.
  std::optional<ReceiverMessage> ReadMessage(std::chrono::milliseconds timeout);

  /// How long there has been no whole message of a known type, whatever else may have come in.
  std::chrono::milliseconds Silence() const { return source_.Now() - lastMessageAt_; }

  /// Reads and dispatches until Stop is called or the port closes.
  void Run();
  /// One pass of Run.
  void DispatchNext();
  void Stop() { stopped_ = true; }

 private:
  enum class State { Search, Prefix, Header, Text, CarriageReturn, LineFeed, Complete, Broken };

  struct Attempt {
    std::chrono::milliseconds timeout;
    std::chrono::milliseconds deadline;
    State state = State::Search;
    std::size_t size = 0;
    ReceiverMessageType type = ReceiverMessageType::Unknown;
  };

  struct Slot {
    const void* owner = nullptr;
    Handler handler;
  };

  static constexpr std::size_t kMaxMessageSize = 511;
  static constexpr std::size_t kSlotsPerType = 4;
  using Slots = std::array<Slot, kSlotsPerType>;

  State Advance(Attempt& attempt, std::uint8_t byte);
  State FinishHeader(Attempt& attempt);
  Slots& SlotsOf(ReceiverMessageType type);
  void CallHandlers(const ReceiverMessage& message);

  ReceiverByteSource& source_;
  std::array<Slots, static_cast<std::size_t>(ReceiverMessageType::Unknown)> slots_;
  std::function<void()> onBeforeRead_;
  std::array<std::uint8_t, kMaxMessageSize> buffer_{};
  std::chrono::milliseconds lastMessageAt_;
  std::atomic<bool> stopped_ = false;
};

}  // namespace plotvista
