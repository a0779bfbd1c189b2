#include "surveydata/site_descriptions.h"

#include <algorithm>
#include <iterator>

#include "base/plain_text.h"
#include "base/text.h"
#include "surveydata/text_table.h"

namespace plotvista {
namespace {

constexpr std::string_view kFileName = "sitedesc.dat";

std::string Fit(std::string_view description) {
  return std::string(Trim(description.substr(0, kLongestSiteDescription)));
}

std::string DescriptionIn(const TextRow& row) {
  return Fit(FromUtf8(TextOfCell(row.front()), kLongestSiteDescription));
}

}  // namespace

std::vector<std::string> GetSiteDescriptions() {
  std::vector<std::string> descriptions;
  const Result<std::vector<TextRow>> rows = ReadTextTable(kFileName);
  if (!rows) return descriptions;
  std::ranges::transform(*rows, std::back_inserter(descriptions), DescriptionIn);
  return descriptions;
}

Result<void> AddSiteDescription(std::string_view description) {
  const TextRow row{ToUtf8(Fit(description))};
  if (row.front().empty()) return {};
  Result<std::vector<TextRow>> rows = ReadTextTable(kFileName);
  if (!rows) return rows.Error();
  if (std::ranges::find(*rows, DescriptionIn(row), DescriptionIn) != rows->end()) return {};
  if (rows->size() >= kSurveyTableCapacity) rows->erase(rows->begin());
  rows->push_back(row);
  return WriteTextTable(kFileName, *rows);
}

Result<void> ClearSiteDescriptions() { return WriteTextTable(kFileName, {}); }

}  // namespace plotvista
