#pragma once

#include <filesystem>
#include <functional>

namespace plotvista::test {

/// While it lives, each write of this program to a file first calls a function with its path, on several threads at
/// once: a slow medium is one that waits there. One at a time. Linking it replaces the program's calls of `pwrite`.
class WriteWatch {
 public:
  using Action = std::function<void(const std::filesystem::path&)>;

  explicit WriteWatch(Action onWrite);
  ~WriteWatch();
};

}  // namespace plotvista::test
