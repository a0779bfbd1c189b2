#include "tools/mkmap/import/tag_filter.h"

#include <algorithm>

#include "base/text.h"
#include "mapstore/profile/field_cursor.h"

namespace plotvista::mkmap {

std::optional<TagFilter::Condition> TagFilter::ParseCondition(std::string_view word) {
  FieldCursor parts(word);
  Condition condition{.key = std::string(parts.CopyUntil('='))};
  const std::string_view wanted = parts.Rest();
  if (condition.key.empty() || wanted.empty()) return std::nullopt;
  if (condition.key.ends_with('>')) {
    condition.key.pop_back();
    condition.least = ParseNumber<double>(wanted);
    if (!condition.least) return std::nullopt;
  } else if (wanted != "*") {
    for (const std::string_view value : Split(wanted, ',')) condition.values.emplace_back(value);
  }
  return condition;
}

Result<TagFilter> TagFilter::Parse(std::string_view text) {
  TagFilter filter;
  bool startsAlternative = true;
  for (FieldCursor words(text); !words.AtEnd();) {
    const std::string_view word = words.NextToken();
    if (startsAlternative) filter.alternatives_.emplace_back();
    startsAlternative = word == "or" && !startsAlternative && !words.AtEnd();
    if (startsAlternative) continue;
    std::optional<Condition> condition = ParseCondition(word);
    if (!condition) return Failure{"\"" + std::string(word) + "\" is not key=value, key=* or key>=number"};
    filter.alternatives_.back().push_back(std::move(*condition));
  }
  return filter;
}

bool TagFilter::Condition::HoldsFor(const Tags& tags) const {
  const auto tag = tags.find(key);
  if (tag == tags.end()) return false;
  if (least) return ParseNumber<double>(tag->second) >= *least;
  // OpenStreetMap separates several values of one tag with semicolons.
  const std::vector<std::string_view> given = Split(tag->second, ';');
  return values.empty() || std::ranges::find_first_of(given, values) != given.end();
}

bool TagFilter::Matches(const Tags& tags) const {
  return std::ranges::any_of(alternatives_, [&](const std::vector<Condition>& conditions) {
    return std::ranges::all_of(conditions, [&](const Condition& condition) { return condition.HoldsFor(tags); });
  });
}

}  // namespace plotvista::mkmap
