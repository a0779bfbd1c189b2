#pragma once

#include <array>

#include "mapview/labels/label_collection.h"

namespace plotvista {

/// Collects the boxed labels while the features of a map image are drawn, and then decides which are shown, and where.
/// Each half of the view has its own allowance, so that a busy half does not take all labels.
class LabelManager {
 public:
  /// Starts a new image.
  void Reset(Rect view);
  Rect GetRect() const { return view_; }

  /// False when the anchor is outside the view, or its half is full of labels nearer to the centre.
  bool AddLabel(const LabelRecord& label);

  /// Reads the deferred names, and thins out and moves the candidates until none overlap.
  void Resolve();
  /// Those that `Resolve` left.
  const LabelCollection& Labels() const { return placed_; }

  /// Draws the labels that lie wholly in the view.
  void Draw(MapPainter& painter) const;

 private:
  /// The candidates of one half, by kind.
  using LabelLayerSet = std::array<LabelCollection, 3>;

  LabelCollection ResolveHalf(LabelLayerSet& half) const;

  Rect view_;
  LabelLayerSet upper_;
  LabelLayerSet lower_;
  LabelCollection placed_;
};

}  // namespace plotvista
