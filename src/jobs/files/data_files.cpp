#include "jobs/files/data_files.h"

#include <algorithm>
#include <ranges>
#include <set>

#include "base/text.h"
#include "jobs/logging/job_store.h"
#include "platform/files/names.h"
#include "receiver/recording/vector_records.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

constexpr std::string_view kDataExtensions[] = {kJobExtension, kLibraryExtension, ".IMI", ".TIF"};
constexpr int kRawCompanionCount = 100;

/// With the dot.
std::string_view ExtensionOf(std::string_view name) { return name.substr(BaseNameOf(name).size()); }

bool StartsWithDigits(std::string_view text, std::size_t count) {
  return text.size() >= count && std::ranges::all_of(text.substr(0, count), IsDigit);
}

bool IsRawCompanion(std::string_view name) {
  const std::string_view extension = ExtensionOf(name);
  return StartsWithIgnoringCase(extension, ".R") && StartsWithDigits(extension.substr(2), 2);
}

bool IsCompanion(std::string_view name) {
  return StartsWithIgnoringCase(ExtensionOf(name), kJobWaypointsExtension) || IsRawCompanion(name);
}

bool IsCompanionOf(std::string_view name, std::string_view owner) {
  return HasExtension(owner, kJobExtension) && IsCompanion(name) &&
         CompareFolded(BaseNameOf(name), BaseNameOf(owner)) == 0;
}

/// The job of a companion; any other file itself.
std::string OwnerOf(std::string_view name) {
  return IsCompanion(name) ? std::string(BaseNameOf(name)).append(kJobExtension) : std::string(name);
}

struct OrderedFolded {
  bool operator()(std::string_view a, std::string_view b) const { return CompareFoldedN(a, b, std::string::npos) < 0; }
};

/// Its extension is the day of the year.
bool IsSurveyFile(std::string_view name) {
  const std::string_view extension = ExtensionOf(name);
  return (StartsWithIgnoringCase(name, "R") || StartsWithIgnoringCase(name, "O")) && !extension.empty() &&
         StartsWithDigits(extension.substr(1), 3);
}

bool DeleteUnlessInUse(std::string_view name, Volume volume) {
  return !VolumeFolder(volume).IsInUse(name) && DeleteFileOnVolume(name, volume);
}

FileList ListDataFilesThat(Volume volume, std::predicate<FileListEntry> auto wanted) {
  FileList files = ListDataFiles(volume, Companions::With);
  std::erase_if(files.entries, std::not_fn(wanted));
  return files;
}

/// Whether all of `part` from `offset` on stands in `whole` too. False also when either cannot be read.
bool IsBeginningOf(const File& whole, const File& part, std::uint64_t offset = 0) {
  constexpr std::size_t kChunkSize = 1 << 16;
  Bytes chunk(kChunkSize), other(kChunkSize);
  while (offset < part.Size()) {
    const std::size_t count = part.ReadAt(offset, chunk);
    other.resize(count);
    if (count == 0 || whole.ReadAt(offset, other) != count || !std::equal(other.begin(), other.end(), chunk.begin())) {
      return false;
    }
    offset += count;
  }
  return true;
}

bool IsSameOnSdCard(const std::string& name) {
  const Result<File> ours = OpenFileOnVolume(name, Volume::Internal);
  const Result<File> onCard = OpenFileOnVolume(name, Volume::Card);
  return ours && onCard && ours->Size() == onCard->Size() && IsBeginningOf(*ours, *onCard);
}

/// Where each file is on the card, or is to be.
std::vector<std::filesystem::path> LocateOnSdCard(const std::vector<FileListEntry>& files) {
  std::vector<std::string> names;
  std::ranges::transform(files, std::back_inserter(names), &FileListEntry::name);
  return VolumeFolder(Volume::Card).LocateAll(names);
}

bool CopyFileToSdCard(const std::string& name, const std::filesystem::path& target) {
  if (IsFileInUse(target)) {
    // What is logged into a file that has been replaced would be lost. But a map that is read there may be ours.
    if (!IsSameOnSdCard(name)) return false;
  } else if (!VolumeFolder(Volume::Internal).CopyTo(name, VolumeFolder(Volume::Card), target)) {
    return false;
  }
  const std::optional<FileListEntry> present = VolumeFolder(Volume::Internal).Find(name);
  std::error_code error;
  // A recording may have gone on meanwhile, and end before its next write would tell.
  if (present && present->size == file_size(target, error)) ClearArchiveAttribute(name, Volume::Internal);
  return true;
}

}  // namespace

bool HasExtension(std::string_view name, std::string_view extension) {
  return EqualsIgnoringCase(ExtensionOf(name), extension);
}

bool IsDataFileName(std::string_view name, Companions companions) {
  return std::ranges::any_of(kDataExtensions, [name](auto extension) { return HasExtension(name, extension); }) ||
         IsSurveyFile(name) || (companions == Companions::With && IsCompanion(name));
}

FileList ListDataFiles(Volume volume, Companions companions) {
  FileList files = VolumeFolder(volume).List();
  std::erase_if(files.entries,
                [=](const FileListEntry& file) { return file.IsFolder() || !IsDataFileName(file.name, companions); });
  std::ranges::stable_sort(files.entries, {}, [](const FileListEntry& file) { return ToGpsSeconds(file.modified); });
  return files;
}

bool KeepNewest(std::vector<FileListEntry>& files, std::size_t most) {
  if (files.size() <= most) return false;
  std::vector<std::pair<std::int64_t, std::size_t>> times;  // Each with its place, so that no two are equal
  for (const FileListEntry& file : files) times.emplace_back(ToGpsSeconds(file.modified), times.size());
  std::vector<std::pair<std::int64_t, std::size_t>> sorted = times;
  const auto firstKept = sorted.end() - static_cast<std::ptrdiff_t>(most);
  std::ranges::nth_element(sorted, firstKept);

  std::vector<FileListEntry> newest;
  for (std::size_t i = 0; i < files.size(); ++i) {
    if (times[i] >= *firstKept) newest.push_back(std::move(files[i]));
  }
  files = std::move(newest);
  return true;
}

std::uint64_t TotalSize(const std::vector<FileListEntry>& files) {
  std::uint64_t total = 0;
  for (const FileListEntry& file : files) total += file.size;
  return total;
}

bool IsStillThere(const FileListEntry& listed, Volume volume) {
  const std::optional<FileListEntry> present = VolumeFolder(volume).Find(listed.name);
  return present && present->size == listed.size && present->modified == listed.modified;
}

std::uint64_t SizeWithRawData(const FileListEntry& file, Volume volume) {
  const FileList rawData = ListDataFilesThat(volume, [&file](const FileListEntry& other) {
    return IsRawCompanion(other.name) && IsCompanionOf(other.name, file.name);
  });
  return file.size + TotalSize(rawData.entries);
}

bool DeleteDataFile(std::string_view name, Volume volume) {
  if (!DeleteUnlessInUse(name, volume)) return false;
  if (!HasExtension(name, kJobExtension)) return true;
  const std::string base(BaseNameOf(name));
  DeleteUnlessInUse(base + std::string(kJobWaypointsExtension), volume);
  for (int number = 0; number < kRawCompanionCount; ++number) {
    if (!DeleteUnlessInUse(base + Format(".R%02d", number), volume)) break;
  }
  return true;
}

bool DeleteDataFiles(const std::vector<FileListEntry>& listed, Volume volume) {
  bool deleted = true;
  for (const FileListEntry& file : listed) {
    deleted &= IsStillThere(file, volume) && DeleteUnlessInUse(file.name, volume);
  }
  const FileList left = ListDataFiles(volume, Companions::With);
  if (!left.isWhole) return false;  // Each companion may still have its job.
  std::set<std::string, OrderedFolded> names;
  for (const FileListEntry& file : left.entries) names.insert(file.name);
  for (const FileListEntry& file : left.entries) {
    if (!names.contains(OwnerOf(file.name))) deleted &= DeleteUnlessInUse(file.name, volume);
  }
  return deleted;
}

FileList AllFilesToCopy() { return ListDataFiles(Volume::Internal, Companions::With); }

FileList NewFilesToCopy() {
  return ListDataFilesThat(Volume::Internal,
                           [](const FileListEntry& file) { return file.attributes.Has(FileAttribute::Archive); });
}

FileList FilesToCopyWith(std::string_view name) {
  FileList files =
      ListDataFilesThat(Volume::Internal, [name](const FileListEntry& file) { return IsCompanionOf(file.name, name); });
  // A file that has gone meanwhile stays on the list, so that the copy fails.
  files.entries.insert(files.entries.begin(),
                       VolumeFolder(Volume::Internal).Find(name).value_or(FileListEntry{std::string(name)}));
  return files;
}

bool HasRoomOnSdCard(const std::vector<FileListEntry>& files) {
  const std::optional<VolumeSpace> space = QueryVolumeSpace(Volume::Card);
  return space && TotalSize(files) < space->freeBytes;
}

std::vector<std::string> FilesWithOwnWorkOnSdCard(const std::vector<FileListEntry>& files) {
  std::vector<std::string> names;
  const std::vector<std::filesystem::path> places = LocateOnSdCard(files);
  for (std::size_t i = 0; i < files.size(); ++i) {
    const FileListEntry& file = files[i];
    std::error_code error;
    const bool isMissing = !places[i].empty() && !exists(places[i], error) && !error;
    if (isMissing && IsVolumePresent(Volume::Card)) continue;  // It is new there.
    const Result<File> onCard = File::Open(places[i], OpenMode::Read);
    const Result<File> ours = OpenFileOnVolume(file.name, Volume::Internal);
    // Surveys and jobs only grow, so an earlier copy is the beginning of ours. But a vector file's header counts its
    // points.
    const bool isSurvey = IsSurveyFile(file.name);
    const bool grows = isSurvey || HasExtension(file.name, kJobExtension);
    const bool isOurs = onCard && ours && (grows || onCard->Size() == ours->Size()) &&
                        IsBeginningOf(*ours, *onCard, isSurvey ? VectorFileHeader::kSize : 0);
    if (!isOurs) names.push_back(file.name);
  }
  return names;
}

Result<void> CopyFilesToSdCard(const FileList& files) {
  const std::vector<std::filesystem::path> targets = LocateOnSdCard(files.entries);
  bool areCopied = files.isWhole, haveRoom = true;
  for (std::size_t i = 0; i < targets.size(); ++i) {
    const FileListEntry& file = files.entries[i];
    if (CopyFileToSdCard(file.name, targets[i])) continue;
    areCopied = false;
    haveRoom &= HasRoomOnSdCard({file});
  }
  if (areCopied) return {};
  return Failure{haveRoom ? "" : std::string(Text(TextId::NotEnoughSpace))};
}

}  // namespace plotvista
