#pragma once

#include <cstddef>
#include <vector>

#include "mapview/labels/label_record.h"

// The steps by which a set of labels is thinned out. Sets hold a few dozen labels, so each is compared with every
// other.

namespace plotvista {

using LabelCollection = std::vector<LabelRecord>;

/// Adds the label; when `limit` is reached, only in place of one that is farther from `viewCentre`, or as far and of a
/// lower priority.
bool AddLabelNearest(LabelCollection& labels, std::size_t limit, const LabelRecord& label, Point viewCentre);

/// Of two labels of one kind and text whose anchors are less than `within` apart, the lesser goes.
void RemoveDuplicates(LabelCollection& labels, Point within);

/// Drops the labels that are so covered by others of at least their priority that moving them would not help.
void RemoveCrowded(LabelCollection& labels);

/// Pushes overlapping labels apart within their ranges, and keeps the best arrangement found.
void Relax(LabelCollection& labels);

/// Of two that overlap, the lesser goes; of equals, the one whose anchor is further right.
void RemoveOverlaps(LabelCollection& labels);

void Compact(LabelCollection& labels);

}  // namespace plotvista
