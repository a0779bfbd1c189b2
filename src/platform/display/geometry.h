#pragma once

#include <algorithm>

namespace plotvista {

/// A pixel: x grows to the right, y downwards.
struct Point {
  int x = 0;
  int y = 0;

  constexpr Point operator+(Point other) const { return {x + other.x, y + other.y}; }
  constexpr Point operator-(Point other) const { return {x - other.x, y - other.y}; }
  constexpr bool operator==(const Point&) const = default;
};

/// A block of pixels. All four edges belong to it: {0, 0, 9, 9} is ten pixels wide.
struct Rect {
  int left = 0;
  int top = 0;
  int right = -1;
  int bottom = -1;

  static constexpr Rect At(Point corner, int width, int height) {
    return {corner.x, corner.y, corner.x + width - 1, corner.y + height - 1};
  }

  constexpr int Width() const { return right - left + 1; }
  constexpr int Height() const { return bottom - top + 1; }
  constexpr bool Empty() const { return right < left || bottom < top; }
  constexpr Point TopLeft() const { return {left, top}; }
  constexpr Point Centre() const { return {(left + right) / 2, (top + bottom) / 2}; }

  constexpr bool Contains(Point p) const { return p.x >= left && p.x <= right && p.y >= top && p.y <= bottom; }
  constexpr bool Contains(Rect other) const { return other.Empty() || Intersection(other) == other; }
  constexpr bool Overlaps(Rect other) const { return !Intersection(other).Empty(); }

  constexpr Rect Intersection(Rect other) const {
    return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
            std::min(bottom, other.bottom)};
  }
  /// The smallest rectangle that holds both.
  constexpr Rect Union(Rect other) const {
    if (Empty() || other.Empty()) return Empty() ? other : *this;
    return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
            std::max(bottom, other.bottom)};
  }

  constexpr Rect Moved(Point by) const { return {left + by.x, top + by.y, right + by.x, bottom + by.y}; }
  /// Smaller by a margin on each side; a negative margin makes it larger.
  constexpr Rect Inset(int dx, int dy) const { return {left + dx, top + dy, right - dx, bottom - dy}; }
  constexpr Rect Inset(int margin) const { return Inset(margin, margin); }
  /// A rectangle of the given size around this one's centre.
  constexpr Rect Centred(int width, int height) const {
    return At({left + (Width() - width) / 2, top + (Height() - height) / 2}, width, height);
  }

  /// For laying out: each of these takes a strip off one side and returns the strip.
  constexpr Rect CutTop(int height) { return {left, (top += height) - height, right, top - 1}; }
  constexpr Rect CutBottom(int height) { return {left, (bottom -= height) + 1, right, bottom + height}; }
  constexpr Rect CutLeft(int width) { return {(left += width) - width, top, left - 1, bottom}; }
  constexpr Rect CutRight(int width) { return {(right -= width) + 1, top, right + width, bottom}; }

  /// One of `count` equal columns or rows, which together fill the rectangle.
  constexpr Rect Column(int index, int count) const {
    return {left + Width() * index / count, top, left + Width() * (index + 1) / count - 1, bottom};
  }
  constexpr Rect Row(int index, int count) const {
    return {left, top + Height() * index / count, right, top + Height() * (index + 1) / count - 1};
  }

  constexpr bool operator==(const Rect&) const = default;
};

inline constexpr int kScreenWidth = 240;
inline constexpr int kScreenHeight = 320;
inline constexpr Rect kScreenRect = Rect::At({0, 0}, kScreenWidth, kScreenHeight);

}  // namespace plotvista
