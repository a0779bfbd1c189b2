#include "navscreens/pages/road_page.h"

#include <array>
#include <cmath>

#include "base/angles.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "mapview/geometry/clipping.h"
#include "navscreens/pages/instrument_drawing.h"
#include "navscreens/pages/road_geometry.h"

namespace plotvista {
namespace {

constexpr Rect kViewArea{2, 142, 237, 317};

struct RoadRange {
  std::string_view label;  ///< a rough guide, in no particular unit
  double metresPerPixel;
};

constexpr std::array<RoadRange, 5> kRanges = {{{"0.25", 1}, {"0.50", 3}, {"1.0", 6}, {"2.0", 12}, {"4.0", 25}}};

constexpr int kGroundHeight = 75;
constexpr Colour kGround = colour::Green;
constexpr Colour kRoad = colour::Yellow;
constexpr Pen kCentreLine{kGround, 1, 0xF0F0F0F0};
constexpr int kSmallestJoint = 2;
constexpr int kLargestJoint = 171;
constexpr int kFlagBadgeRadius = 7;

// The compass band. Heights count from the top of the view.
constexpr int kPixelsPerDegree = 6;
constexpr int kTickDegrees = 5;
constexpr int kLabelDegrees = 10;
constexpr int kShortTick = 4;
constexpr int kLongTick = 13;
constexpr int kLabelY = 24;
constexpr int kMarkerY = 44;
constexpr int kTurnArrowInset = 23;
constexpr double kLeastTurnShown = ToRadians(2);

void StepRange(int steps) {
  constexpr int kCount = kRanges.size();
  WriteSettings(setting::RoadPageOption, (ReadSettings(setting::RoadPageOption) + steps + kCount) % kCount);
}

int BandX(Rect view, const Directions& directions, double direction) {
  return view.Centre().x + static_cast<int>(std::lround(directions.OffCourse(direction) * kPixelsPerDegree));
}

/// Pale blue at the top, fading towards the horizon.
void DrawSky(Painter& painter, Rect sky) {
  constexpr int kDeepestTint = 160;
  for (int y = sky.top; y <= sky.bottom; ++y) {
    const int tint = kDeepestTint * (sky.bottom - y) / sky.Height();
    painter.FillRect({sky.left, y, sky.right, y}, Blend(colour::White, colour::PaleBlue, tint));
  }
}

void DrawCompassBand(Painter painter, Rect view, const Directions& directions) {
  for (int degrees = 0; degrees < 360; degrees += kTickDegrees) {
    const Point top{BandX(view, directions, directions.north + degrees), view.top};
    if (degrees % kLabelDegrees != 0) {
      painter.DrawLine(top, top + Point{0, kShortTick}, colour::Black);
      continue;
    }
    painter.DrawLine(top, top + Point{0, kLongTick}, {colour::Black, 2});
    const Point label = top + Point{0, kLabelY};
    if (const auto letter = CardinalLetter(degrees)) {
      painter.DrawTextCentred(label, *letter, FontId::BArial16, colour::Green);
    } else {
      painter.DrawTextCentred(label, std::to_string(degrees), FontId::ComicSans16, colour::Black);
    }
  }
}

void DrawMarkers(Painter& painter, Rect view, const Directions& directions,
                 const std::optional<NavigationData>& navigation) {
  const auto mark = [&](int x, char glyph) { DrawGlyph(painter, {x, view.top + kMarkerY}, glyph, colour::Black); };
  if (directions.moon) mark(BandX(view, directions, *directions.moon), symbol::Moon);
  if (directions.sun) mark(BandX(view, directions, *directions.sun), symbol::Sun);
  if (!navigation) return;
  mark(BandX(view, directions, ToDegrees(navigation->bearing)), kDestinationFlag);

  // The arrow stands on the side away from the destination's marker, and points to it.
  if (navigation->bearingError <= kLeastTurnShown) return;
  if (navigation->turnLeft) {
    mark(view.right - kTurnArrowInset, symbol::LeftArrow);
  } else {
    mark(view.left + kTurnArrowInset, symbol::RightArrow);
  }
}

Segment StartOf(const RoadQuad<Point>& quad) { return {quad.startLeft, quad.startRight}; }
Segment EndOf(const RoadQuad<Point>& quad) { return {quad.endLeft, quad.endRight}; }

/// Rounds off the end of a segment, which closes the gap on the outside of a bend.
void DrawJoint(Painter& painter, Segment end) {
  const int radius = static_cast<int>(std::hypot(end.to.x - end.from.x, end.to.y - end.from.y) / 2);
  if (radius >= kSmallestJoint && radius <= kLargestJoint) painter.FillCircle(end.Midpoint(), radius, kRoad);
}

void DrawRoad(Painter painter, Point unit, std::span<const RoadSegment> road, double metresPerPixel) {
  std::vector<RoadQuad<Point>> quads;
  for (const RoadSegment& segment : road) {
    const auto quad = ProjectQuad(segment, metresPerPixel);
    if (!quad) continue;
    quads.push_back({unit + quad->startLeft, unit + quad->endLeft, unit + quad->startRight, unit + quad->endRight});
  }
  for (const auto& quad : quads) {
    painter.FillPolygon(std::array{quad.startLeft, quad.endLeft, quad.endRight, quad.startRight}, kRoad);
    DrawJoint(painter, StartOf(quad));
    DrawJoint(painter, EndOf(quad));
  }
  for (const auto& quad : quads) {
    painter.DrawLine(StartOf(quad).Midpoint(), EndOf(quad).Midpoint(), kCentreLine);
  }
}

void DrawTargetFlag(Painter& painter, Point unit, const NavigationData& navigation, double metresPerPixel) {
  const double turn = navigation.turnLeft ? -navigation.bearingError : navigation.bearingError;
  const std::optional<Point> target = ProjectPointAhead(PolarToPlane(navigation.distance, turn), metresPerPixel);
  if (!target) return;
  painter.FillCircle(unit + *target, kFlagBadgeRadius, colour::White);
  DrawGlyph(painter, unit + *target, kDestinationFlag, colour::Black);
}

void DrawRangeLabel(Painter& painter, Rect view, std::string_view label) {
  constexpr FontId kFont = FontId::B11Arial;
  constexpr int kMargin = 3;
  const Rect plate = view.Inset(kMargin).CutBottom(TextHeight(kFont)).CutRight(TextWidth(label, kFont) + 2 * kMargin);
  painter.FillRoundedRect(plate, theme::kCornerRadius, colour::White);
  painter.DrawText(plate, label, {.font = kFont, .align = Align::Centre});
}

}  // namespace

RoadPage::RoadPage() {
  AddDestinationTitle();
  AddFieldColumns(setting::RoadPageFields);
  Add<RoadView>(kViewArea);
}

bool RoadPage::OnKey(Key key) {
  switch (key) {
    case Key::ZoomIn: StepRange(-1); return true;
    case Key::ZoomOut: StepRange(1); return true;
    default: return FieldPage::OnKey(key);
  }
}

void RoadView::Draw(Painter& painter) {
  KitWidget::Draw(painter);
  const Directions directions = directions_.Read();
  const std::optional<NavigationData> navigation = directions.destination ? GetNavigationData() : std::nullopt;
  const std::optional<VelocityRecord> velocity = GetVelocityRecord();
  const RoadRange& range = kRanges[ReadSettings(setting::RoadPageOption)];

  const Rect view = Client();
  Rect sky = view;
  const Rect ground = sky.CutBottom(kGroundHeight);
  const Point unit{view.Centre().x, view.bottom};
  Painter inside = painter.Clipped(view);
  DrawSky(inside, sky);
  DrawCompassBand(inside.Unlogged(), view, directions);
  inside.FillRect(ground, kGround);
  DrawRoad(inside.Clipped(ground), unit, BuildLegs(navigation, velocity), range.metresPerPixel);
  if (navigation && velocity) DrawTargetFlag(inside, unit, *navigation, range.metresPerPixel);
  DrawMarkers(inside, view, directions, navigation);
  DrawRangeLabel(inside, view, range.label);
}

}  // namespace plotvista
