#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "jobs/format/job_container.h"
#include "jobs/format/job_stream.h"
#include "platform/files/volumes.h"

namespace plotvista {

inline constexpr std::string_view kJobExtension = ".QPJ";
inline constexpr std::string_view kLibraryExtension = ".QPF";
inline constexpr std::string_view kJobWaypointsExtension = ".QPW";
inline constexpr int kLongestJobName = 8;

/// The open job's file. It stays on the volume where it was opened, whatever the settings say later.
struct JobFile {
  /// Nothing when it cannot be read. Without an `appendPosition` it is damaged, and must not be added to.
  static std::optional<JobFile> Open(std::string_view name, Volume volume, std::optional<std::uint64_t> appendPosition);
  /// Open for appending behind `start`. Nothing when it cannot be written; it replaces no other.
  static std::optional<JobFile> Create(std::string_view name, Volume volume, ByteSpan start);

  /// Cuts off a record that was left unfinished.
  bool OpenForAppend();

  /// False when the file is gone, mostly with its card. It is found again when that is back and nobody has changed the
  /// file, but another card may have a file of that name, too. On a write-protected card it can then only be read.
  bool FindAgain();
  /// Whether it is there, and all that it has got is on the storage medium. What that has refused is tried again.
  bool TakesMore();
  /// For writing: it is gone, or its medium refuses what there is room for, as a card does that has turned read-only.
  bool IsLost() const;
  /// Whose failure it was when the file was not taken for writing.
  const File& RefusedFile() const { return stream ? stream->GetFile() : opened; }
  /// For the job to go on under when this file is lost: "ROADSZ" after "ROADS", or the next free one.
  std::string NextName() const;

  /// The values and the geometry of the feature whose marker was written last. The file must be open for appending.
  void WriteFeature(FeatureIndexEntry& feature, const AttributeValues& values);

  /// One value for each attribute of the feature's type, with the default where the file has none. Nothing when the
  /// file cannot be read, or has gone with its card.
  std::optional<AttributeValues> LoadFeatureValues(const FeatureIndexEntry& feature, const FeatureType& type);

  std::string name;
  Volume volume;
  std::optional<std::uint64_t> appendPosition;
  File opened;  ///< Keeps the file in use, out of a host's reach, also while it is not open for appending.
  Fingerprint contents;
  std::string freeName;  ///< The next one when the file was opened. Later its card may be out, with other files on it.
  std::optional<JobStream> stream;
};

/// "ROADS.QPJ" for the job "ROADS": at most 8 characters of the name.
std::string JobFileNameOf(std::string_view jobName, std::string_view extension = kJobExtension);

/// The file name up to its first dot.
std::string_view BaseNameOf(std::string_view fileName);

/// The first of "JOB1", "JOB2" ... that has no file on either volume, nor has gone on in one; empty when there is none,
/// and when the names on a volume cannot be read.
std::string NextFreeJobName();

}  // namespace plotvista
