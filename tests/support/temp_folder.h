#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "base/bytes.h"

namespace plotvista::test {

/// A new empty folder, removed with its contents when the object goes.
class TempFolder {
 public:
  TempFolder();
  ~TempFolder();
  TempFolder(const TempFolder&) = delete;
  TempFolder& operator=(const TempFolder&) = delete;

  const std::filesystem::path& Path() const { return path_; }
  std::filesystem::path operator/(std::string_view relative) const { return path_ / relative; }

 private:
  std::filesystem::path path_;
};

/// These fail the running test when the file cannot be read or written. Writing creates missing folders.
std::string ReadText(const std::filesystem::path& file);
Bytes ReadBytes(const std::filesystem::path& file);
void WriteText(const std::filesystem::path& file, std::string_view text);
void WriteBytes(const std::filesystem::path& file, ByteSpan bytes);

}  // namespace plotvista::test
