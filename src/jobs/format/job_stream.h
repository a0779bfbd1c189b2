#pragma once

#include <cstdint>

#include "jobs/format/job_records.h"
#include "platform/files/file.h"

namespace plotvista {

/// A job file that is open for appending. It always ends on a whole record: what cannot be written is held back, in
/// order, and tried again with the next write. It is used under the global data lock, but for `Flush`.
class JobStream {
 public:
  /// `file` is written from its present position on.
  explicit JobStream(File file) : file_(std::move(file)), written_(file_.Position()) {}

  void Write(JobRecord record);
  /// True when all that was written so far is on the storage medium. A slow one takes seconds, so never call this with
  /// the global data lock held: no fix could come in.
  [[nodiscard]] bool Flush();

  /// Takes so much of the volume for what is yet to be written, before other files do. The next `Flush` gives back what
  /// is left. Until then zeros follow the last record, which a reader takes for padding.
  void Reserve(std::size_t size);

  /// Where the next record will lie.
  std::uint64_t Position() const { return written_ + heldBack_.size(); }
  /// Whether any write has ever failed.
  bool HasFailed() const { return failed_; }

 private:
  bool WriteHeldBack();

  File file_;
  std::uint64_t written_;
  std::uint64_t stored_ = 0;  ///< So much of it is on the storage medium.
  Bytes heldBack_;
  bool failed_ = false;
  bool lost_ = false;  ///< The medium has refused what the file had taken.
};

}  // namespace plotvista
