#include "survey/survey_plan.h"

#include <algorithm>

namespace plotvista {
namespace {

constexpr SurveyKindNames kRealTimeKinds[] = {
    {SurveyKind::LoggingPoint, TextId::LoggingPoint, TextId::LoggingPoint},
    {SurveyKind::Kinematic, TextId::Kinematic, TextId::KinematicSurvey},
    {SurveyKind::Stakeout, TextId::Stakeout, TextId::Stakeout},
};

constexpr SurveyKindNames kPostProcessingKinds[] = {
    {SurveyKind::Static, TextId::Static, TextId::StaticSurvey},
    {SurveyKind::StopAndGo, TextId::StopAndGo, TextId::StopAndGoSurvey},
    {SurveyKind::Kinematic, TextId::Kinematic, TextId::KinematicSurvey},
};

const SurveyKindNames& FindKind(bool realTime, SurveyKind kind) {
  const std::span<const SurveyKindNames> kinds = SurveyKindsOf(realTime);
  const auto found = std::ranges::find(kinds, kind, &SurveyKindNames::kind);
  return found == kinds.end() ? kinds.front() : *found;
}

}  // namespace

SurveyPlan ReadSurveyPlan() {
  SurveyPlan plan;
  plan.realTime = ReadSettings(setting::ReceiverMode) == ReceiverMode::RealTime;
  plan.kind = FindKind(plan.realTime, ReadSettings(setting::SurveyKind)).kind;
  const auto start = static_cast<SurveyStart>(ReadSettings(setting::SurveyOption));
  if (plan.NeedsUnbrokenLock() && (start == SurveyStart::Bar || start == SurveyStart::KnownPoint)) plan.start = start;
  return plan;
}

std::span<const SurveyKindNames> SurveyKindsOf(bool realTime) {
  return realTime ? kRealTimeKinds : kPostProcessingKinds;
}

TextId TitleOf(const SurveyPlan& plan) { return FindKind(plan.realTime, plan.kind).title; }

}  // namespace plotvista
