#include "platform/files/folder.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "base/code_page.h"
#include "base/text.h"
#include "platform/files/names.h"

namespace plotvista {
namespace {

namespace fs = std::filesystem;

struct EntryNames {
  std::vector<std::string> names;
  bool isWhole = true;
};

/// The names of the folder's entries that Windows-1252 can spell, in a fixed order. A missing folder has none.
EntryNames ReadEntryNames(const fs::path& folder) {
  EntryNames entries;
  std::vector<std::string>& names = entries.names;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error); !error && entry != fs::directory_iterator();
       entry.increment(error)) {
    const std::string onDisk = entry->path().filename();
    std::string name = Utf8ToWindows1252(onDisk);
    if (Windows1252ToUtf8(name) == onDisk) names.push_back(std::move(name));
  }
  entries.isWhole = !error || error == std::errc::no_such_file_or_directory || error == std::errc::not_a_directory;
  std::ranges::sort(names, [](const std::string& a, const std::string& b) {
    const int order = CompareFoldedN(a, b, std::string::npos);
    return order != 0 ? order < 0 : a < b;
  });
  return entries;
}

/// Of those names, the one that has the name in whatever case; for a new name, the name itself.
std::string_view FindEntry(const std::vector<std::string>& entries, std::string_view name) {
  const auto alike = std::ranges::equal_range(entries, name, [](std::string_view a, std::string_view b) {
    return CompareFoldedN(a, b, std::string::npos) < 0;
  });
  if (std::ranges::find(alike, name) != alike.end()) return name;
  const auto other =
      std::ranges::find_if(alike, [name](const std::string& entry) { return CompareFolded(entry, name) == 0; });
  return other != alike.end() ? *other : name;
}

/// Nothing where no file or folder is, and where `error` says that this is unknown.
std::optional<FileListEntry> Describe(const fs::path& path, std::error_code& error) {
  struct stat status {};
  if (stat(path.c_str(), &status) != 0 && errno != ENOENT) error.assign(errno, std::generic_category());
  const bool isFile = S_ISREG(status.st_mode);
  if (!isFile && !S_ISDIR(status.st_mode)) return std::nullopt;

  FileListEntry entry{.name = Utf8ToWindows1252(path.filename().native()),
                      .size = isFile ? static_cast<std::uint64_t>(status.st_size) : 0,
                      .modified = ToCalendarTime(status.st_mtime - kGpsEpochInUnixTime)};
  entry.attributes.Set(FileAttribute::Folder, !isFile);
  entry.attributes.Set(FileAttribute::ReadOnly, (status.st_mode & S_IWUSR) == 0);
  entry.attributes.Set(FileAttribute::Archive, isFile && (status.st_mode & static_cast<mode_t>(kSavedMark)) == 0);
  return entry;
}

std::uint64_t SizeOrZero(const fs::path& path) {
  std::error_code error;
  const std::optional<FileListEntry> entry = Describe(path, error);
  return entry ? entry->size : 0;
}

}  // namespace

std::string FileListEntry::TimeOfDayText() const {
  return Format("%02d%02d%02d.00", modified.hour, modified.minute, modified.second);
}

bool Folder::Exists() const {
  std::error_code error;
  return fs::is_directory(path_, error);
}

bool Folder::IsWritable() const { return Exists() && access(path_.c_str(), W_OK | X_OK) == 0; }

Result<fs::path> Folder::Locate(std::string_view name) const {
  const std::optional<std::string_view> checked = CheckFileName(name);
  if (!checked) return Failure{"\"" + Windows1252ToUtf8(name) + "\" is not a valid file name"};
  const fs::path exact = path_ / Windows1252ToUtf8(*checked);
  if (access(exact.c_str(), F_OK) == 0) return exact;
  const EntryNames entries = ReadEntryNames(path_);
  if (!entries.isWhole) return Failure{"cannot read the names in " + path_.native()};
  return path_ / Windows1252ToUtf8(FindEntry(entries.names, *checked));
}

std::vector<fs::path> Folder::LocateAll(const std::vector<std::string>& names) const {
  const EntryNames entries = ReadEntryNames(path_);
  std::vector<fs::path> paths;
  for (const std::string& name : names) {
    const std::optional<std::string_view> checked = CheckFileName(name);
    const bool isKnown = checked && entries.isWhole;
    paths.push_back(isKnown ? path_ / Windows1252ToUtf8(FindEntry(entries.names, *checked)) : fs::path());
  }
  return paths;
}

bool Folder::Has(std::string_view name) const {
  if (!CheckFileName(name)) return false;
  const Result<fs::path> path = Locate(name);
  std::error_code error;
  return !path || fs::symlink_status(*path, error).type() != fs::file_type::not_found;
}

Result<File> Folder::Open(std::string_view name, OpenMode mode) const {
  const Result<fs::path> path = Locate(name);
  if (!path) return path.Error();
  return File::Open(*path, mode, limit_);
}

Result<Bytes> Folder::Read(std::string_view name) const {
  const Result<fs::path> path = Locate(name);
  if (!path) return path.Error();
  return ReadWholeFile(*path);
}

Result<void> Folder::Replace(std::string_view name, ByteSpan contents) const {
  const Result<fs::path> path = Locate(name);
  if (!path) return path.Error();
  return ReplaceFile(*path, contents, limit_);
}

Result<void> Folder::Rename(std::string_view name, std::string_view newName) const {
  const Result<fs::path> from = Locate(name);
  if (!from) return from.Error();
  const Result<fs::path> to = Locate(newName);
  if (!to) return to.Error();
  return Move(*from, *to);
}

Result<void> Folder::Move(const fs::path& from, const fs::path& to) const {
  const std::uint64_t replacedSize = from == to ? 0 : SizeOrZero(to);
  if (rename(from.c_str(), to.c_str()) != 0) return SystemFailure("rename", from.native());
  limit_->GiveBack(replacedSize);
  return SyncFolder(path_);
}

Result<void> Folder::CopyTo(std::string_view name, const Folder& destination) const {
  const Result<fs::path> target = destination.Locate(name);
  if (!target) return target.Error();
  return CopyTo(name, destination, *target);
}

Result<void> Folder::CopyTo(std::string_view name, const Folder& destination, const fs::path& target) const {
  constexpr std::size_t kChunkSize = 1 << 16;
  Result<File> source = Open(name, OpenMode::Read);
  if (!source) return source.Error();
  const std::string draftName = DraftFileName();
  const fs::path draftPath = destination.path_ / draftName;
  Result<File> draft = File::Open(draftPath, OpenMode::Create, destination.limit_);
  if (!draft) return draft.Error();

  Bytes chunk(kChunkSize);
  bool copied = true;
  while (copied && !source->IsEndOfFile()) {
    const std::size_t count = source->ReadFileBytes(chunk);
    copied = count > 0 && draft->WriteFileBytes(ByteSpan(chunk).first(count));
  }
  if (copied && draft->CloseFile() && destination.Move(draftPath, target)) return {};

  destination.Delete(draftName);
  return Failure{"cannot copy " + Windows1252ToUtf8(name) + " to " + destination.path_.native() +
                 (draft->RanOutOfSpace() ? ": the volume is full" : "")};
}

bool Folder::Delete(std::string_view name) const {
  const Result<fs::path> path = Locate(name);
  if (!path) return false;
  const std::uint64_t size = SizeOrZero(*path);
  if (unlink(path->c_str()) != 0) return false;
  limit_->GiveBack(size);
  return true;
}

bool Folder::ClearArchiveAttribute(std::string_view name) const {
  const Result<fs::path> path = Locate(name);
  std::error_code error;
  if (!path || !fs::is_regular_file(*path, error)) return false;
  fs::permissions(*path, kSavedMark, fs::perm_options::add, error);
  return !error;
}

bool Folder::IsInUse(std::string_view name) const {
  const Result<fs::path> path = Locate(name);
  return !path || IsFileInUse(*path);
}

FileList Folder::List(std::string_view pattern) const {
  const std::optional<std::string_view> checked = CheckFileName(pattern);
  if (!checked) return {};
  const EntryNames present = ReadEntryNames(path_);
  FileList list{.entries = {}, .isWhole = present.isWhole};
  for (const std::string& name : present.names) {
    if (name.starts_with('.') || CheckFileName(name) != name || !MatchesPattern(name, *checked)) continue;
    std::error_code error;
    if (auto entry = Describe(path_ / Windows1252ToUtf8(name), error)) list.entries.push_back(std::move(*entry));
    if (error) list.isWhole = false;
  }
  return list;
}

std::optional<FileListEntry> Folder::Find(std::string_view name) const {
  const Result<fs::path> path = Locate(name);
  std::error_code error;
  return path ? Describe(*path, error) : std::nullopt;
}

std::optional<VolumeSpace> Folder::Space() const {
  std::error_code error;
  const fs::space_info disk = fs::space(path_, error);
  if (error) return std::nullopt;
  if (!IsWritable()) return VolumeSpace{disk.capacity, 0};
  return VolumeSpace{disk.capacity, std::min<std::uint64_t>(disk.available, limit_->Free().value_or(disk.available))};
}

}  // namespace plotvista
