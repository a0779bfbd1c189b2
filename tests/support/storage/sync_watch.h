#pragma once

#include <filesystem>
#include <functional>

namespace plotvista::test {

struct MediumFailure {};

/// While it lives, each wait of this program for a storage medium (`fsync`, `fdatasync`) first calls a function, with
/// the file or folder that is waited for. One at a time. Linking it replaces the program's calls. A function that
/// throws a `MediumFailure` makes the wait fail.
class SyncWatch {
 public:
  using Action = std::function<void(const std::filesystem::path&)>;

  explicit SyncWatch(Action onSync);
  ~SyncWatch();
};

}  // namespace plotvista::test
