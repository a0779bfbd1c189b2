#pragma once

#include <cstdint>
#include <limits>
#include <string_view>

namespace plotvista::test {

/// While it lives, this program cannot read those bytes of any file of that name, open ones and deleted ones too: as at
/// a bad sector, or on a card that was pulled out. One at a time. Linking it replaces the program's calls of `pread`.
class BadSectors {
 public:
  explicit BadSectors(std::string_view fileName, std::uint64_t from = 0,
                      std::uint64_t to = std::numeric_limits<std::uint64_t>::max());
  ~BadSectors();
  /// The trouble is over once so many reads have failed.
  void EndAfter(int failures);
  /// How often the program has tried so far.
  int CountTries() const;
  BadSectors(const BadSectors&) = delete;
  BadSectors& operator=(const BadSectors&) = delete;
};

/// While it lives, this program cannot read the names in any folder from that one on, or not until it has failed so
/// often. One at a time. Linking it replaces the program's calls of `readdir`.
class BadNames {
 public:
  explicit BadNames(std::string_view first, int failures = std::numeric_limits<int>::max());
  ~BadNames();
  BadNames(const BadNames&) = delete;
  BadNames& operator=(const BadNames&) = delete;
};

}  // namespace plotvista::test
