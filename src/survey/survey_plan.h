#pragma once

#include <span>

#include "core/store/settings.h"
#include "surveydata/survey_state.h"
#include "texts/texts.h"

namespace plotvista {

/// The kind of survey that the settings ask for. Each receiver mode has its own kinds; navigating units may record for
/// post-processing.
struct SurveyPlan {
  bool realTime = false;
  SurveyKind kind = SurveyKind::Static;
  SurveyStart start = SurveyStart::None;

  /// Whether it goes from mark to mark, and stays on each for the time on site.
  bool OccupiesPoints() const { return kind != SurveyKind::Static && kind != SurveyKind::Kinematic; }
  /// Whether the carriers must stay unbroken from the start, for the office to resolve them.
  bool NeedsUnbrokenLock() const { return !realTime && kind != SurveyKind::Static; }
};

/// A stored kind of another receiver mode counts as the first of this one.
SurveyPlan ReadSurveyPlan();

struct SurveyKindNames {
  SurveyKind kind;
  TextId name;
  TextId title;
};

std::span<const SurveyKindNames> SurveyKindsOf(bool realTime);
TextId TitleOf(const SurveyPlan& plan);

}  // namespace plotvista
