#pragma once

#include <cstdint>
#include <optional>
#include <tuple>

#include "jobs/format/job_records.h"
#include "platform/files/file.h"
#include "platform/files/paced_writes.h"

namespace plotvista {

/// Tells what a file holds from what another of its name holds.
struct Fingerprint {
  std::uint64_t size = 0;
  std::uint64_t hash = 0xCBF29CE484222325;  ///< FNV-1a

  void Add(ByteSpan bytes);
  bool operator==(const Fingerprint&) const = default;
};

/// Of the file's first `size` bytes. Nothing when they cannot all be read.
std::optional<Fingerprint> FingerprintOf(const File& file, std::uint64_t size);

/// A job file that is open for appending. It always ends on a whole record: what cannot be written is held back, in
/// order, and tried again with the next write. It is used under the global data lock, but for `Flush`. As everybody
/// waits for that lock, a card that takes long for a write gets the next records together, after a pause.
class JobStream {
 public:
  /// `written` is all of `file`, which grows from there on.
  JobStream(File file, const Fingerprint& written) : file_(std::move(file)), written_(written), stored_(written) {}

  void Write(JobRecord record);
  /// Records that are encoded already.
  void Write(ByteSpan records);
  /// True when all that was written so far is on the storage medium. A slow one takes seconds, so never call this with
  /// the global data lock held: no fix could come in.
  [[nodiscard]] bool Flush();

  /// Takes so much of the volume for what is yet to be written, before other files do. The next `Flush` gives back what
  /// is left. Until then zeros follow the last record, which a reader takes for padding.
  void Reserve(std::size_t size);

  /// For a file that is given up, once another has all that was not yet on the storage medium: the office would get it
  /// twice.
  void CutOffUnstored() { std::ignore = file_.Truncate(stored_.size); }

  /// Where the next record will lie.
  std::uint64_t Position() const { return stored_.size + unstored_.size(); }
  /// Whether some of it has not been stored, though that was tried.
  bool HasFailed() const { return isRefused_ && written_.size < Position(); }

  /// What is in the file so far.
  const Fingerprint& Written() const { return written_; }
  const File& GetFile() const { return file_; }
  /// The same file, which has come back with its card.
  void GoOnIn(File file);

 private:
  bool WriteHeldBack();

  File file_;
  Fingerprint written_;
  Fingerprint stored_;  ///< What of it is on the storage medium.
  Bytes unstored_;      ///< All that follows, also what is held back.
  bool isRefused_ = false;
  PacedWrites writes_;
};

}  // namespace plotvista
