#include "engine/common/log/engine_log_writer.h"

#include <algorithm>
#include <cstdio>

namespace plotvista::engine {
namespace {

constexpr std::int32_t kGatherMs = 1000;
constexpr std::size_t kMaxStampLength = 96;

}  // namespace

bool EngineLogWriter::Open(const std::filesystem::path& path) {
  const std::lock_guard fileLock(fileMutex_);
  CloseFile();
  file_.open(path, std::ios::binary | std::ios::trunc);
  if (!file_.is_open()) return false;
  writer_.emplace("engine log", [this](std::stop_token stop) { RunWriter(stop); });
  open_ = true;
  return true;
}

void EngineLogWriter::Close() {
  const std::lock_guard fileLock(fileMutex_);
  CloseFile();
}

bool EngineLogWriter::Accepts(LogChannel channel) const {
  if (!open_) return false;
  const LogChannelEnables enables = enables_;
  switch (channel) {
    case LogChannel::RoverBytes: return enables.roverBytes;
    case LogChannel::CorrectionBytes: return enables.correctionBytes;
    case LogChannel::RawOutput: return enables.rawOutput;
    default: return enables.others;
  }
}

void EngineLogWriter::Write(LogChannel channel, ByteSpan bytes) {
  const std::uint32_t now = tick_();
  const std::lock_guard lock(mutex_);
  if (bytes.empty() || !Accepts(channel)) return;
  bool taken = false;
  for (Gathered& gathered : gathered_) {
    // Signed, as another thread may have got in first with a later tick.
    if (static_cast<std::int32_t>(now - gathered.since) > kGatherMs) QueueGathered(gathered, now);
    if (gathered.channel != channel) continue;
    Gather(gathered, bytes, now);
    taken = true;
  }
  if (!taken) QueueBlock(channel, bytes, now);
}

void EngineLogWriter::CloseFile() {
  if (!open_.exchange(false)) return;
  writer_.reset();

  const std::uint32_t now = tick_();
  std::unique_lock lock(mutex_);
  WriteRingToFile(lock);  // First, so that there is room for all that is gathered.
  for (Gathered& gathered : gathered_) QueueGathered(gathered, now);
  WriteRingToFile(lock);
  file_.close();
}

void EngineLogWriter::RunWriter(std::stop_token stop) {
  std::unique_lock lock(mutex_);
  while (queued_.wait(lock, stop, [this] { return readPosition_ != writePosition_; })) WriteRingToFile(lock);
}

void EngineLogWriter::WriteRingToFile(std::unique_lock<std::mutex>& lock) {
  while (readPosition_ != writePosition_) {
    const std::size_t start = readPosition_;
    const std::size_t end = writePosition_ > start ? writePosition_ : kRingSize;
    lock.unlock();
    file_.clear();  // A piece that the card refuses is lost; the next one is tried again.
    file_.write(&ring_[start], static_cast<std::streamsize>(end - start)).flush();
    lock.lock();
    readPosition_ = end % kRingSize;
  }
}

void EngineLogWriter::Gather(Gathered& gathered, ByteSpan bytes, std::uint32_t now) {
  if (gathered.bytes.size() + bytes.size() > kGatherSize) QueueGathered(gathered, now);
  if (bytes.size() > kGatherSize) return QueueBlock(gathered.channel, bytes, now);
  if (gathered.bytes.empty()) gathered.since = now;
  for (const std::uint8_t byte : bytes) gathered.bytes.push_back(byte);
}

void EngineLogWriter::QueueGathered(Gathered& gathered, std::uint32_t now) {
  if (gathered.bytes.empty()) return;
  QueueBlock(gathered.channel, gathered.bytes, now);
  gathered.bytes.clear();
}

void EngineLogWriter::QueueBlock(LogChannel channel, ByteSpan bytes, std::uint32_t now) {
  ++blockNumber_;
  const std::size_t room = (readPosition_ + kRingSize - writePosition_ - 1) % kRingSize;
  char stamp[kMaxStampLength];
  const std::size_t stampLength =
      std::snprintf(stamp, sizeof stamp, "\r\nWRITE: %d %zu {%zu %zu %zu} [%u] (%u) ", static_cast<int>(channel),
                    bytes.size(), writePosition_, readPosition_, room, now, blockNumber_);
  if (stampLength + bytes.size() > room) return;
  CopyIntoRing(AsBytes({stamp, stampLength}));
  CopyIntoRing(bytes);
  queued_.notify_one();
}

void EngineLogWriter::CopyIntoRing(ByteSpan bytes) {
  const std::size_t beforeEnd = std::min(bytes.size(), kRingSize - writePosition_);
  std::ranges::copy(bytes.first(beforeEnd), &ring_[writePosition_]);
  std::ranges::copy(bytes.subspan(beforeEnd), ring_.begin());
  writePosition_ = (writePosition_ + bytes.size()) % kRingSize;
}

}  // namespace plotvista::engine
