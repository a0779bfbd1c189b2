#pragma once

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <optional>
#include <stop_token>

#include "base/bytes.h"
#include "platform/threads/event.h"

namespace plotvista {

/// Carries bytes from one thread to others. Each reader has a position of its own. A slow reader never holds up the
/// writer: one that falls more than the capacity behind loses its oldest bytes. Any thread may call any operation, and
/// none allocates.
class ByteRing {
 public:
  /// Reads what is put from its construction on. Only one of a ring's readers may wait at a time.
  class Reader {
   public:
    explicit Reader(ByteRing& ring) : ring_(ring) { Discard(); }

    /// Takes the oldest unread bytes, as many as there are and `buffer` holds. Gives the filled part of `buffer`.
    ByteSpan Read(MutableByteSpan buffer);
    std::optional<std::uint8_t> Get();
    bool Empty() const;
    /// Drops all unread bytes.
    void Discard();
    /// Goes on where another reader of the same ring has got to.
    void ContinueFrom(const Reader& other);

    /// True once there is a byte to read; false when `stop` was requested first.
    bool Wait(const std::stop_token& stop);
    /// As `Wait`, and false also once `timeout` has passed on `clock`.
    bool WaitFor(const Clock& clock, Duration timeout, const std::stop_token& stop = {});

   private:
    ByteRing& ring_;
    std::uint64_t position_ = 0;  ///< Counted like `written_`, under the ring's lock.
  };

  explicit ByteRing(std::size_t capacity) : storage_(capacity) {}

  void Put(ByteSpan bytes);

 private:
  std::mutex mutex_;
  Bytes storage_;
  std::uint64_t written_ = 0;  ///< All bytes ever put.
  Event arrived_;
};

}  // namespace plotvista
