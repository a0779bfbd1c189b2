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
  WriteJobRecord(std::move(record), heldBack_);
  WriteHeldBack();
}

void JobStream::Write(ByteSpan records) {
  heldBack_.insert(heldBack_.end(), records.begin(), records.end());
  WriteHeldBack();
}

bool JobStream::Flush() {
  Lock lock = LockGlobalData();
  // With all of it safe on its card, that may have been pulled.
  if (heldBack_.empty() && written_.size == stored_ && file_.Size() == stored_) return true;
  const std::uint64_t end = Position();
  const bool written = WriteHeldBack() && (file_.Size() == end || file_.Truncate(end));
  lock.unlock();
  if (written && !file_.SyncFile()) lost_ = true;  // The system tells of it only once.
  lock.lock();
  if (!written || lost_) return false;
  stored_ = end;
  return true;
}

void JobStream::Reserve(std::size_t size) {
  if (HasFailed()) return;  // What is held back needs the room itself, and the file knows why it was refused.
  std::ignore = file_.SeekFile(static_cast<std::int64_t>(written_.size)) && file_.WriteFileBytes(Bytes(size));
}

void JobStream::GoOnIn(File file) {
  file_ = std::move(file);
  stored_ = written_.size;
  lost_ = false;
  WriteHeldBack();
}

bool JobStream::WriteHeldBack() {
  if (!file_.SeekFile(static_cast<std::int64_t>(written_.size)) || !file_.WriteFileBytes(heldBack_)) {
    std::ignore = file_.Truncate(written_.size);  // Should this fail, the piece is cut off when the job is next opened.
    return false;
  }
  written_.Add(heldBack_);
  heldBack_.clear();
  return true;
}

}  // namespace plotvista
