#include "platform/files/file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

namespace plotvista {
namespace {

constexpr std::size_t kReadAhead = 8192;
constexpr mode_t kNewFileMode = 0666;
constexpr std::string_view kDraftPrefix = ".draft-";

int OpenFlags(OpenMode mode) {
  switch (mode) {
    case OpenMode::Read: return O_RDONLY;
    case OpenMode::Update: return O_RDWR;
    case OpenMode::Create:
    case OpenMode::Append: return O_RDWR | O_CREAT;
  }
  return O_RDONLY;
}

/// The mark is a shared lock of the open file description: it hinders nobody, and ends with the descriptor.
struct flock WholeFileLock(short type) {
  struct flock lock {};
  lock.l_type = type;
  lock.l_whence = SEEK_SET;
  return lock;
}

/// The draft stays open until it has its name, so that it never looks abandoned.
Result<void> WriteAndRename(const std::filesystem::path& draft, ByteSpan contents, const std::filesystem::path& path) {
  Result<File> file = File::Open(draft, OpenMode::Create);
  if (!file || !file->WriteFileBytes(contents) || !file->FlushFile()) return SystemFailure("write", path.native());
  if (rename(draft.c_str(), path.c_str()) != 0) return SystemFailure("replace", path.native());
  return SyncFolder(path.parent_path());
}

}  // namespace

Result<File> File::Open(const std::filesystem::path& path, OpenMode mode, std::shared_ptr<SpaceLimit> limit) {
  // Without O_NONBLOCK, a named pipe of that name would block the open for good.
  Descriptor descriptor(open(path.c_str(), OpenFlags(mode) | O_CLOEXEC | O_NONBLOCK, kNewFileMode));
  struct stat status {};
  if (!descriptor || fstat(descriptor.Get(), &status) != 0) return SystemFailure("open", path.native());
  if (!S_ISREG(status.st_mode)) return Failure{"cannot open " + path.native() + ": it is not a regular file"};

  MarkFileInUse(descriptor.Get());
  File file(path, std::move(descriptor), std::move(limit));
  if (mode == OpenMode::Create && !file.Truncate(0)) return SystemFailure("empty", path.native());
  if (mode == OpenMode::Append) file.SeekFile(0, SeekOrigin::End);
  return file;
}

std::size_t File::ReadFileBytes(MutableByteSpan buffer) {
  if (buffer.size() >= kReadAhead) {
    const std::size_t count = ReadAt(position_, buffer);
    position_ += count;
    return count;
  }
  std::size_t done = 0;
  while (done < buffer.size()) {
    const ByteSpan ahead = Ahead();
    if (ahead.empty()) break;
    const std::size_t count = std::min(ahead.size(), buffer.size() - done);
    std::copy_n(ahead.data(), count, buffer.data() + done);
    done += count;
    position_ += count;
  }
  return done;
}

std::size_t File::ReadAt(std::uint64_t offset, MutableByteSpan buffer) const {
  std::size_t done = 0;
  while (done < buffer.size()) {
    const ssize_t count = TEMP_FAILURE_RETRY(
        pread(descriptor_.Get(), buffer.data() + done, buffer.size() - done, static_cast<off_t>(offset + done)));
    if (count <= 0) break;
    done += static_cast<std::size_t>(count);
  }
  return done;
}

std::optional<std::string> File::ReadTextLine(std::size_t longest) {
  std::string line;
  while (line.size() < longest && !line.ends_with('\n')) {
    std::string_view piece = AsText(Ahead()).substr(0, longest - line.size());
    if (piece.empty()) {
      if (IsEndOfFile()) break;
      position_ -= line.size();  // A piece would pass for a line.
      return std::nullopt;
    }
    if (const std::size_t end = piece.find('\n'); end != std::string_view::npos) piece = piece.substr(0, end + 1);
    line += piece;
    position_ += piece.size();
  }
  if (line.empty()) return std::nullopt;
  return line;
}

ByteSpan File::Ahead() {
  if (position_ < bufferStart_ || position_ >= bufferStart_ + buffer_.size()) {
    bufferStart_ = position_;
    buffer_.resize(kReadAhead);
    buffer_.resize(ReadAt(position_, buffer_));
  }
  return ByteSpan(buffer_).subspan(position_ - bufferStart_);
}

bool File::IsInPlace() const {
  struct stat opened {
  }, named{};
  return fstat(descriptor_.Get(), &opened) == 0 && stat(path_.c_str(), &named) == 0 && opened.st_dev == named.st_dev &&
         opened.st_ino == named.st_ino;
}

bool File::WriteFileBytes(ByteSpan bytes) {
  ranOutOfSpace_ = false;
  if (!IsInPlace()) return false;
  if (!ReserveSpace(position_ + bytes.size())) {
    ranOutOfSpace_ = true;
    return false;
  }
  NoteChange();
  while (!bytes.empty()) {
    const ssize_t count =
        TEMP_FAILURE_RETRY(pwrite(descriptor_.Get(), bytes.data(), bytes.size(), static_cast<off_t>(position_)));
    if (count <= 0) {
      ranOutOfSpace_ = errno == ENOSPC || errno == EDQUOT;
      return false;
    }
    position_ += static_cast<std::uint64_t>(count);
    bytes = bytes.subspan(static_cast<std::size_t>(count));
  }
  return true;
}

bool File::ReserveSpace(std::uint64_t end) {
  if (!limit_ || !limit_->Free()) return true;
  const std::uint64_t size = Size();
  return end <= size || limit_->Take(end - size);
}

void File::NoteChange() {
  constexpr auto kMark = static_cast<mode_t>(kSavedMark);
  buffer_.clear();
  unflushed_ = true;
  struct stat status {};
  if (fstat(descriptor_.Get(), &status) == 0 && (status.st_mode & kMark) != 0) {
    fchmod(descriptor_.Get(), status.st_mode & ALLPERMS & ~kMark);
  }
}

bool File::Truncate(std::uint64_t size) {
  const std::uint64_t formerSize = Size();
  if (size > formerSize) return false;
  NoteChange();
  if (size < formerSize && ftruncate(descriptor_.Get(), static_cast<off_t>(size)) != 0) return false;
  if (limit_) limit_->GiveBack(formerSize - size);
  position_ = std::min(position_, size);
  return true;
}

bool File::FlushFile() {
  if (unflushed_ && !(SyncFile() && IsInPlace())) return false;
  unflushed_ = false;
  return true;
}

bool File::SyncFile() const { return fdatasync(descriptor_.Get()) == 0; }

bool File::CloseFile() {
  const bool flushed = FlushFile();
  buffer_.clear();
  return descriptor_.Close() && flushed;
}

bool File::SeekFile(std::int64_t offset, SeekOrigin origin) {
  if (origin == SeekOrigin::Current) offset += static_cast<std::int64_t>(position_);
  if (origin == SeekOrigin::End) offset += static_cast<std::int64_t>(Size());
  if (offset < 0) return false;
  position_ = static_cast<std::uint64_t>(offset);
  return true;
}

std::uint64_t File::Size() const {
  struct stat status {};
  return fstat(descriptor_.Get(), &status) == 0 ? static_cast<std::uint64_t>(status.st_size) : 0;
}

void MarkFileInUse(int descriptor) {
  struct flock lock = WholeFileLock(F_RDLCK);
  fcntl(descriptor, F_OFD_SETLK, &lock);
}

bool IsFileInUse(const std::filesystem::path& path) {
  const Descriptor descriptor(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  // What we may not read, no `File` has open.
  if (!descriptor) return errno != ENOENT && errno != EACCES;
  struct flock conflict = WholeFileLock(F_WRLCK);
  return fcntl(descriptor.Get(), F_OFD_GETLK, &conflict) == 0 && conflict.l_type != F_UNLCK;
}

Result<Bytes> ReadWholeFile(const std::filesystem::path& path) {
  const Result<File> file = File::Open(path, OpenMode::Read);
  if (!file) return file.Error();
  Bytes contents(file->Size());
  if (file->ReadAt(0, contents) != contents.size()) return SystemFailure("read", path.native());
  return contents;
}

Result<void> ReplaceFile(const std::filesystem::path& path, ByteSpan contents,
                         const std::shared_ptr<SpaceLimit>& limit) {
  if (limit && !limit->Take(contents.size())) return Failure{"cannot write " + path.native() + ": the volume is full"};
  std::error_code missing;
  const std::uint64_t formerSize = std::filesystem::file_size(path, missing);

  const std::filesystem::path draft = path.parent_path() / DraftFileName();
  Result<void> result = WriteAndRename(draft, contents, path);
  if (!result) unlink(draft.c_str());

  if (limit && !result) limit->GiveBack(contents.size());
  if (limit && result && !missing) limit->GiveBack(formerSize);
  return result;
}

Result<void> SyncFolder(const std::filesystem::path& folder) {
  const Descriptor descriptor(open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (descriptor && fsync(descriptor.Get()) == 0) return {};
  // A folder that we may not read, or a file system without this request, writes the names in its own time.
  if (errno == EACCES || errno == EINVAL) return {};
  return SystemFailure("write", folder.native());
}

std::string DraftFileName() { return std::string(kDraftPrefix) + std::to_string(gettid()); }

void DeleteAbandonedDrafts(const std::filesystem::path& folder) {
  std::error_code error;
  for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    const std::filesystem::path& path = entry->path();
    if (path.filename().native().starts_with(kDraftPrefix) && !IsFileInUse(path)) unlink(path.c_str());
  }
}

}  // namespace plotvista
