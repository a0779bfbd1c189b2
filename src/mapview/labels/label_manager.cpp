#include "mapview/labels/label_manager.h"

#include <utility>

namespace plotvista {
namespace {

/// For each half, in the order of `LabelKind`.
constexpr std::array<std::size_t, 3> kMostLabels{10, 25, 10};
/// A name is not repeated within this part of a half's width and height.
constexpr int kDuplicateDivisor = 6;

void Untangle(LabelCollection& labels) {
  Relax(labels);
  RemoveOverlaps(labels);
}

void MergeFrom(LabelCollection& into, const LabelCollection& from) {
  into.insert(into.end(), from.begin(), from.end());
}

/// All pairs are compared, since a line label can have slid far from its anchor, even into the other half.
void ReconcileHalves(LabelCollection& upper, LabelCollection& lower) {
  for (LabelRecord& above : upper) {
    for (LabelRecord& below : lower) {
      if (above.hidden || below.hidden || OverlapArea(above, below) == 0) continue;
      (CompareLabelPriority(above, below) < 0 ? above : below).hidden = true;
    }
  }
}

}  // namespace

void LabelManager::Reset(Rect view) {
  *this = {};
  view_ = view;
}

bool LabelManager::AddLabel(const LabelRecord& label) {
  if (!view_.Contains(label.anchor)) return false;
  LabelLayerSet& half = label.anchor.y <= view_.Centre().y ? upper_ : lower_;
  const auto kind = static_cast<std::size_t>(label.kind);
  return AddLabelNearest(half[kind], kMostLabels[kind], label, view_.Centre());
}

void LabelManager::Resolve() {
  placed_ = ResolveHalf(upper_);
  LabelCollection lower = ResolveHalf(lower_);
  ReconcileHalves(placed_, lower);
  MergeFrom(placed_, lower);
  Compact(placed_);
}

LabelCollection LabelManager::ResolveHalf(LabelLayerSet& half) const {
  for (LabelCollection& labels : half) {
    for (LabelRecord& label : labels) label.hidden = !FillLabelText(label);
    Compact(labels);
  }
  auto [areas, lines, points] = std::exchange(half, {});
  const Point duplicateDistance{view_.Width() / kDuplicateDivisor, view_.Height() / 2 / kDuplicateDivisor};

  RemoveDuplicates(lines, duplicateDistance);
  RemoveCrowded(lines);
  Untangle(lines);
  MergeFrom(areas, lines);
  Untangle(areas);

  // Point labels are placed first and then stay, since they have the least freedom.
  Untangle(points);
  for (LabelRecord& label : points) label.fixed = true;
  MergeFrom(points, areas);
  RemoveDuplicates(points, duplicateDistance);
  Untangle(points);
  return points;
}

void LabelManager::Draw(MapPainter& painter) const {
  for (const LabelRecord& label : placed_) {
    if (view_.Contains(label.Box())) DrawSymbolAndText(painter, label.style, label.centre, label.text);
  }
}

}  // namespace plotvista
