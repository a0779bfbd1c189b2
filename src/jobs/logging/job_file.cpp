#include "jobs/logging/job_file.h"

#include <algorithm>
#include <charconv>
#include <set>

#include "base/text.h"
#include "jobs/format/job_reader.h"
#include "platform/files/names.h"
#include "platform/files/unreadable_files.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

/// With a text of the greatest length.
constexpr std::uint64_t kLargestValueRecord = 0x8000 + 8;
constexpr int kLastJobNumber = 99999;

/// Jobs are often told apart by A, B and C, so the letter comes from the other end.
constexpr char kFirstLetterToGoOn = 'Z';

/// Where the names of a card cannot be read, none is.
bool IsTaken(std::string_view jobName) {
  const std::string fileName = JobFileNameOf(jobName);
  return VolumeFolder(Volume::Internal).Find(fileName) || VolumeFolder(Volume::Card).Find(fileName);
}

/// The name with a letter behind it, which takes the place of the last characters where there is no room. Never the
/// name itself: when both files come into one folder, neither may replace the other.
std::string FreeNameAfter(std::string_view jobName) {
  for (std::size_t kept = kLongestJobName - 1; kept > 0; --kept) {
    for (char letter = kFirstLetterToGoOn; letter >= 'A'; --letter) {
      std::string name = std::string(jobName.substr(0, kept)) + letter;
      if (CompareFolded(name, jobName) != 0 && !IsTaken(name)) return name;
    }
  }
  return {};
}

}  // namespace

std::optional<JobFile> JobFile::Open(std::string_view name, Volume volume,
                                     std::optional<std::uint64_t> appendPosition) {
  Result<File> file = OpenFileOnVolume(name, volume);
  if (!file) return std::nullopt;
  const std::optional<Fingerprint> contents = FingerprintOf(*file, file->Size());
  if (!contents) return std::nullopt;
  return JobFile{
      std::string(name), volume, appendPosition, std::move(*file), *contents, FreeNameAfter(BaseNameOf(name)), {}};
}

std::optional<JobFile> JobFile::Create(std::string_view name, Volume volume, ByteSpan start) {
  const Folder& folder = VolumeFolder(volume);
  if (folder.Has(name) || !folder.Replace(name, start)) return std::nullopt;
  std::optional<JobFile> file = Open(name, volume, start.size());
  if (!file || !file->OpenForAppend()) return std::nullopt;
  return file;
}

bool JobFile::OpenForAppend() {
  Result<File> file = OpenFileOnVolume(name, volume, OpenMode::Update);
  const auto kept = file && appendPosition ? FingerprintOf(*file, *appendPosition) : std::nullopt;
  if (!kept || !file->Truncate(kept->size)) return false;
  stream.emplace(std::move(*file), *kept);
  contents = *kept;
  return true;
}

bool JobFile::FindAgain() {
  if (opened.IsInPlace() && RefusedFile().IsInPlace()) return true;
  Result<File> found = OpenFileOnVolume(name, volume);
  Result<File> writable = OpenFileOnVolume(name, volume, OpenMode::Update);
  if (!found) return false;
  const std::optional<Fingerprint> present = FingerprintOf(*found, found->Size());
  present ? ReportReadableFile(name) : ReportUnreadableFile(name);
  const Lock lock = LockGlobalData();
  if (present != (stream ? stream->Written() : contents)) return false;
  if (stream && writable) stream->GoOnIn(std::move(*writable));
  opened = std::move(*found);
  return true;
}

bool JobFile::TakesMore() { return FindAgain() && stream && stream->Flush() && !IsLost(); }

bool JobFile::IsLost() const {
  const Lock lock = LockGlobalData();
  const bool isRefused = stream && stream->HasFailed() && !stream->GetFile().RanOutOfSpace();
  return isRefused || !RefusedFile().IsInPlace() || !IsVolumeWritable(volume);
}

std::string JobFile::NextName() const { return IsTaken(freeName) ? FreeNameAfter(freeName) : freeName; }

void JobFile::WriteFeature(FeatureIndexEntry& feature, const AttributeValues& values) {
  feature.valuePosition = stream->Position();
  for (const AttributeValue& value : values) stream->Write(ToRecord(value));
  stream->Write(SkippedBlockRecord{});
  if (!feature.geometry) return;
  for (JobRecord& part : feature.geometry->ToRecords()) stream->Write(std::move(part));
}

std::optional<AttributeValues> JobFile::LoadFeatureValues(const FeatureIndexEntry& feature, const FeatureType& type) {
  if (!FindAgain()) return std::nullopt;
  if (feature.valuePosition == 0) return ReadAttributeValues({}, type.attributes);
  if (opened.Size() < feature.valuePosition) return std::nullopt;
  Bytes bytes(std::min(type.attributes.size() * kLargestValueRecord, opened.Size() - feature.valuePosition));
  // The rest would be defaults, and take the place of the user's values when the feature is stored again.
  if (opened.ReadAt(feature.valuePosition, bytes) != bytes.size()) return std::nullopt;
  return ReadAttributeValues(bytes, type.attributes);
}

std::string JobFileNameOf(std::string_view jobName, std::string_view extension) {
  return std::string(jobName.substr(0, kLongestJobName)).append(extension);
}

std::string_view BaseNameOf(std::string_view fileName) { return fileName.substr(0, fileName.find('.')); }

std::string NextFreeJobName() {
  constexpr std::string_view kStart = "JOB";
  std::set<int> taken;  // Also by "JOB1Z", in which a "JOB1" has gone on whose card may be out.
  for (const Volume volume : kStorageVolumes) {
    const FileList jobs = VolumeFolder(volume).List("JOB*.QPJ");
    if (!jobs.isWhole) return {};
    for (const FileListEntry& job : jobs.entries) {
      int number = 0;
      std::from_chars(job.name.data() + kStart.size(), job.name.data() + job.name.size(), number);
      taken.insert(number);
    }
  }
  for (int number = 1; number <= kLastJobNumber; ++number) {
    if (!taken.contains(number)) return Format("JOB%d", number);
  }
  return {};
}

}  // namespace plotvista
