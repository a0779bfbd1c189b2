#include "jobs/format/job_stream.h"

#include <tuple>

#include "jobs/format/job_record_codec.h"
#include "platform/threads/locks.h"

namespace plotvista {

void JobStream::Write(JobRecord record) {
  WriteJobRecord(std::move(record), heldBack_);
  failed_ |= !WriteHeldBack();
}

bool JobStream::Flush() {
  Lock lock = LockGlobalData();
  // With all of it safe on its card, that may have been pulled.
  if (heldBack_.empty() && written_ == stored_ && file_.Size() == written_) return true;
  const std::uint64_t end = Position();
  bool stored = WriteHeldBack() && (file_.Size() == written_ || file_.Truncate(written_));
  lock.unlock();
  if (stored && !file_.SyncFile()) lost_ = true;  // The system tells of it only once.
  lock.lock();
  stored = stored && !lost_;
  if (stored) stored_ = end;
  failed_ |= !stored;
  return stored;
}

void JobStream::Reserve(std::size_t size) {
  std::ignore = file_.SeekFile(static_cast<std::int64_t>(written_)) && file_.WriteFileBytes(Bytes(size));
}

bool JobStream::WriteHeldBack() {
  if (!file_.SeekFile(static_cast<std::int64_t>(written_)) || !file_.WriteFileBytes(heldBack_)) {
    std::ignore = file_.Truncate(written_);  // Should this fail too, the piece is cut off when the job is next opened.
    return false;
  }
  written_ += heldBack_.size();
  heldBack_.clear();
  return true;
}

}  // namespace plotvista
