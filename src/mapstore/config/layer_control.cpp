#include "mapstore/config/layer_control.h"

#include <algorithm>

namespace plotvista {
namespace {

/// Once there is a candidate, an entry that begins more levels than this below the view ends the search.
constexpr int kLevelsToLookBelow = 4;

bool StrictlyInside(MapPoint point, const MapRect& box) {
  return box.min.x < point.x && point.x < box.max.x && box.min.y < point.y && point.y < box.max.y;
}

std::optional<LayerControlEntry> ParseEntry(std::string_view text, IndexRange mapLayers) {
  FieldCursor fields(text);
  if (fields.AtEnd()) return std::nullopt;
  const LevelRange levels{std::max(fields.NextInt(), 1), fields.NextInt()};
  const double west = fields.NextDouble(), east = fields.NextDouble();
  const double south = fields.NextDouble(), north = fields.NextDouble();
  const int first = fields.NextInt(), last = fields.NextInt();
  if (!mapLayers.HasOffset(first) || !mapLayers.HasOffset(last) || last < first) return std::nullopt;
  return LayerControlEntry{.box = {{west, -north}, {east, -south}},
                           .layers = {mapLayers.first + first, static_cast<std::size_t>(last - first + 1)},
                           .levels = levels};
}

}  // namespace

std::optional<LayerControl::Match> LayerControl::Select(const MapRect& view, int level) const {
  if (entries.empty()) return std::nullopt;
  MapRect covered = entries.front().box;
  for (const LayerControlEntry& entry : entries) covered = covered.UnitedWith(entry.box);
  if (!view.Meets(covered)) return std::nullopt;

  std::optional<Match> match;
  for (std::size_t index = 0; index < entries.size(); ++index) {
    const LayerControlEntry& entry = entries[index];
    if (match && (match->exact || level - entry.levels.from > kLevelsToLookBelow)) break;
    const bool holdsView =
        byViewCentre ? StrictlyInside(CentreOf(view), entry.box) : entry.box.Contains(view.ClippedTo(covered));
    if (holdsView && level <= entry.levels.to) match = {index, level >= entry.levels.from};
  }
  return match;
}

LayerControl ReadLayerControl(const MapConfig& map) {
  constexpr std::string_view kSection = "LAYER_CTRL";
  LayerControl control{.byViewCentre = map.profile.GetInt(kSection, "SCREEN_CENTER_REF") != 0};
  ProfileWalk walk(map.profile, kSection);
  for (int number = 0, count = map.profile.GetInt(kSection, "NUM_MAPS"); number < count; ++number) {
    const auto entry = ParseEntry(walk.GetNextString("MAP" + std::to_string(number)), map.layers);
    if (!entry) break;
    control.entries.push_back(*entry);
  }
  return control;
}

}  // namespace plotvista
