#pragma once

#include <string>
#include <vector>

#include "platform/display/geometry.h"

namespace plotvista {

struct DrawnText {
  std::string text;        ///< all of it, also when shortened
  Rect ink;                ///< around the pixels that it sets
  bool shortened = false;  ///< it ends in "..."
  bool clipped = false;    ///< an edge or something drawn later cuts through it
};

/// The texts that can be seen on a picture, in the order of drawing: what a script reads in place of the pixels.
class TextLog {
 public:
  const std::vector<DrawnText>& Texts() const { return texts_; }

  void Add(DrawnText text) { texts_.push_back(std::move(text)); }

  /// An area was filled. That is meant for the texts that vanish, and a mishap for those it cuts.
  void PaintOver(Rect area) {
    std::erase_if(texts_, [area](const DrawnText& text) { return area.Contains(text.ink); });
    for (DrawnText& text : texts_) text.clipped |= area.Overlaps(text.ink);
  }

  /// A window was laid on the area: what it hides, even in part, no longer counts.
  void Cover(Rect area) {
    std::erase_if(texts_, [area](const DrawnText& text) { return area.Overlaps(text.ink); });
  }

 private:
  std::vector<DrawnText> texts_;
};

}  // namespace plotvista
