#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "jobs/format/job_container.h"
#include "jobs/format/job_stream.h"
#include "platform/files/volumes.h"

namespace plotvista {

/// The open job's file. It stays on the volume where it was opened, whatever the settings say later.
struct JobFile {
  std::string name;
  Volume volume = Volume::Internal;
  /// Nothing for a damaged file, which must not be added to.
  std::optional<std::uint64_t> appendPosition;
  std::optional<JobStream> stream;

  /// An open job keeps its file in use. If it is not, its card has gone, and another may have a job of that name.
  bool IsInPlace() const { return VolumeFolder(volume).IsInUse(name); }

  /// Cuts off a record that was left unfinished. It never creates a file.
  bool OpenForAppend();

  /// The values and the geometry of the feature whose marker was written last. The file must be open for appending.
  void WriteFeature(FeatureIndexEntry& feature, const AttributeValues& values);

  /// One value for each attribute of the feature's type, with the default where the file has none. Nothing when the
  /// file cannot be read, or has gone with its card.
  std::optional<AttributeValues> LoadFeatureValues(const FeatureIndexEntry& feature, const FeatureType& type) const;
};

}  // namespace plotvista
