#include "survey/stakeout_screen.h"

#include <cmath>

#include "navscreens/pages/compass_page.h"
#include "survey/survey_fields.h"
#include "surveydata/local_offset.h"

namespace plotvista {
namespace {

/// One component of the way to the target, under the name of its direction.
StatusField Component(auto StakeoutOffset::*axis, TextId positive, TextId negative) {
  const auto metres = [=]() -> std::optional<double> {
    if (const std::optional<StakeoutOffset> way = ComputeStakeoutOffset()) return (*way).*axis;
    return std::nullopt;
  };
  const auto caption = [=] { return Text(metres().value_or(0) < 0 ? negative : positive); };
  const auto length = [=] {
    const std::optional<double> part = metres();
    return FormatSurveyLength(part ? std::optional(std::abs(*part)) : std::nullopt);
  };
  return {caption, length, FontId::BArial21};
}

}  // namespace

StakeoutScreen::StakeoutScreen(std::function<void()> logPoint)
    : FormScreen([] { return FormatDestinationText(); }), logPoint_(std::move(logPoint)) {
  AddStatusPanel({{{TextId::Distance, [] { return FormatSurveyLength(ComputeStakeoutDistance()); }, FontId::BArial32}},
                  {Component(&StakeoutOffset::north, TextId::North, TextId::South),
                   Component(&StakeoutOffset::east, TextId::East, TextId::West)},
                  {Component(&StakeoutOffset::up, TextId::Fill, TextId::Cut), SiteField()},
                  SolutionFields(),
                  AccuracyFields()});
  AddAction(TextId::Store, [this] { Store(); });
  AddAction(TextId::Compass, [this] { ChangeToCompass(); });
}

bool StakeoutScreen::OnKey(Key key) {
  switch (key) {
    case Key::Survey: Store(); return true;
    case Key::NextPage: ChangeToCompass(); return true;
    default: return FormScreen::OnKey(key);
  }
}

void StakeoutScreen::Store() {
  Destroy();
  logPoint_();
}

void StakeoutScreen::ChangeToCompass() {
  Destroy();
  OpenStakeoutCompass(logPoint_, AutoSwitch::Off);
}

void OpenStakeoutCompass(const std::function<void()>& logPoint, AutoSwitch autoSwitch) {
  StakeoutLinks links{.openStakeoutScreen = [logPoint] { TheDesktop().Add<StakeoutScreen>(logPoint); },
                      .openSessionScreen = ShowSurveySettingsScreen,
                      .distance = ComputeStakeoutDistance};
  TheDesktop().Add<StakeoutCompassPage>(std::move(links), autoSwitch == AutoSwitch::On);
}

}  // namespace plotvista
