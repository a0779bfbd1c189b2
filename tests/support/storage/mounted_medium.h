#pragma once

#include <filesystem>

namespace plotvista::test {

/// While it lives, this program takes the folder for the root of a medium that is mounted there. Nobody needs the right
/// to mount one. One at a time. Linking it replaces the program's calls of `stat`.
class MountedMedium {
 public:
  explicit MountedMedium(const std::filesystem::path& folder);
  ~MountedMedium();
  MountedMedium(const MountedMedium&) = delete;
  MountedMedium& operator=(const MountedMedium&) = delete;
};

}  // namespace plotvista::test
