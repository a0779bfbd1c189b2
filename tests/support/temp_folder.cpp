#include "tests/support/temp_folder.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <system_error>

namespace plotvista::test {

TempFolder::TempFolder() {
  std::string name = std::filesystem::temp_directory_path() / "plotvista-test-XXXXXX";
  if (!mkdtemp(name.data())) throw std::system_error(errno, std::generic_category(), name);
  path_ = name;
}

TempFolder::~TempFolder() {
  std::error_code ignored;
  std::filesystem::remove_all(path_, ignored);
}

std::string ReadText(const std::filesystem::path& file) {
  std::ifstream stream(file, std::ios::binary);
  EXPECT_TRUE(stream) << "cannot read " << file;
  std::ostringstream text;
  text << stream.rdbuf();
  return std::move(text).str();
}

Bytes ReadBytes(const std::filesystem::path& file) {
  const std::string text = ReadText(file);
  return {text.begin(), text.end()};
}

void WriteText(const std::filesystem::path& file, std::string_view text) {
  std::filesystem::create_directories(file.parent_path());
  std::ofstream stream(file, std::ios::binary);
  EXPECT_TRUE(stream << text << std::flush) << "cannot write " << file;
}

void WriteBytes(const std::filesystem::path& file, ByteSpan bytes) { WriteText(file, AsText(bytes)); }

}  // namespace plotvista::test
