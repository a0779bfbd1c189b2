#include "jobs/format/job_stream.h"

#include <algorithm>
#include <tuple>

#include "jobs/format/job_record_codec.h"
#include "platform/threads/locks.h"

namespace plotvista {

void Fingerprint::Add(ByteSpan bytes) {
  constexpr std::uint64_t kPrime = 0x100000001B3;
  size += bytes.size();
  for (const std::uint8_t byte : bytes) hash = (hash ^ byte) * kPrime;
}

std::optional<Fingerprint> FingerprintOf(const File& file, std::uint64_t size) {
  constexpr std::uint64_t kChunkSize = 1 << 16;
  Fingerprint fingerprint;
  while (fingerprint.size < size) {
    Bytes chunk(std::min(kChunkSize, size - fingerprint.size));
    if (file.ReadAt(fingerprint.size, chunk) != chunk.size()) return std::nullopt;
    fingerprint.Add(chunk);
  }
  return fingerprint;
}

void JobStream::Write(JobRecord record) {
  WriteJobRecord(std::move(record), unstored_);
  writes_.Write([this] { return WriteHeldBack(); });
}

void JobStream::Write(ByteSpan records) {
  unstored_.insert(unstored_.end(), records.begin(), records.end());
  writes_.Write([this] { return WriteHeldBack(); });
}

bool JobStream::Flush() {
  Lock lock = LockGlobalData();
  // With all of it safe on its card, that may have been pulled.
  if (unstored_.empty() && file_.Size() == stored_.size) return true;
  if (!WriteHeldBack() || (file_.Size() != written_.size && !file_.Truncate(written_.size))) return false;
  const Fingerprint reached = written_;
  lock.unlock();
  const bool synced = file_.SyncFile();
  lock.lock();
  if (!synced) {
    written_ = stored_;  // The system tells of it only once, so all of this has to be written again.
    isRefused_ = true;
    return false;
  }
  unstored_.erase(unstored_.begin(), unstored_.begin() + static_cast<std::ptrdiff_t>(reached.size - stored_.size));
  stored_ = reached;
  return true;
}

void JobStream::Reserve(std::size_t size) {
  if (HasFailed()) return;  // What is held back needs the room itself, and the file knows why it was refused.
  std::ignore = file_.SeekFile(static_cast<std::int64_t>(written_.size)) && file_.WriteFileBytes(Bytes(size));
}

void JobStream::GoOnIn(File file) {
  file_ = std::move(file);
  WriteHeldBack();
}

bool JobStream::WriteHeldBack() {
  const ByteSpan heldBack = ByteSpan(unstored_).subspan(written_.size - stored_.size);
  isRefused_ = true;
  if (!file_.SeekFile(static_cast<std::int64_t>(written_.size)) || !file_.WriteFileBytes(heldBack)) {
    std::ignore = file_.Truncate(written_.size);  // Should this fail, the piece is cut off when the job is next opened.
    return false;
  }
  written_.Add(heldBack);
  isRefused_ = false;
  return true;
}

}  // namespace plotvista
