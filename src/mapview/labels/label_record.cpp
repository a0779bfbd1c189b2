#include "mapview/labels/label_record.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "mapstore/names/search_table.h"
#include "mapview/labels/label_segments.h"
#include "mapview/labels/shields.h"

namespace plotvista {
namespace {

constexpr int kScorePerKind = 64;
constexpr int kScoreWhenFixed = 192;
constexpr int kOverlapMargin = 5;
constexpr int kAnchorPadding = 3;

int Score(const LabelRecord& label) {
  return label.priority + kScorePerKind * static_cast<int>(label.kind) + (label.fixed ? kScoreWhenFixed : 0);
}

Point NearestOnSides(Segment box, Point wanted) {
  const Point inside = ClampToBox(box, wanted);
  const auto distance = [&](Point side) { return std::abs(side.x - wanted.x) + std::abs(side.y - wanted.y); };
  const Point sides[] = {{inside.x, box.from.y}, {inside.x, box.to.y}, {box.from.x, inside.y}, {box.to.x, inside.y}};
  return std::ranges::min(sides, {}, distance);
}

/// The label starts above and to the right of its anchor.
void SetupLabelBox(LabelRecord& label) {
  const Point reach{label.width / 2 + kAnchorPadding, label.height / 2 + kAnchorPadding};
  label.range = {label.anchor - reach, label.anchor + reach};
  label.centre = {label.range.to.x, label.range.from.y};
}

}  // namespace

int CompareLabelPriority(const LabelRecord& a, const LabelRecord& b) { return Score(a) - Score(b); }

Point LabelOverlap(const LabelRecord& a, const LabelRecord& b) {
  return {std::max((a.width + b.width + kOverlapMargin) / 2 - std::abs(a.centre.x - b.centre.x), 0),
          std::max((a.height + b.height + kOverlapMargin) / 2 - std::abs(a.centre.y - b.centre.y), 0)};
}

int OverlapArea(const LabelRecord& a, const LabelRecord& b) {
  const Point overlap = LabelOverlap(a, b);
  return overlap.x * overlap.y;
}

void PlaceLabelCentre(LabelRecord& label, Point wanted) {
  switch (label.kind) {
    case LabelKind::Area: label.centre = ClampToBox(label.range, wanted); break;
    case LabelKind::Line: label.centre = PullOntoSegment(label.range, wanted); break;
    case LabelKind::Point: label.centre = NearestOnSides(label.range, wanted); break;
  }
}

bool FillLabelText(LabelRecord& label) {
  if (const std::optional<DeferredName> name = std::exchange(label.deferred, std::nullopt)) {
    label.text = name->table->ReadName(name->featureId).value_or("");
    if (name->road) ClassifyShield(label, *name->road);
  }
  label.width = label.style.Width(label.text);
  label.height = label.style.Height();
  if (label.kind == LabelKind::Line) {
    label.centre = label.anchor;
  } else {
    SetupLabelBox(label);
  }
  return !label.text.empty();
}

}  // namespace plotvista
