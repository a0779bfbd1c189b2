#pragma once

#include <cassert>
#include <optional>
#include <span>
#include <vector>

#include "platform/display/colour.h"
#include "platform/display/geometry.h"

namespace plotvista {

/// A picture in memory: the frame buffer, an off-screen canvas or an icon. The kit's Painter draws on it.
class Surface {
 public:
  Surface() = default;
  Surface(int width, int height, Colour fill = colour::White)
      : width_(width), height_(height), pixels_(static_cast<std::size_t>(width) * height, fill) {}

  int Width() const { return width_; }
  int Height() const { return height_; }
  Rect Bounds() const { return Rect::At({0, 0}, width_, height_); }

  Colour& At(Point p) { return pixels_[IndexOf(p)]; }
  Colour At(Point p) const { return pixels_[IndexOf(p)]; }
  std::span<Colour> Row(int y) { return std::span(pixels_).subspan(IndexOf({0, y}), width_); }
  std::span<const Colour> Row(int y) const { return Pixels().subspan(IndexOf({0, y}), width_); }
  /// Row after row, without gaps.
  std::span<const Colour> Pixels() const { return pixels_; }

  /// Pixels of this colour are left out when the surface is drawn on another.
  void SetTransparent(std::optional<Colour> colour) { transparent_ = colour; }
  std::optional<Colour> Transparent() const { return transparent_; }

  bool operator==(const Surface&) const = default;

 private:
  std::size_t IndexOf(Point p) const {
    assert(Bounds().Contains(p));
    return static_cast<std::size_t>(p.y) * width_ + p.x;
  }

  int width_ = 0;
  int height_ = 0;
  std::vector<Colour> pixels_;
  std::optional<Colour> transparent_;
};

}  // namespace plotvista
