#include "tests/support/test_paths.h"

#include <cstdlib>

namespace plotvista::test {

std::filesystem::path SourcePath(std::string_view relative) { return std::filesystem::path(SOURCE_DIR) / relative; }

std::filesystem::path BuildPath(std::string_view relative) { return std::filesystem::path(BUILD_DIR) / relative; }

std::filesystem::path FieldDataPath(std::string_view relative) {
  const char* const chosen = std::getenv("PLOTVISTA_FIELD_DATA");
  return (chosen ? std::filesystem::path(chosen) : SourcePath("../shared/data")) / relative;
}

std::string MissingFieldData(std::initializer_list<std::string> folders) {
  for (const std::string& folder : folders) {
    if (!std::filesystem::is_directory(FieldDataPath(folder))) return folder;
  }
  return {};
}

}  // namespace plotvista::test
