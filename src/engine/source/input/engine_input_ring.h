#pragma once

#include <array>
#include <cstdint>
#include <mutex>

#include "engine/common/log/engine_log.h"
#include "platform/threads/byte_ring.h"

namespace plotvista::engine {

/// Carries the receiver's or the correction port's bytes from the application to a decoder, and copies them to the log.
/// Writers never wait: when the decoder falls behind, the oldest bytes are lost.
///
/// Of two writers only one is passed through. It is the primary one until the other has written 31 times and 1001 bytes
/// while it was silent; the same rule leads back.
class EngineInputRing {
 public:
  static constexpr std::size_t kCapacity = 32768;
  /// Room for what a decoder takes in one step.
  using Block = std::array<std::uint8_t, 1024>;

  EngineInputRing(EngineLog log, LogChannel channel) : log_(log), channel_(channel) {}

  void WritePrimary(ByteSpan bytes) { Write(Source::Primary, bytes); }
  void WriteSecondary(ByteSpan bytes) { Write(Source::Secondary, bytes); }

  /// Takes what is there, without waiting. Gives the filled part of `buffer`.
  ByteSpan ReadBlock(MutableByteSpan buffer) { return reader_.Read(buffer); }
  bool HasData() const { return !reader_.Empty(); }
  /// Sleeps until there is; false once `stop` is requested.
  bool WaitForData(const std::stop_token& stop) { return reader_.Wait(stop); }

 private:
  enum class Source { Primary, Secondary };

  /// What the inactive source has written since the active one last did.
  struct Challenge {
    std::uint64_t writes = 0;
    std::uint64_t bytes = 0;
  };

  void Write(Source source, ByteSpan bytes);
  bool TakesOver(Source source, std::size_t size);

  const EngineLog log_;
  const LogChannel channel_;
  ByteRing ring_{kCapacity};
  ByteRing::Reader reader_{ring_};

  std::mutex writeMutex_;
  Source active_ = Source::Primary;
  Challenge challenge_;
};

}  // namespace plotvista::engine
