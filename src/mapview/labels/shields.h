#pragma once

#include "mapview/labels/label_record.h"

namespace plotvista {

/// Decides whether a road's label is a numbered shield: by its class where the map has a table of shields, else by the
/// form of its text. If so, it sets the style and strips what the shield's shape already says ("I-95" becomes "95").
bool ClassifyShield(LabelRecord& label, const RoadIdentity& road);

}  // namespace plotvista
