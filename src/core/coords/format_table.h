#pragma once

#include <optional>
#include <span>

#include "core/coords/notation.h"
#include "core/store/setting_fields.h"
#include "texts/texts.h"

namespace plotvista {

/// An option that each position display has for itself.
template <typename T>
struct DisplaySetting {
  Setting<T> primary;
  Setting<T> secondary;
};

template <typename T>
DisplaySetting(Setting<T>, Setting<T>) -> DisplaySetting<T>;

struct FormatDescription {
  CoordinateFormat format;
  TextId name;
  TextId errorName;  ///< Shown below "Invalid" for a position outside the grid
  const Notation* notation;
  std::optional<DisplaySetting<int>> precision;
  std::optional<DisplaySetting<int>> zone;
  std::optional<int> ownDatum;  ///< The index of the datum that a national grid is defined on
};

std::span<const FormatDescription> CoordinateFormats();

/// Null for a number that no format has.
const FormatDescription* FindFormat(CoordinateFormat format);

/// With which the positions of that zone begin, in a national grid that has several.
std::string_view ZoneName(CoordinateFormat format, int zone);

}  // namespace plotvista
