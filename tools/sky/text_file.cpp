#include "tools/sky/text_file.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <fstream>

#include "base/plain_text.h"
#include "base/text.h"

namespace plotvista::sky {

Result<std::string> ReadWholeFile(const std::filesystem::path& file) {
  std::ifstream in(file, std::ios::binary);
  std::string text;
  std::error_code noSize;  // as for a pipe
  if (const std::uintmax_t size = std::filesystem::file_size(file, noSize); !noSize) text.reserve(size);
  std::array<char, 1 << 16> block;
  while (in.read(block.data(), block.size()) || in.gcount() > 0) text.append(block.data(), in.gcount());
  if (!in.eof()) return Failure{file.string() + ": " + std::strerror(errno)};
  return text;
}

Result<std::string> ReadTextFile(const std::filesystem::path& file) {
  const Result<std::string> contents = ReadWholeFile(file);
  return contents ? PlainUtf8(*contents) : contents;
}

bool LineReader::Next() {
  line_ = {};
  if (fault_ || rest_.empty()) return false;
  const std::size_t end = std::min(rest_.find('\n'), rest_.size());
  line_ = TrimRight(rest_.substr(0, end));
  rest_.remove_prefix(std::min(end + 1, rest_.size()));
  ++lineNumber_;
  return true;
}

bool LineReader::Require() {
  if (Next()) return true;
  Fail("the file ends too early");
  return false;
}

std::string_view LineReader::Text(std::size_t column, std::size_t width) const {
  return column < line_.size() ? Trim(line_.substr(column, width)) : std::string_view();
}

double LineReader::Real(std::size_t column, std::size_t width) {
  const std::string_view field = Text(column, width);
  if (field.empty()) return 0;
  std::optional<double> value = ParseNumber<double>(field);
  if (!value) {
    std::string fortran = ToUpper(field);
    std::ranges::replace(fortran, 'D', 'E');
    value = ParseNumber<double>(fortran);
  }
  if (!value) Fail('"' + std::string(field) + "\" is not a number");
  return value.value_or(0);
}

int LineReader::Integer(std::string_view field, int lowest, int highest, std::string_view what) {
  const std::optional<int> value = ParseNumber<int>(field);
  if (value && *value >= lowest && *value <= highest) return *value;
  Fail('"' + std::string(field) + "\" is not a valid " + std::string(what));
  return lowest;
}

void LineReader::Fail(std::string_view reason) {
  if (!fault_) fault_ = Failure{Format("%s:%d: ", name_.c_str(), std::max(lineNumber_, 1)) + std::string(reason)};
}

}  // namespace plotvista::sky
