#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "base/bytes.h"
#include "base/result.h"
#include "platform/descriptor.h"
#include "platform/files/space_limit.h"

namespace plotvista {

enum class OpenMode {
  Read,
  Create,  ///< read and write; a file that exists is emptied
  Update,  ///< read and write a file that exists
  Append,  ///< read and write, starting at the end; a missing file is created
};

enum class SeekOrigin { Start, Current, End };

/// An open file, for one thread at a time. Reads are buffered; writes are not, so that each reports its own failure.
class File {
 public:
  /// Opens a regular file by its path on this machine. The application names its files by volume: see volumes.h.
  static Result<File> Open(const std::filesystem::path& path, OpenMode mode, std::shared_ptr<SpaceLimit> limit = {});

  File(File&&) noexcept = default;
  File& operator=(File&&) noexcept = default;

  /// The number of bytes read: fewer than asked for at the end of the file and on an error.
  std::size_t ReadFileBytes(MutableByteSpan buffer);
  /// The same from `offset`. It leaves the position alone, and several threads may call it at once.
  std::size_t ReadAt(std::uint64_t offset, MutableByteSpan buffer) const;
  /// The next line with its line feed, or its first `longest` characters; nothing at the end of the file, and before a
  /// line that cannot be read whole.
  std::optional<std::string> ReadTextLine(std::size_t longest = 65536);

  /// False when not all was written, and when the file has lost the name that it was opened by.
  [[nodiscard]] bool WriteFileBytes(ByteSpan bytes);
  /// Cuts the file to `size` bytes, as after a record that was written in part.
  [[nodiscard]] bool Truncate(std::uint64_t size);
  /// Waits until what was written is on the storage medium.
  [[nodiscard]] bool FlushFile();
  /// The same, for a thread that does not write: another one may do so meanwhile.
  [[nodiscard]] bool SyncFile() const;
  /// Flushes and closes. The destructor only closes.
  [[nodiscard]] bool CloseFile();

  /// False, with the position unchanged, for a place before the start.
  bool SeekFile(std::int64_t offset, SeekOrigin origin = SeekOrigin::Start);
  std::uint64_t Position() const { return position_; }
  std::uint64_t Size() const;
  bool IsEndOfFile() const { return position_ >= Size(); }
  const std::filesystem::path& Path() const { return path_; }
  /// False once the file has gone with its card. Linux would go on taking what is written to it.
  bool IsInPlace() const;

  /// Whether the last failed write failed for lack of space.
  bool RanOutOfSpace() const { return ranOutOfSpace_; }

 private:
  File(std::filesystem::path path, Descriptor descriptor, std::shared_ptr<SpaceLimit> limit)
      : path_(std::move(path)), descriptor_(std::move(descriptor)), limit_(std::move(limit)) {}

  /// The buffered bytes from the position on, read ahead if need be; empty at the end of the file.
  ByteSpan Ahead();
  bool ReserveSpace(std::uint64_t end);
  void NoteChange();

  std::filesystem::path path_;
  Descriptor descriptor_;
  std::shared_ptr<SpaceLimit> limit_;
  std::uint64_t position_ = 0;
  Bytes buffer_;
  std::uint64_t bufferStart_ = 0;
  bool unflushed_ = false;
  bool ranOutOfSpace_ = false;
};

/// Whether a `File` has it open, in this program or another. Linux would let anyone delete or replace such a file, and
/// what its owner writes afterwards would be lost without an error. True also when that cannot be told.
bool IsFileInUse(const std::filesystem::path& path);
/// Makes `IsFileInUse` true for a file that a library has opened for reading, until it closes the descriptor.
void MarkFileInUse(int descriptor);

Result<Bytes> ReadWholeFile(const std::filesystem::path& path);

/// Writes a file so that, whatever fails or whenever the power goes, it has either its old or its new contents.
Result<void> ReplaceFile(const std::filesystem::path& path, ByteSpan contents,
                         const std::shared_ptr<SpaceLimit>& limit = {});

/// Waits until the names in the folder are on the storage medium: a new name, or one that was renamed.
Result<void> SyncFolder(const std::filesystem::path& folder);

/// The name under which this thread writes a file that is renamed once it is complete. Listings leave it out.
std::string DraftFileName();
/// Deletes the drafts that a program left in the folder when it was killed or lost its power.
void DeleteAbandonedDrafts(const std::filesystem::path& folder);

/// Linux has no archive attribute. We mark the opposite, "saved elsewhere since the last write", with the sticky bit,
/// which means nothing else on a regular file. So a file that another program puts on a volume counts as new.
inline constexpr std::filesystem::perms kSavedMark = std::filesystem::perms::sticky_bit;

}  // namespace plotvista
