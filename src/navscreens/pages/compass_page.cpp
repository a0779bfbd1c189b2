#include "navscreens/pages/compass_page.h"

#include <cmath>
#include <vector>

#include "base/angles.h"
#include "core/navigate/navigation.h"
#include "mapview/gfx/map_painter.h"
#include "navscreens/pages/instrument_drawing.h"

namespace plotvista {
namespace {

constexpr Rect kFieldAreas[] = {{2, 38, 117, 90}, {121, 38, 237, 90}, {2, 92, 117, 144}, {121, 92, 237, 144}};
/// The fields are stored row by row, but the focus goes down the columns.
constexpr int kFocusOrder[] = {0, 2, 1, 3};

constexpr Point kCentre{119, 234};
constexpr int kRoseRadius = 63;
constexpr int kMarkerRadius = 79;
constexpr int kHubRadius = 6;
constexpr int kTickDegrees = 10;
constexpr int kLabelDegrees = 30;

struct RoseMark {
  int innerRadius;
  int tickWidth;
  int labelRadius;
  FontId font;
  Colour labelColour;
};

constexpr RoseMark kCardinalMark{51, 3, 40, FontId::BArial15, colour::Green};
constexpr RoseMark kPlainMark{53, 1, 42, FontId::Arial15, colour::Black};

/// Half of the needle, with x towards its tip.
constexpr Point kNeedleOutline[] = {{0, 12},  {6, 10},  {10, 6},  {50, 6}, {62, 0},
                                    {50, -6}, {10, -6}, {6, -10}, {0, -12}};

constexpr double kAutoSwitchMetres = 1;

void DrawNeedleHalf(Painter& painter, double degrees, Colour fill) {
  std::vector<Point> corners;
  for (const Point corner : kNeedleOutline) {
    const double offAxis = ToDegrees(std::atan2(corner.y, corner.x));
    corners.push_back(PointOnDial(kCentre, std::hypot(corner.x, corner.y), degrees + offAxis));
  }
  painter.FillPolygon(corners, fill);
  painter.DrawPolyline(corners, colour::Black);
}

void DrawScale(Painter& painter, double north) {
  for (int degrees = 0; degrees < 360; degrees += kTickDegrees) {
    const auto at = [&](int radius) { return PointOnDial(kCentre, radius, north + degrees); };
    const auto letter = CardinalLetter(degrees);
    const RoseMark& mark = letter ? kCardinalMark : kPlainMark;
    painter.DrawLine(at(mark.innerRadius), at(kRoseRadius - 1), {colour::Black, mark.tickWidth});
    if (degrees % kLabelDegrees != 0) continue;
    const std::string label = letter ? std::string(*letter) : std::to_string(degrees / 10);
    // The halo keeps a label readable on the needle.
    MapPainter(painter).DrawTextCentred(at(mark.labelRadius), label, {mark.font, mark.labelColour, TextBacking::Halo});
  }
}

void DrawRose(Painter& painter, const Directions& directions) {
  painter.FillCircle(kCentre, kRoseRadius, colour::White);
  painter.DrawCircle(kCentre, kRoseRadius, colour::Black);
  const double needle =
      directions.OffCourse(directions.destination ? directions.destination->bearing : directions.north);
  DrawNeedleHalf(painter, needle, colour::Red);
  DrawNeedleHalf(painter, needle + 180, colour::Yellow);
  DrawScale(painter, directions.OffCourse(directions.north));
}

void DrawMarkers(Painter& painter, const Directions& directions) {
  const auto mark = [&](double direction, char glyph) {
    DrawGlyph(painter, PointOnDial(kCentre, kMarkerRadius, directions.OffCourse(direction)), glyph, colour::White);
  };
  if (directions.moon) mark(*directions.moon, symbol::Moon);
  if (directions.sun) mark(*directions.sun, symbol::Sun);
  if (directions.destination) mark(directions.destination->bearing, kDestinationFlag);
}

void DrawHub(Painter& painter) {
  painter.DrawLine(kCentre - Point{0, kRoseRadius}, kCentre, {colour::Black, 1, kLubberLineDashes});
  painter.FillCircle(kCentre, kHubRadius, colour::Black);
}

}  // namespace

CompassPage::CompassPage() {
  AddDestinationTitle();
  for (const int field : kFocusOrder) AddField(setting::CompassPageFields[field], kFieldAreas[field]);
}

void CompassPage::Draw(Painter& painter) {
  FieldPage::Draw(painter);
  const Directions directions = directions_.Read();
  DrawRose(painter, directions);
  DrawMarkers(painter, directions);
  DrawHub(painter);
}

bool StakeoutCompassPage::OnKey(Key key) {
  switch (key) {
    case Key::Menu: return true;
    case Key::NextPage: SwitchToStakeoutScreen(); return true;
    case Key::Survey: links_.openSessionScreen(); return true;
    case Key::Escape:
      CancelGoTo();
      Destroy();
      return true;
    default: return CompassPage::OnKey(key);
  }
}

void StakeoutCompassPage::OnRefresh() {
  const std::optional<double> metres = stakeoutAutoSwitch_ ? links_.distance() : std::nullopt;
  if (metres && *metres < kAutoSwitchMetres) SwitchToStakeoutScreen();
}

void StakeoutCompassPage::SwitchToStakeoutScreen() {
  Destroy();
  links_.openStakeoutScreen();
}

}  // namespace plotvista
