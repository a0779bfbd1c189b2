#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "platform/display/geometry.h"

namespace plotvista {

/// The rings of one area, in pixels. Each ring's last point joins its first, and a ring within another is a hole.
/// A list that is cleared and used again keeps its memory.
class RingList {
 public:
  void Clear() {
    points_.clear();
    ends_.clear();
  }
  void Add(std::span<const Point> ring) {
    points_.insert(points_.end(), ring.begin(), ring.end());
    ends_.push_back(points_.size());
  }

  std::size_t Count() const { return ends_.size(); }
  std::span<const Point> Ring(std::size_t index) const {
    return Points().first(ends_[index]).subspan(index == 0 ? 0 : ends_[index - 1]);
  }
  std::span<const Point> Points() const { return points_; }
  std::span<const std::size_t> Ends() const { return ends_; }

 private:
  std::vector<Point> points_;
  std::vector<std::size_t> ends_;
};

}  // namespace plotvista
