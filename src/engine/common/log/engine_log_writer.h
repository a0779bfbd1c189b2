#pragma once

#include <array>
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <functional>
#include <mutex>
#include <optional>

#include "base/bounded_vector.h"
#include "engine/common/log/engine_log.h"
#include "platform/threads/thread.h"

namespace plotvista::engine {

struct LogChannelEnables {
  bool roverBytes = true;
  bool correctionBytes = true;
  bool rawOutput = true;
  bool others = true;
};

/// Writes the engine's log file. Each channel's data is gathered for up to a second, then queued in a ring as one block
/// behind a stamp:
///
///     \r\nWRITE: channel length {ring write position, read position, free bytes} [tick] (block number)
///
/// A thread of its own takes the ring to the file, so whoever logs never waits for the card: when the ring is full the
/// block is dropped, which shows as a gap in the block numbers. Without a file nothing is kept.
class EngineLogWriter final : public LogSink {
 public:
  /// A millisecond counter, which may wrap.
  using TickSource = std::function<std::uint32_t()>;

  explicit EngineLogWriter(TickSource tick) : tick_(std::move(tick)) {}
  ~EngineLogWriter() override { Close(); }

  /// Closes the current file and creates this one anew. False when that fails.
  bool Open(const std::filesystem::path& path);
  /// Writes out everything logged so far.
  void Close();
  void SetChannels(LogChannelEnables enables) { enables_ = enables; }

  bool Accepts(LogChannel channel) const override;
  void Write(LogChannel channel, ByteSpan bytes) override;

 private:
  static constexpr std::size_t kRingSize = 32768;
  static constexpr std::size_t kGatherSize = 2048;

  struct Gathered {
    LogChannel channel;
    std::uint32_t since = 0;  ///< The tick of the oldest byte.
    BoundedVector<std::uint8_t, kGatherSize> bytes;
  };

  void CloseFile();
  void RunWriter(std::stop_token stop);
  void WriteRingToFile(std::unique_lock<std::mutex>& lock);
  void Gather(Gathered& gathered, ByteSpan bytes, std::uint32_t now);
  void QueueGathered(Gathered& gathered, std::uint32_t now);
  void QueueBlock(LogChannel channel, ByteSpan bytes, std::uint32_t now);
  void CopyIntoRing(ByteSpan bytes);

  TickSource tick_;
  std::atomic<bool> open_ = false;
  std::atomic<LogChannelEnables> enables_;

  std::mutex fileMutex_;  ///< Serialises `Open` and `Close`. While the writer thread runs, the file is its alone.
  std::ofstream file_;

  std::mutex mutex_;  ///< Guards what follows; never held while the file is written.
  std::condition_variable_any queued_;
  std::array<Gathered, 6> gathered_ = {{{LogChannel::RoverBytes},
                                        {LogChannel::General},
                                        {LogChannel::RawOutput},
                                        {LogChannel::CorrectionBytes},
                                        {LogChannel::Rtcm},
                                        {LogChannel::Dynamics}}};
  std::array<char, kRingSize> ring_{};
  std::size_t readPosition_ = 0;
  std::size_t writePosition_ = 0;
  std::uint32_t blockNumber_ = 1;

  std::optional<Thread> writer_;
};

}  // namespace plotvista::engine
