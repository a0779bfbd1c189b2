#pragma once

#include <optional>
#include <string>

#include "platform/files/volumes.h"
#include "receiver/recording/session_names.h"

namespace plotvista {

/// A data file that is being written, and that ends on a whole record even when the volume runs full.
struct RecordFile {
  /// Nothing without a name, when a file on either volume has it, and when it cannot be created. It replaces no other,
  /// even after a failed read.
  static std::optional<RecordFile> Create(const std::optional<std::string>& name, Volume volume);
  /// With the day's next name, or with the one after it where a folder could not be read for a moment.
  static std::optional<RecordFile> Create(SessionFile kind, Volume volume);

  /// All of the record, or none of it.
  [[nodiscard]] bool Append(ByteSpan record);

  /// Once nothing more is to be appended: a file without a record is of no use to anyone.
  void DeleteIfEmpty() const;

  std::string name;
  Volume volume;
  File stream;
};

}  // namespace plotvista
