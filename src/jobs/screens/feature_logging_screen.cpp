#include "jobs/screens/feature_logging_screen.h"

#include <cmath>

#include "base/text.h"
#include "core/store/settings.h"
#include "core/values/units.h"
#include "jobs/screens/attribute_screens.h"
#include "jobs/screens/feature_options_screen.h"
#include "jobs/screens/new_feature_screen.h"
#include "mapview/view/map_view.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

constexpr int kStatusBoxHeight = 69;
constexpr int kGapAboveStatusBox = 4;

struct AreaUnit {
  TextId name;
  double perSquareMetre;
};

/// By the setting's value.
constexpr AreaUnit kAreaUnits[] = {
    {TextId::SqMeters, 1},
    {TextId::Hectares, 1e-4},
    {TextId::SqKilometers, 1e-6},
    {TextId::SqFeet, 10.76391041670972},
    {TextId::SqSurveyFeet, 10.763867361111114},
    {TextId::Acres, 0.00024710538146716527},
    {TextId::SurveyAcres, 0.0002471043930466279},
    {TextId::SqMiles, 3.8610215854244577e-07},
    {TextId::SqNautMiles, 2.915533495981229e-07},
};
static_assert(std::size(kAreaUnits) == setting::AreaUnit.last + 1);

}  // namespace

FeatureLoggingScreen::FeatureLoggingScreen(FeatureId feature)
    : FeatureScreen(TheOpenJob().FindTypeOf(feature)->name,
                    TheOpenJob().logger.GetCurrentFeature() == feature ? TitleButton::None : TitleButton::Back),
      feature_(feature),
      isCurrent_(job_.logger.GetCurrentFeature() == feature),
      values_(job_.logger.ReadFeatureRecords(feature).value_or(AttributeValues())) {
  Rect body = Body();
  AddStatusBox(body.CutBottom(kStatusBoxHeight));
  body.CutBottom(kGapAboveStatusBox);
  AddAttributeList(body);
  if (isCurrent_) {
    AddLoggingButtons();
  } else {
    AddViewButtons();
  }
}

void FeatureLoggingScreen::AddAttributeList(Rect area) {
  auto& list = Add<KitVerticalList>(area, Frame::Thin, TextStyle{.font = FontId::BArial15});
  list.LeaveAtEnds();
  list.SetFocusable(!values_.empty());
  for (int i = 0; i < std::ssize(values_); ++i) {
    const auto text = [this, i] {
      const AttributeDef& definition = Type().attributes[i];
      return FormatPattern("%s %s", {NameOf(definition), FormatAttributeValue(definition, values_[i])});
    };
    list.AddToEnd(text, [this, i] {
      if (!isCurrent_) return;
      EditAttributeValue(Type().attributes[i], values_[i],
                         [this, i](AttributeValue value) { job_.logger.SetValue(i, std::move(value)); });
    });
  }
}

void FeatureLoggingScreen::AddStatusBox(Rect area) {
  auto& box = Add<KitWidget>(area, Frame::Thin);
  const KitText lines[] = {[this] { return StatusLine(); }, [this] { return LengthOrTimeLine(); },
                           [this] { return AreaLine(); }};
  const int count = static_cast<int>(std::size(lines));
  for (int i = 0; i < count; ++i) {
    box.Add<KitLabel>(box.Client().Inset(3, 0).Row(i, count), lines[i], TextStyle{.font = FontId::BArial15});
  }
}

void FeatureLoggingScreen::AddLoggingButtons() {
  Add<KitTextButton>(
      kLeftButton, [this] { return Text(IsPending() ? TextId::Log : TextId::Options); },
      [this] {
        if (IsPending()) return Log();
        TheDesktop().Add<FeatureOptionsScreen>(job_);
      });
  done_ = &Add<KitTextButton>(kRightButton, TextId::Done, [this] { Done(); });
}

void FeatureLoggingScreen::AddViewButtons() {
  Add<KitTextButton>(kLeftButton, TextId::Goto, [this] { GoTo(); }).TakeFocus();
  Add<KitTextButton>(kRightButton, TextId::Edit, [this] { EditFeature(feature_); }).SetEnabled(!job_.logger.IsFull());
}

bool FeatureLoggingScreen::OnKey(Key key) {
  // The way on from the attributes leads to what stores them, past "Log", which would move the feature. A point of a
  // grid is still to be logged.
  if (key == Key::Down && done_ && !done_->HasFocus() && Type().shape != FeatureShape::Grid) {
    done_->TakeFocus();
    return true;
  }
  if (key != Key::Escape || isCurrent_) return FeatureScreen::OnKey(key);
  Destroy();
  return true;
}

std::string FeatureLoggingScreen::StatusLine() const {
  if (!isCurrent_) return std::string(Feature().updated ? Text(TextId::Updated) : "");
  if (job_.logger.AwaitsRawData()) return FormatPattern("%s...", {Text(TextId::PleaseWait)});
  if (job_.logger.IsLogging()) {
    return std::string(Text(job_.logger.IsNested() ? TextId::LoggingNestedFeature : TextId::Logging));
  }
  return std::string(Feature().updated ? "" : Text(TextId::Pause));
}

std::string FeatureLoggingScreen::LengthOrTimeLine() const {
  const Lock lock = LockGlobalData();
  if (!Feature().geometry) return {};
  if (!Type().HasVertices()) {
    if (!isCurrent_ || !job_.logger.IsLogging()) return {};
    const int seconds = job_.logger.TimeOnPointSeconds();
    return FormatText(TextId::TimeOnPoint, seconds / 3600, seconds / 60 % 60, seconds % 60);
  }
  const LengthUnit unit = UnitsOf(ReadSettings(setting::DistanceUnit)).large;
  const double length = std::abs(Feature().geometry->LastPart().length) * unit.perMetre;
  if (length == 0) return {};
  return Type().shape == FeatureShape::Area ? Format("Perimeter: %.3f %c", length, unit.glyph)
                                            : FormatText(TextId::LengthValue, length, unit.glyph);
}

std::string FeatureLoggingScreen::AreaLine() const {
  const Lock lock = LockGlobalData();
  const double area = Feature().geometry ? std::abs(Feature().geometry->LastPart().area) : 0;
  if (area == 0) return {};
  const AreaUnit& unit = kAreaUnits[ReadSettings(setting::AreaUnit)];
  return FormatText(TextId::AreaValue, area * unit.perSquareMetre, Text(unit.name));
}

bool FeatureLoggingScreen::MayReplacePoint() const {
  if (Type().shape != FeatureShape::Point || !PointPosition(&Feature())) return true;
  return AskQuestion(FormatPattern("%s%s", {Type().name, Text(TextId::AskReplaceExisting)}), TextId::Warning) &&
         !IsDestroyed();
}

void FeatureLoggingScreen::Log() {
  if (!RequirePosition() || !MayReplacePoint() || !ReopenJobForAppend() || !job_.logger.StartLogging()) return;
  job_.pendingLogFeature.reset();
  MoveFocus(1);
}

void FeatureLoggingScreen::Done() {
  if (job_.logger.IsLogging() && !job_.logger.HasLoggedFix()) return ShowError(TextId::PositionFixNotComputed);
  if (!RequireRawData(job_)) return;

  bool toNextPoint = false;
  if (Type().shape == FeatureShape::Grid && job_.grid.HasUnvisitedPoints()) {
    job_.logger.PauseLogging();
    toNextPoint = AskQuestion(TextId::AskNextGridPoint, TextId::Attention, Answer::Yes);
    if (IsDestroyed()) return;
  }

  Destroy();
  EndCurrentFeature(job_);
  if (CloseJobIfFull()) return;
  if (toNextPoint) return job_.grid.GoToNextGridPoint();
  if (job_.grid.GridTargetFeature() == feature_) return job_.grid.EndGridNavigation();
  // A feature that was picked on the map leads back there, as does the work on a grid.
  if (job_.selectedFeature == feature_) return;
  if (job_.logger.GetCurrentFeature() || !job_.grid.HasGrid()) ShowCurrentFeature();
}

void FeatureLoggingScreen::GoTo() {
  Destroy();
  job_.grid.GoToSelectedFeature(feature_, TheMapView().GetActiveViewPosition());
}

void ShowCurrentFeature() {
  CloseJobScreens();
  if (const std::optional<FeatureId> feature = TheOpenJob().logger.GetCurrentFeature()) {
    TheDesktop().Add<FeatureLoggingScreen>(*feature);
  } else {
    TheDesktop().Add<NewFeatureScreen>(NewFeatureScreen::Level::Outer);
  }
}

void EditFeature(FeatureId feature) {
  if (!ReopenJobForAppend(feature)) return;
  ActiveJob& job = TheOpenJob();
  if (job.logger.GetCurrentFeature() == feature) return ShowCurrentFeature();
  const std::string fileName = job.file.name;  // The job may have to go on in another.
  const Volume volume = job.file.volume;
  if (!AskToEndFeature()) return;
  const bool isResumed = job.logger.ResumeFeature(feature);
  if (isResumed && !job.logger.IsLogging()) job.pendingLogFeature = feature;
  ShowCurrentFeature();
  if (!isResumed) ShowRefusedFile(TextId::CannotUpdateFile, fileName, volume);
}

}  // namespace plotvista
