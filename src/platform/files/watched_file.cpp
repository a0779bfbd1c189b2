#include "platform/files/watched_file.h"

#include "platform/files/unreadable_files.h"
#include "platform/time/device_clock.h"

namespace plotvista {
namespace {

/// A bad sector takes up to seconds to fail again.
constexpr std::chrono::minutes kRetryInterval{1};

}  // namespace

bool WatchedFile::ReadAt(std::uint64_t offset, MutableByteSpan buffer) {
  if (unreadable_.contains(offset)) return false;
  if (file_.ReadAt(offset, buffer) == buffer.size()) return true;
  if (unreadable_.empty()) nextTry_ = TheClock().Now() + kRetryInterval;
  unreadable_.insert(offset);
  ReportDamage();
  return false;
}

void WatchedFile::ReportDamage() const { ReportUnreadableFile(FileNameOf(Path())); }

std::optional<File> WatchedFile::FindAgain() {
  if (unreadable_.empty() || (file_.IsInPlace() && TheClock().Now() < nextTry_)) return std::nullopt;
  nextTry_ = TheClock().Now() + kRetryInterval;
  Result<File> found = File::Open(Path(), OpenMode::Read);
  std::uint8_t probe[1];
  if (!found || found->ReadAt(*unreadable_.begin(), probe) != 1) return std::nullopt;
  return std::move(*found);
}

void WatchedFile::Replace(File file) {
  file_ = std::move(file);
  unreadable_.clear();
  ReportReadableFile(FileNameOf(Path()));
}

}  // namespace plotvista
