#include "platform/files/watched_file.h"

#include <algorithm>

#include "platform/files/unreadable_files.h"
#include "platform/time/device_clock.h"

namespace plotvista {
namespace {

constexpr std::chrono::minutes kFirstInterval{1};

}  // namespace

WatchedFile::WatchedFile(File file) : file_(std::move(file)) {
  std::error_code gone;
  written_ = std::filesystem::last_write_time(Path(), gone);
}

bool WatchedFile::ReadAt(std::uint64_t offset, MutableByteSpan buffer) {
  if (IsGivenUp(offset, buffer.size())) return false;
  if (file_.ReadAt(offset, buffer) == buffer.size()) return true;
  if (failedReads_.empty()) {
    interval_ = kFirstInterval;
    nextTry_ = file_.IsInPlace() ? TheClock().Now() + interval_ : Duration{};
  }
  failedReads_.push_back({offset, buffer.size()});
  ReportDamage();
  return false;
}

bool WatchedFile::IsGivenUp(std::uint64_t offset, std::size_t size) const {
  return std::ranges::any_of(failedReads_, [=](const FailedRead& failed) {
    return offset <= failed.offset && failed.offset + failed.size <= offset + size;
  });
}

void WatchedFile::ReportDamage() const { ReportUnreadableFile(FileNameOf(Path())); }

bool WatchedFile::Recover(const std::function<bool(const File&)>& isSame) {
  if (failedReads_.empty()) return false;
  std::error_code error;
  if (!std::filesystem::exists(Path(), error)) {
    nextTry_ = {};
    return false;
  }
  if (TheClock().Now() < nextTry_) return false;
  interval_ *= 2;
  nextTry_ = TheClock().Now() + interval_;
  if (file_.IsInPlace()) return ReadAgain();

  Result<File> found = File::Open(Path(), OpenMode::Read);
  if (!found || !isSame(*found)) return false;
  file_ = std::move(*found);
  failedReads_.clear();  // The card was away. What is wrong with the card itself shows when it is needed.
  ReportReadableFile(FileNameOf(Path()));
  return true;
}

/// Ends with the first that fails again, and leaves it for last.
bool WatchedFile::ReadAgain() {
  const std::size_t count = failedReads_.size();
  for (Bytes buffer; !failedReads_.empty(); failedReads_.pop_front()) {
    buffer.resize(failedReads_.front().size);
    if (file_.ReadAt(failedReads_.front().offset, buffer) == buffer.size()) continue;
    failedReads_.splice(failedReads_.end(), failedReads_, failedReads_.begin());
    break;
  }
  if (failedReads_.empty()) ReportReadableFile(FileNameOf(Path()));
  return failedReads_.size() < count;
}

bool WatchedFile::HasChanged() const {
  std::error_code gone;
  const auto written = std::filesystem::last_write_time(Path(), gone);
  return !gone && written != written_;
}

}  // namespace plotvista
