#include "mapview/geometry/view_transform.h"

#include <cmath>

#include "base/angles.h"

namespace plotvista {
namespace {

/// The zoom tables of all map sets are made for these weights of a degree in x and in y.
constexpr MapPoint kUnitFactors = {35.99280143971205, 38.76908165737824};

/// What is left of an angle, in radians, after turns that cancel each other.
constexpr double kRoundingAngle = 1e-9;

bool Negligible(double first, double second) { return std::max(std::abs(first), std::abs(second)) <= kDegenerate; }

MapRect ToExact(Rect rect) { return {ToExact(rect.TopLeft()), ToExact(Point{rect.right, rect.bottom})}; }

/// Scale and rotation with `aspect` times as many pixels for a degree in x as in y. The angle stays, and so does the
/// sum of the degrees that a pixel covers across and down.
Affine WithAspect(const Affine& m, double aspect) {
  const double scaleX = std::hypot(m.a, m.c);
  const double scaleY = std::hypot(m.b, m.d);
  const double cosine = (m.d / scaleY + m.a / scaleX) / 2;
  const double sine = (m.c / scaleX - m.b / scaleY) / 2;
  const double scale = (std::hypot(cosine / aspect, sine) + std::hypot(sine / aspect, cosine)) /
                       (std::hypot(cosine / scaleX, sine / scaleY) + std::hypot(sine / scaleX, cosine / scaleY));
  return {aspect * scale * cosine, -scale * sine, aspect * scale * sine, scale * cosine};
}

/// The same for an upright mapping, which may also be mirrored.
Affine UprightWithAspect(const Affine& m, double aspect) {
  const double scale = (aspect + 1) / aspect * std::abs(m.a * m.d) / (std::abs(m.a) + std::abs(m.d));
  return {std::copysign(aspect * scale, m.a), 0, 0, std::copysign(scale, m.d)};
}

}  // namespace

double LatitudeCosine(double degrees) {
  constexpr double kHighestLatitude = 87;
  const double latitude = std::abs(std::remainder(std::round(degrees), 180));
  return std::cos(ToRadians(std::min(kHighestLatitude, latitude)));
}

bool ViewTransform::Invalidate() {
  forward_ = inverse_ = {};
  return valid_ = false;
}

bool ViewTransform::SetMatrix(const Affine& worldToScreen) {
  forward_ = worldToScreen;
  if (!IsMapRotated()) forward_.b = forward_.c = 0;
  const std::optional<Affine> inverse = forward_.Inverted();
  if (!inverse) return Invalidate();
  inverse_ = *inverse;
  return valid_ = true;
}

bool ViewTransform::CalibrateFromPoints(std::span<const ControlPoint> points) {
  if (points.empty()) return valid_;
  const std::optional<Affine> fitted = FitControlPoints(points);
  return fitted ? SetMatrix(*fitted) : Invalidate();
}

bool ViewTransform::OffsetWorld(MapPoint offset) { return SetMatrix(forward_.Through(inverse_({}) + offset, {})); }

bool ViewTransform::ScaleBy(double factor) {
  if (std::abs(factor) < kDegenerate) return false;
  const auto& [a, b, c, d, tx, ty] = forward_;
  return SetMatrix({a * factor, b * factor, c * factor, d * factor, tx * factor, ty * factor});
}

bool ViewTransform::RotateAbout(Point centre, double radians) {
  const Affine turn = {std::cos(radians), -std::sin(radians), std::sin(radians), std::cos(radians)};
  MapPoint east = turn({forward_.a, forward_.c});
  MapPoint south = turn({forward_.b, forward_.d});
  if (std::abs(east.y) + std::abs(south.x) < kRoundingAngle * DeterminantScale()) east.y = south.x = 0;
  return SetMatrix(Affine{east.x, south.x, east.y, south.y}.Through(ScreenToWorld(centre), ToExact(centre)));
}

bool ViewTransform::ApplyLatitudeAspect(Point pixel) {
  if (!valid_) return false;
  const MapPoint world = ScreenToWorld(pixel);
  // The latitude is read at a row on the equator's side of the pixel: the nearer the pole, the further off.
  const double row = std::trunc(pixel.y - pixel.y * world.y / 90);
  const double aspect = LatitudeCosine(inverse_({static_cast<double>(pixel.x), row}).y);
  const Affine shaped = IsMapRotated() ? WithAspect(forward_, aspect) : UprightWithAspect(forward_, aspect);
  return SetMatrix(shaped.Through(world, ToExact(pixel)));
}

bool ViewTransform::IsMapRotated() const { return !Negligible(forward_.b, forward_.c); }

bool ViewTransform::IsAxisAligned() const { return !IsMapRotated() || Negligible(forward_.a, forward_.d); }

double ViewTransform::Rotation() const { return std::atan2(-forward_.b, forward_.d); }

double ViewTransform::DeterminantScale() const { return std::sqrt(std::abs(forward_.Determinant())); }

double ViewTransform::GetMapScale() const {
  const double across = kUnitFactors.x * std::hypot(inverse_.a, inverse_.c);
  const double down = kUnitFactors.y * std::hypot(inverse_.b, inverse_.d);
  return metricFactor_ * (across + down) / 2;
}

MapRect ViewTransform::ScreenRectToWorldBox(Rect rect) const { return MappedBounds(inverse_, ToExact(rect)); }

ViewParallelogram ViewTransform::ScreenRectToParallelogram(Rect rect) const {
  return {ScreenToWorld(rect.TopLeft()), ScreenToWorld({rect.right, rect.top}),
          ScreenToWorld({rect.left, rect.bottom})};
}

MapRect ViewTransform::InscribedWorldBox(Rect rect) const {
  if (IsAxisAligned()) return ScreenRectToWorldBox(rect);
  const double cosine = std::abs(std::cos(Rotation()));
  const double sine = std::abs(std::sin(Rotation()));
  const double sineOfDouble = 2 * sine * cosine;
  const double cosineOfDouble = cosine * cosine - sine * sine;

  // The turned box touches all four sides of the screen rectangle, once that is cut down to a shape that allows it.
  const MapRect screen = ToExact(rect);
  const MapPoint size = screen.max - screen.min;
  const double width = std::min(size.x, size.y / sineOfDouble);
  const double height = std::min(size.y, size.x / sineOfDouble);
  const bool diagonal = std::abs(cosineOfDouble) < 1e-6;
  const double alongMeridian = diagonal ? height / (cosine + sine) : (cosine * height - sine * width) / cosineOfDouble;

  const double handedness = forward_.a * forward_.c < 0 ? -1 : 1;
  const auto corner = [&](double x, double y) { return inverse_(CentreOf(screen) + MapPoint{handedness * x, y}); };
  return BoundsOf({corner(sine * alongMeridian - width / 2, -height / 2),
                   corner(width / 2, height / 2 - cosine * alongMeridian),
                   corner(-width / 2, cosine * alongMeridian - height / 2)});
}

std::optional<ViewParallelogram> ViewTransform::ZoomToWorldBox(Rect rect, const MapRect& box, double step) const {
  if (!valid_) return std::nullopt;
  const ViewParallelogram view = ScreenRectToParallelogram(rect).CentredOn(CentreOf(box));
  const MapRect onScreen = MappedBounds(forward_, box);
  const MapPoint size = onScreen.max - onScreen.min;
  if (Negligible(size.x, size.y)) return view;
  const double factor = std::max(size.x / (rect.right - rect.left), size.y / (rect.bottom - rect.top));
  return view.ScaleParallelogram(step > 1 ? std::pow(step, std::ceil(std::log(factor) / std::log(step))) : factor);
}

}  // namespace plotvista
