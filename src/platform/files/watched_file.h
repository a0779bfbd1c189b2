#pragma once

#include <optional>
#include <set>

#include "platform/files/file.h"
#include "platform/time/clock.h"

namespace plotvista {

/// A map's file, which stays open for as long as the program runs. When it cannot be read, the user is told, and it can
/// be found again when its card is back. Main thread only.
class WatchedFile {
 public:
  explicit WatchedFile(File file) : file_(std::move(file)) {}

  const std::filesystem::path& Path() const { return file_.Path(); }
  std::uint64_t Size() const { return file_.Size(); }

  /// Fills all of `buffer`, or fails; then also, and at once, when it is asked for that place again.
  bool ReadAt(std::uint64_t offset, MutableByteSpan buffer);
  /// For a part that can be read but makes no sense.
  void ReportDamage() const;

  /// After a failed read: the file under its name, once that read would succeed. Ask at each refresh.
  std::optional<File> FindAgain();
  void Replace(File file);

 private:
  File file_;
  std::set<std::uint64_t> unreadable_;  ///< The offsets of failed reads.
  Duration nextTry_{};
};

}  // namespace plotvista
