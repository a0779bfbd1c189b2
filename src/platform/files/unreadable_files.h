#pragma once

#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "base/plain_text.h"
#include "base/singleton.h"
#include "platform/files/folder.h"

namespace plotvista {

/// The files that the program needed and could not read, for a message that names each of them. It names a file once,
/// and again only if the file was readable in between. Any thread may use it.
class UnreadableFiles : public Singleton<UnreadableFiles> {
 public:
  void Report(std::string_view name);
  void ReportReadable(std::string_view name);
  /// The next that the user has not been told of.
  std::optional<std::string> TakeUntold();

 private:
  std::mutex mutex_;
  std::map<std::string, bool, std::less<>> isTold_;
};

/// These do nothing in a program without that object.
void ReportUnreadableFile(std::string_view name);
void ReportReadableFile(std::string_view name);

/// The text of a file that the user may have provided, in whatever editor. Nothing when it is missing; and when it
/// cannot be read, which is reported.
std::optional<std::string> ReadTextIfPresent(const Folder& folder, std::string_view name,
                                             std::string (&decode)(std::string_view) = PlainWindows1252);

/// As the application writes it.
std::string FileNameOf(const std::filesystem::path& path);

}  // namespace plotvista
