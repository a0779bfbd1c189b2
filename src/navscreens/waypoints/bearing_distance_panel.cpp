#include "navscreens/waypoints/bearing_distance_panel.h"

#include "core/geodesy/great_circle.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/values/headings.h"
#include "core/values/lengths.h"
#include "kit/theme.h"

namespace plotvista {
namespace {

Rect HalfOf(Rect bounds, int half) { return bounds.Inset(2, 3).Column(half, 2).Inset(2, 0); }

std::string BearingText(LatLon target) {
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (!fix) return FormatInvalidHeading();
  return FormatHeading(ComputeDistanceBearing(fix->position, target).initialCourse,
                       GetMagneticVariation(fix->position));
}

std::string DistanceText(LatLon target) {
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (!fix) return FormatInvalidDistance();
  return FormatDistance(ComputeDistanceBearing(fix->position, target).length, ReadSettings(setting::DistanceUnit));
}

}  // namespace

BearingDistancePanel::BearingDistancePanel(Rect bounds)
    : KitWidget(bounds, Frame::Thin),
      bearing_(Add<PageHeader>(HalfOf(bounds, 0))),
      distance_(Add<PageHeader>(HalfOf(bounds, 1))) {
  SetFill(theme::kWindow);
  bearing_.Caption().SetText(TextId::Bearing);
  distance_.Caption().SetText(TextId::Distance);
  Clear();
}

void BearingDistancePanel::ShowTarget(LatLon target) {
  bearing_.Value().SetText([target] { return BearingText(target); });
  distance_.Value().SetText([target] { return DistanceText(target); });
}

void BearingDistancePanel::ShowDistance(float metres) {
  Clear();
  distance_.Value().SetText(FormatDistance(metres, ReadSettings(setting::DistanceUnit)));
}

void BearingDistancePanel::Clear() {
  bearing_.Value().SetText(FormatInvalidHeading());
  distance_.Value().SetText(FormatInvalidDistance());
}

}  // namespace plotvista
