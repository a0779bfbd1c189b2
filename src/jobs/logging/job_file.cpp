#include "jobs/logging/job_file.h"

#include <algorithm>

#include "jobs/format/job_reader.h"

namespace plotvista {
namespace {

/// With a text of the greatest length.
constexpr std::uint64_t kLargestValueRecord = 0x8000 + 8;

}  // namespace

bool JobFile::OpenForAppend() {
  Result<File> file = OpenFileOnVolume(name, volume, OpenMode::Update);
  if (!file || !appendPosition || file->Size() < *appendPosition) return false;
  if (!file->Truncate(*appendPosition) || !file->SeekFile(0, SeekOrigin::End)) return false;
  stream.emplace(std::move(*file));
  return true;
}

void JobFile::WriteFeature(FeatureIndexEntry& feature, const AttributeValues& values) {
  feature.valuePosition = stream->Position();
  for (const AttributeValue& value : values) stream->Write(ToRecord(value));
  stream->Write(SkippedBlockRecord{});
  if (!feature.geometry) return;
  for (JobRecord& part : feature.geometry->ToRecords()) stream->Write(std::move(part));
}

std::optional<AttributeValues> JobFile::LoadFeatureValues(const FeatureIndexEntry& feature,
                                                          const FeatureType& type) const {
  if (!IsInPlace()) return std::nullopt;
  if (feature.valuePosition == 0) return ReadAttributeValues({}, type.attributes);
  const Result<File> file = OpenFileOnVolume(name, volume);
  if (!file || file->Size() < feature.valuePosition) return std::nullopt;
  Bytes bytes(std::min(type.attributes.size() * kLargestValueRecord, file->Size() - feature.valuePosition));
  // The rest would be defaults, and take the place of the user's values when the feature is stored again.
  if (file->ReadAt(feature.valuePosition, bytes) != bytes.size()) return std::nullopt;
  return ReadAttributeValues(bytes, type.attributes);
}

}  // namespace plotvista
