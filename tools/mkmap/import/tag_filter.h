#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "tools/mkmap/import/geojson.h"

namespace plotvista::mkmap {

/// Picks features by their tags: "place=city population>=1000000 or capital=*". Conditions in a row must all hold;
/// each is "key=value,value...", "key=*" or "key>=number". An empty filter picks nothing.
class TagFilter {
 public:
  static Result<TagFilter> Parse(std::string_view text);

  bool Matches(const Tags& tags) const;

 private:
  struct Condition {
    std::string key;
    std::vector<std::string> values;  ///< None: any value will do.
    std::optional<double> least;

    bool HoldsFor(const Tags& tags) const;
  };

  static std::optional<Condition> ParseCondition(std::string_view word);

  std::vector<std::vector<Condition>> alternatives_;
};

}  // namespace plotvista::mkmap
