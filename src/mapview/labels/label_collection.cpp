#include "mapview/labels/label_collection.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace plotvista {
namespace {

/// Pixels of a label's width that others may cover.
constexpr int kToleratedCover = 40;
constexpr int kMostRounds = 100;
constexpr int kMostRoundsWithoutGain = 4;

void SortByAnchor(LabelCollection& labels) {
  std::ranges::stable_sort(labels, {},
                           [](const LabelRecord& label) { return std::pair(label.anchor.x, label.anchor.y); });
}

double RangeLength(const LabelRecord& label) {
  return std::hypot(1.0 * label.range.to.x - label.range.from.x, 1.0 * label.range.to.y - label.range.from.y);
}

int TotalOverlap(const LabelCollection& labels) {
  int total = 0;
  for (auto a = labels.begin(); a != labels.end(); ++a) {
    for (auto b = labels.begin(); b != a; ++b) total += OverlapArea(*a, *b);
  }
  return total;
}

/// The sum of the moves that would each take the label clear of one other.
Point PushOn(const LabelRecord& label, const LabelCollection& labels) {
  Point push;
  for (const LabelRecord& other : labels) {
    if (&other == &label || OverlapArea(label, other) == 0) continue;
    const Point overlap = LabelOverlap(label, other);
    push = push + Point{label.centre.x < other.centre.x ? -overlap.x : overlap.x,
                        label.centre.y < other.centre.y ? -overlap.y : overlap.y};
  }
  return push;
}

/// A point label slides along a side of its box, so it tries one axis at a time: first that of the shorter way out.
bool Yield(LabelRecord& label, Point push) {
  const Point before = label.centre;
  if (label.kind == LabelKind::Point) {
    Point first{push.x, 0}, second{0, push.y};
    if (std::abs(push.y) < std::abs(push.x)) std::swap(first, second);
    PlaceLabelCentre(label, before + first);
    if (label.centre == before) PlaceLabelCentre(label, before + second);
  } else {
    PlaceLabelCentre(label, before + push);
  }
  return label.centre != before;
}

bool RelaxOnce(LabelCollection& labels) {
  bool moved = false;
  for (LabelRecord& label : labels) {
    const Point push = label.fixed ? Point{} : PushOn(label, labels);
    if (push != Point{}) moved |= Yield(label, push);
  }
  return moved;
}

}  // namespace

bool AddLabelNearest(LabelCollection& labels, std::size_t limit, const LabelRecord& label, Point viewCentre) {
  if (labels.size() < limit) {
    labels.push_back(label);
    return true;
  }
  const auto worth = [&](const LabelRecord& candidate) {
    const Point offset = candidate.anchor - viewCentre;
    return std::pair(-std::abs(offset.x) - std::abs(offset.y), candidate.priority);
  };
  LabelRecord& least = *std::ranges::min_element(labels, {}, worth);
  if (worth(label) <= worth(least)) return false;
  least = label;
  return true;
}

void RemoveDuplicates(LabelCollection& labels, Point within) {
  std::ranges::stable_sort(labels, {}, [](const LabelRecord& label) {
    return std::pair(std::string_view(label.text), -RangeLength(label));
  });
  for (auto a = labels.begin(); a != labels.end(); ++a) {
    for (auto b = a + 1; !a->hidden && b != labels.end() && b->text == a->text; ++b) {
      const Point apart = a->anchor - b->anchor;
      if (b->hidden || b->kind != a->kind || std::abs(apart.x) >= within.x || std::abs(apart.y) >= within.y) continue;
      LabelRecord& lesser = CompareLabelPriority(*a, *b) < 0 ? *a : *b;
      lesser.hidden = !lesser.duplicateExempt;
    }
  }
  Compact(labels);
}

void RemoveCrowded(LabelCollection& labels) {
  SortByAnchor(labels);
  for (LabelRecord& label : labels) {
    int covered = 0;
    for (const LabelRecord& other : labels) {
      if (&other != &label && !other.hidden && CompareLabelPriority(other, label) >= 0)
        covered += OverlapArea(label, other);
    }
    label.hidden = !label.fixed && covered > kToleratedCover * label.height;
  }
  Compact(labels);
}

void Relax(LabelCollection& labels) {
  SortByAnchor(labels);
  LabelCollection trial = labels;
  int best = TotalOverlap(labels);
  for (int round = 0, withoutGain = 0; round < kMostRounds && withoutGain <= kMostRoundsWithoutGain && RelaxOnce(trial);
       ++round) {
    const int total = TotalOverlap(trial);
    withoutGain = total < best ? std::max(withoutGain - 1, 0) : withoutGain + 1;
    if (total >= best) continue;
    best = total;
    for (std::size_t i = 0; i < labels.size(); ++i) labels[i].centre = trial[i].centre;
  }
}

void RemoveOverlaps(LabelCollection& labels) {
  SortByAnchor(labels);
  for (LabelRecord& a : labels) {
    for (LabelRecord& b : labels) {
      if (&a == &b || a.hidden || b.hidden || OverlapArea(a, b) == 0) continue;
      LabelRecord& lesser = CompareLabelPriority(a, b) < 0 ? a : b;
      lesser.hidden = !lesser.fixed;
    }
  }
  Compact(labels);
}

void Compact(LabelCollection& labels) {
  std::erase_if(labels, [](const LabelRecord& label) { return label.hidden; });
}

}  // namespace plotvista
