#include "navscreens/pages/data_page.h"

#include <cmath>

#include "navscreens/pages/instrument_drawing.h"

namespace plotvista {
namespace {

constexpr Rect kTape{0, 225, 239, 279};
constexpr int kAheadX = kTape.Centre().x;
constexpr double kPixelsPerDegree = 2.4;
constexpr int kMarkerY = 211;
constexpr int kPointerY = 286;

constexpr int kTickDegrees = 10;
constexpr int kLabelDegrees = 30;
constexpr int kShortTick = 5;
constexpr int kLongTick = 15;

int TapeX(const Directions& directions, double direction) {
  return kAheadX + static_cast<int>(std::lround(directions.OffCourse(direction) * kPixelsPerDegree));
}

/// Inwards from both edges.
void DrawTick(Painter& painter, int x, int length, Pen pen) {
  painter.DrawLine({x, kTape.top}, {x, kTape.top + length}, pen);
  painter.DrawLine({x, kTape.bottom - length}, {x, kTape.bottom}, pen);
}

void DrawLabel(Painter& painter, int x, int degrees) {
  const Point centre{x, kTape.Centre().y};
  if (const auto letter = CardinalLetter(degrees)) {
    painter.DrawTextCentred(centre, *letter, FontId::BArial19, colour::Green);
  } else {
    painter.DrawTextCentred(centre, std::to_string(degrees), FontId::BArial16, colour::Black);
  }
}

void DrawHeadingTape(Painter painter, const Directions& directions) {
  painter.FillRect(kTape, colour::White);
  painter.DrawRect(kTape.Inset(-1, 0), colour::Black);
  painter.DrawLine({kAheadX, kTape.bottom}, {kAheadX, kTape.top}, {colour::Red, 1, kLubberLineDashes});
  DrawGlyph(painter, {kAheadX, kPointerY}, symbol::Pointer, colour::White);
  for (int degrees = 0; degrees < 360; degrees += kTickDegrees) {
    const int x = TapeX(directions, directions.north + degrees);
    if (degrees % kLabelDegrees == 0) {
      DrawTick(painter, x, kLongTick, {colour::Black, 2});
      DrawLabel(painter, x, degrees);
    } else {
      DrawTick(painter, x, kShortTick, colour::Black);
    }
  }
}

void DrawTapeMarkers(Painter& painter, const Directions& directions) {
  const auto mark = [&](double direction, char glyph) {
    DrawGlyph(painter, {TapeX(directions, direction), kMarkerY}, glyph, colour::White);
  };
  if (const auto& destination = directions.destination) {
    mark(destination->bearing, symbol::Waypoint(destination->symbol));
  }
  if (directions.moon) mark(*directions.moon, symbol::Moon);
  if (directions.sun) mark(*directions.sun, symbol::Sun);
}

}  // namespace

DataPage::DataPage() {
  AddDestinationTitle();
  AddFieldColumns(setting::DataPageFields);
}

void DataPage::Draw(Painter& painter) {
  FieldPage::Draw(painter);
  const Directions directions = directions_.Read();
  DrawTapeMarkers(painter, directions);
  DrawHeadingTape(painter.Unlogged(), directions);
}

}  // namespace plotvista
