#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"

// A map container is one file: a member count, a table size, that many directory entries, and the members behind them.
// docs/map-formats.md has the layout.

namespace plotvista {

struct ContainerDirEntry {
  static constexpr std::size_t kStoredSize = 24;
  /// Both fields include their NUL.
  static constexpr std::size_t kBaseNameField = 9;
  static constexpr std::size_t kExtensionField = 7;

  std::string baseName;
  std::string extension;     ///< Without the dot.
  std::uint32_t offset = 0;  ///< From the start of the container.
  std::uint32_t size = 0;

  bool operator==(const ContainerDirEntry&) const = default;
};

/// A member's name, split at its first dot.
struct MemberName {
  explicit MemberName(std::string_view name);

  std::string_view baseName;
  std::string_view extension;
};

class ContainerDirectory {
 public:
  static constexpr std::size_t kHeaderSize = 8;
  static constexpr std::size_t kMaxTableSize = 300;
  static constexpr std::size_t kMaxMembers = 299;
  static constexpr std::size_t kMaxStoredSize = kHeaderSize + kMaxTableSize * ContainerDirEntry::kStoredSize;

  /// `start` is the beginning of a container of `fileSize` bytes: `kMaxStoredSize` bytes, or all there are. Nothing
  /// when the counts are out of bounds, a name is not terminated or a member does not lie inside the file.
  static std::optional<ContainerDirectory> ReadContainerDirectory(ByteSpan start, std::uint64_t fileSize);

  /// The first member of that name, in either case; null when there is none.
  const ContainerDirEntry* FindMember(std::string_view name) const;

  bool operator==(const ContainerDirectory&) const = default;

 private:
  std::vector<ContainerDirEntry> entries_;
};

}  // namespace plotvista
