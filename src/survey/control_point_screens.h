#pragma once

#include <functional>
#include <optional>

#include "forms/form_screen.h"
#include "surveydata/control_points.h"
#include "surveydata/survey_state.h"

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

/// Whether the unit knows where it is. If not, or if its position is a simulated one, the user is told so.
bool RequireSurveyPosition();
/// The ground below the antenna, by the current fix and the antenna height of the settings. Nothing, after telling the
/// user, without a survey position.
std::optional<GeodeticPosition> TakeCurrentMark();
double MetresBetween(const GeodeticPosition& from, const GeodeticPosition& to);
/// Surveyed coordinates are not given up for one slip of the finger.
bool ConfirmReplacing(std::string_view id);
/// Asks before going on with a known position that is more than `plausible` metres from where the unit finds itself.
bool ConfirmDistance(const GeodeticPosition& position, const GeodeticPosition& fix, double plausible);
bool IsPositionFixed();
/// Asks before a position that is not fixed becomes a control point: it may be metres off, and so would be all that is
/// measured from there, even if it is then called fixed.
bool ConfirmFixAsControlPoint(bool isFixed = IsPositionFixed());
/// As `TakeCurrentMark` for the last fix, however old: a place to start typing from.
GeodeticPosition LastMark();
/// `mark`, but with these parts of `LastMark`, as they read on the display's datum.
GeodeticPosition WithPartsOfFix(const GeodeticPosition& mark, PartsOfPosition parts);

/// Whether the user has typed that ID, and it names no control point yet.
bool IsNewSite(std::string_view id);
/// When the user has typed the site's ID, it becomes a control point, at `mark` if that is given.
Result<void> KeepEnteredSite(std::string_view id, const std::optional<GeodeticPosition>& mark);

}  // namespace plotvista
