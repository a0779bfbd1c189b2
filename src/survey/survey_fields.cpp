#include "survey/survey_fields.h"

#include "base/text.h"
#include "core/store/settings.h"
#include "core/values/units.h"
#include "platform/time/device_clock.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/solution/engine_interface.h"
#include "receiver/solution/solution_intake.h"

namespace plotvista {
namespace {

using engine::SolutionRecord;

StatusField OfSolution(TextId caption, std::string (*format)(const SolutionRecord&)) {
  return {caption, [format] {
            const SolutionRecord solution = GetSolutionCopy();
            return solution.valid ? format(solution) : std::string(kNoValue);
          }};
}

std::string FormatAge(const SolutionRecord& solution) {
  return solution.baseId.empty() ? std::string(kNoValue) : Format("%.0f", solution.baseCorrAge);
}

std::string FormatBaseline(const SolutionRecord& solution) {
  const double length = Norm(solution.baseline);
  return FormatSurveyLength(length > 0 ? std::optional(length) : std::nullopt);
}

}  // namespace

std::string FormatSurveyLength(std::optional<double> metres) {
  const LengthUnit& unit = UnitOf(ReadSettings(setting::AltitudeUnit));
  return metres ? Format("%.3f%c", *metres * unit.perMetre, unit.glyph) : std::string(kNoValue);
}

std::string FormatTimeSpan(std::optional<Duration> span) {
  if (!span) return std::string(kNoValue);
  const std::chrono::hh_mm_ss time(std::chrono::round<std::chrono::seconds>(*span));
  return Format("%02d:%02d:%02d", static_cast<int>(time.hours().count()), static_cast<int>(time.minutes().count()),
                static_cast<int>(time.seconds().count()));
}

std::string WithUnit(TextId caption, std::string_view unit) {
  return std::string(Text(caption)).append(" (").append(unit).append(")");
}

StatusRow SolutionFields() {
  return {{TextId::Solution, GetSolutionTypeLabel}, SatellitesField(), OfSolution(TextId::Age, FormatAge)};
}

StatusRow AccuracyFields() {
  return {OfSolution(TextId::Hrms, [](const SolutionRecord& now) { return FormatSurveyLength(now.posRmsH); }),
          OfSolution(TextId::Vrms, [](const SolutionRecord& now) { return FormatSurveyLength(now.posRmsV); })};
}

StatusField SatellitesField() {
  return OfSolution(TextId::SatCount, [](const SolutionRecord& now) { return std::to_string(now.numSvUsed); });
}

StatusField PdopField() {
  return OfSolution(TextId::SurveyPdop, [](const SolutionRecord& now) { return Format("%.1f", now.pDop); });
}

StatusField InitialisationField() {
  return {TextId::Init,
          [] { return Format("%d%%", engine::AmbiguityDopPercent(TheEngine().AmbiguityDop().GetAmbiguityDopBits())); }};
}

StatusField BaselineField() { return OfSolution(TextId::Baseline, FormatBaseline); }

StatusField SiteField() {
  return {TextId::SurveySiteId, [] { return ReadSettings(setting::PointName); }};
}

StatusField AntennaHeightField() {
  return {TextId::AntennaHeight, [] { return FormatSurveyLength(ReadSettings(setting::AntennaHeight)); }};
}

StatusField RawFileField() {
  return {TextId::FileName, [] { return TheRawDataRecorder().FileName().value_or(std::string(kNoValue)); }};
}

StatusField ElapsedField() {
  return {TextId::Elapsed, [start = TheClock().Now()] { return FormatTimeSpan(TheClock().Now() - start); }};
}

}  // namespace plotvista
