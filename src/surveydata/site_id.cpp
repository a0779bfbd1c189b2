#include "surveydata/site_id.h"

#include <algorithm>

#include "base/text.h"
#include "platform/files/names.h"

namespace plotvista {
namespace {

/// Turns a wheel of `size` characters from `first`, and gives the carry.
int Turn(char& wheel, char first, int size, int steps) {
  const int position = wheel - first + steps;
  wheel = static_cast<char>(first + position % size);
  return position / size;
}

}  // namespace

std::string NormalizeSiteId(std::string_view text) {
  std::string id(text.substr(0, kSiteIdLength));
  if (std::ranges::all_of(id, IsDigit)) return std::string(kSiteIdLength - id.size(), '0') + id;

  id.resize(kSiteIdLength, '0');
  for (char& character : id) {
    character = FoldCase(character);
    if (!IsUpper(character) && !IsDigit(character) && character != '?') character = '0';
  }
  return id;
}

std::string AdvanceSurveyPointName(std::string_view name, int steps) {
  constexpr int kDigits = 10;
  constexpr int kLetters = 26;
  std::string next(name);
  for (auto wheel = next.rbegin(); wheel != next.rend() && steps > 0; ++wheel) {
    if (IsDigit(*wheel)) {
      steps = Turn(*wheel, '0', kDigits, steps);
    } else if (IsUpper(*wheel) || IsLower(*wheel)) {
      steps = Turn(*wheel, IsUpper(*wheel) ? 'A' : 'a', kLetters, steps);
    }
  }
  return next;
}

}  // namespace plotvista
