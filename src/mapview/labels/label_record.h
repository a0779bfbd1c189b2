#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "mapview/geometry/clipping.h"
#include "mapview/gfx/draw_styles.h"

namespace plotvista {

class SearchTable;
struct MapInfo;

/// Where a label may go. Among labels of one priority, the later kinds win.
enum class LabelKind {
  Area,   ///< anywhere in a box
  Line,   ///< along a segment
  Point,  ///< on the sides of a box, clear of the symbol in it
};

/// A road's class and map decide, with its name, whether it is labelled with a shield.
struct RoadIdentity {
  const MapInfo* map = nullptr;
  int roadClass = 0;
};

/// Most candidates are crowded out before their text matters, so the name is read only for those that are left.
struct DeferredName {
  SearchTable* table = nullptr;
  std::uint32_t featureId = 0;
  std::optional<RoadIdentity> road;
};

/// A candidate for a boxed label, in pixels of the map image. The renderer gives the first fields: a text or a deferred
/// name, and for a line label its range.
struct LabelRecord {
  LabelKind kind = LabelKind::Area;
  Point anchor;
  Segment range;  ///< Where the centre may be: a line label's segment, else the corners of a box.
  std::string text;
  std::optional<DeferredName> deferred;
  LabelStyle style = kLabelStyle;
  int priority = 0;  ///< The feature's class, as a rule; 64 of it outweigh one step of `kind`.
  bool duplicateExempt = false;

  Point centre;
  int width = 0;
  int height = 0;
  bool fixed = false;  ///< It has its place: it neither moves nor gives way.
  bool hidden = false;

  Rect Box() const { return Rect::At({centre.x - width / 2, centre.y - height / 2}, width, height); }
};

/// Below, at or above 0 as `a` matters less than, as much as or more than `b`.
int CompareLabelPriority(const LabelRecord& a, const LabelRecord& b);

/// By how much two labels, with a small margin, reach into each other on each axis; they overlap when both are
/// positive.
Point LabelOverlap(const LabelRecord& a, const LabelRecord& b);
int OverlapArea(const LabelRecord& a, const LabelRecord& b);

/// Moves the centre as near to `wanted` as the label's kind and range allow.
void PlaceLabelCentre(LabelRecord& label, Point wanted);

/// Reads a deferred name, chooses the shield, measures the label and gives it its first place. False without a text.
bool FillLabelText(LabelRecord& label);

}  // namespace plotvista
