#pragma once

#include <functional>
#include <optional>

#include "forms/form_screen.h"
#include "surveydata/control_points.h"

namespace plotvista {

/// The list in which control points are added, changed and deleted. Each change is written at once.
class ControlPointsScreen : public FormScreen {
 public:
  ControlPointsScreen();

  void OnFocusGained() override { Rebuild(); }
};

enum class PointsOffered { All, WithPosition };

/// Has the user pick a control point, or says that there is none.
void ChooseControlPoint(PointsOffered offered, std::function<void(const ControlPointRecord&)> onChoose);

/// The ground below the antenna, by the current fix and the antenna height of the settings. Without a current position
/// the user is told so.
std::optional<GeodeticPosition> TakeCurrentMark();
/// The same for the last fix, however old: a place to start typing from.
GeodeticPosition LastMark();

/// When the user has typed the site's ID, it becomes a control point, at `mark` if that is given.
Result<void> KeepEnteredSite(std::string_view id, const std::optional<GeodeticPosition>& mark);

}  // namespace plotvista
