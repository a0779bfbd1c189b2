#pragma once

#include <optional>
#include <span>
#include <string>

#include "core/store/fix_record.h"
#include "core/store/setting_values.h"
#include "texts/texts.h"

// The data fields of the navigation pages, from the stores as they are now.

namespace plotvista {

/// The field's text with its unit's glyph, or its dashes while the value is unknown. Nothing for `NavFieldKind::None`,
/// whose field keeps the text it has.
std::optional<std::string> FormatNavField(NavFieldKind kind);

struct NavFieldChoice {
  TextId label;
  NavFieldKind kind;
};

/// The fields that the user can choose from, in the order of the menu.
std::span<const NavFieldChoice> NavDataFieldChoices();

/// Where to steer from `position` to regain the leg half way along what is left of it. Radians from true north.
float ComputeCourseToSteer(const NavigationData& navigation, LatLon position);

}  // namespace plotvista
