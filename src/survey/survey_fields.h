#pragma once

#include <optional>
#include <string>

#include "forms/status_panel.h"
#include "platform/time/clock.h"

// What the survey's status panels show. A value that is not to be had shows as dashes.

namespace plotvista {

/// To the millimetre, in the unit of heights and with its glyph.
std::string FormatSurveyLength(std::optional<double> metres);
/// "01:02:03"
std::string FormatTimeSpan(std::optional<Duration> span);
/// "Interval (sec)"
std::string WithUnit(TextId caption, std::string_view unit);

inline constexpr std::string_view kNoValue = "--";

/// Solution, satellites and age of the corrections.
StatusRow SolutionFields();
/// Horizontal and vertical RMS.
StatusRow AccuracyFields();
StatusField SatellitesField();
StatusField PdopField();
/// How well the satellites stand for initialising.
StatusField InitialisationField();
StatusField BaselineField();
StatusField SiteField();
StatusField AntennaHeightField();
StatusField RawFileField();
/// The time since it was made.
StatusField ElapsedField();

}  // namespace plotvista
