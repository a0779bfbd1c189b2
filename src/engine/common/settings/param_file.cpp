#include "engine/common/settings/param_file.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/plain_text.h"
#include "base/text.h"

namespace plotvista::engine {
namespace {

constexpr std::size_t kMaxLineLength = 146;
constexpr std::string_view kDigits = "0123456789";

std::string_view UpTo(std::string_view text, std::string_view stops) {
  return text.substr(0, text.find_first_of(stops));
}

}  // namespace

bool NumberScanner::Read(int& value) { return ReadNumber(value); }
bool NumberScanner::Read(double& value) { return ReadNumber(value); }

template <typename Number>
bool NumberScanner::ReadNumber(Number& value) {
  rest_ = TrimLeft(rest_);
  if (rest_.starts_with('+') && !rest_.starts_with("+-")) rest_.remove_prefix(1);
  const std::string_view word = UpTo(rest_, " \t\r\n");
  const std::string text = WithDecimalPoint(word);
  Number number{};
  const auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  const bool hasOtherCommas = text != word && std::ranges::count(text, '.') > 1;  // As in "1,234.5".
  if (error != std::errc() || !std::isfinite(number) || hasOtherCommas) {
    rest_ = {};
    return false;
  }
  rest_.remove_prefix(stop - text.data());
  value = number;
  return true;
}

std::string ParamKey(std::string_view description) {
  std::string key;
  for (const char c : description) {
    if (IsDigit(c) || IsUpper(c) || IsLower(c)) key += ToLower(c);
  }
  return key;
}

std::vector<ParamLine> SplitParamFile(std::string_view text) {
  std::vector<ParamLine> lines;
  for (std::string_view rest : Split(text, '\n')) {
    for (; !rest.empty(); rest.remove_prefix(std::min(rest.size(), kMaxLineLength))) {
      const std::string_view line = UpTo(rest.substr(0, kMaxLineLength), "#");
      const std::size_t colon = line.find(':');
      if (colon != line.npos) lines.push_back({ParamKey(line.substr(0, colon)), line.substr(colon + 1)});
    }
  }
  return lines;
}

void ParseParam(std::string_view text, int& field) { NumberScanner(text).Read(field); }
void ParseParam(std::string_view text, double& field) { NumberScanner(text).Read(field); }

void ParseParam(std::string_view text, bool& field) {
  const std::size_t letter = text.find_first_of("yYnN");
  if (letter != text.npos) field = ToUpper(text[letter]) == 'Y';
}

void ParseParam(std::string_view text, std::string& field) {
  text = Trim(text);
  if (!text.empty()) field = text.starts_with('"') ? UpTo(text.substr(1), "\"") : UpTo(text, " \t\r");
}

void ParseParam(std::string_view text, SvSet& field) {
  for (std::size_t start = text.find_first_of(kDigits); start != text.npos;) {
    const std::size_t end = text.find_first_not_of(kDigits, start);
    const int number = ParseNumber<int>(text.substr(start, end - start)).value_or(0);
    if (const auto sv = SvIndex::FromDisplayNumber(number)) field.Set(*sv);
    start = text.find_first_of(kDigits, end);
  }
}

}  // namespace plotvista::engine
