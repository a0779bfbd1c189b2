#pragma once

#include <functional>
#include <list>

#include "platform/files/file.h"
#include "platform/time/clock.h"

namespace plotvista {

/// A map's file, which stays open for as long as the program runs. When it cannot be read, the user is told, and what
/// failed is tried again: at once when its card is back, and else ever more seldom, as a bad sector takes up to seconds
/// to fail again. Main thread only.
class WatchedFile {
 public:
  explicit WatchedFile(File file);

  const std::filesystem::path& Path() const { return file_.Path(); }
  std::uint64_t Size() const { return file_.Size(); }

  /// Fills all of `buffer`, or fails; then also, and at once, when the same is asked for again.
  bool ReadAt(std::uint64_t offset, MutableByteSpan buffer);
  /// For a part that can be read but makes no sense.
  void ReportDamage() const;

  /// Due at each refresh. True when something that could not be read can be again. `isSame` judges the file that has
  /// the name when the card is back: with another one, what was read before would be wrong.
  bool Recover(const std::function<bool(const File&)>& isSame);
  /// Whether somebody has written or replaced the file since it was opened. Not while it is away with its card.
  bool HasChanged() const;

 private:
  struct FailedRead {
    std::uint64_t offset;
    std::size_t size;
  };

  bool IsGivenUp(std::uint64_t offset, std::size_t size) const;
  bool ReadAgain();

  File file_;
  std::filesystem::file_time_type written_;
  std::list<FailedRead> failedReads_;
  Duration interval_{};
  Duration nextTry_{};
};

}  // namespace plotvista
