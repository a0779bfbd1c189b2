#pragma once

#include <algorithm>
#include <string_view>

#include "platform/files/names.h"

namespace plotvista {

/// Case does not count, also that of accented letters, as in the order of a map's name tables.
inline bool NameStartsWith(std::string_view name, std::string_view prefix) {
  return std::ranges::equal(name.substr(0, prefix.size()), prefix, {}, FoldCase, FoldCase);
}

}  // namespace plotvista
