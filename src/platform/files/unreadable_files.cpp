#include "platform/files/unreadable_files.h"

#include <algorithm>

#include "base/code_page.h"

namespace plotvista {

void UnreadableFiles::Report(std::string_view name) {
  const std::lock_guard lock(mutex_);
  isTold_.try_emplace(std::string(name), false);
}

void UnreadableFiles::ReportReadable(std::string_view name) {
  const std::lock_guard lock(mutex_);
  if (const auto file = isTold_.find(name); file != isTold_.end()) isTold_.erase(file);
}

std::optional<std::string> UnreadableFiles::TakeUntold() {
  const std::lock_guard lock(mutex_);
  const auto untold = std::ranges::find(isTold_, false, [](const auto& file) { return file.second; });
  if (untold == isTold_.end()) return std::nullopt;
  untold->second = true;
  return untold->first;
}

void ReportUnreadableFile(std::string_view name) {
  if (UnreadableFiles::Exists()) UnreadableFiles::Instance().Report(name);
}

void ReportReadableFile(std::string_view name) {
  if (UnreadableFiles::Exists()) UnreadableFiles::Instance().ReportReadable(name);
}

std::optional<std::string> ReadTextIfPresent(const Folder& folder, std::string_view name,
                                             std::string (&decode)(std::string_view)) {
  if (const Result<Bytes> contents = folder.Read(name)) {
    ReportReadableFile(name);
    return decode(AsText(*contents));
  }
  if (folder.Has(name)) ReportUnreadableFile(name);
  return std::nullopt;
}

std::string FileNameOf(const std::filesystem::path& path) { return Utf8ToWindows1252(path.filename().native()); }

}  // namespace plotvista
