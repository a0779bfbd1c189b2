#include "mapview/labels/street_name_placer.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <utility>

#include "mapview/labels/label_segments.h"

namespace plotvista {
namespace {

constexpr std::size_t kMostNames = 96;
constexpr std::size_t kMostCandidatesPerName = 16;
/// Stacked letters stand this much closer than lines of text.
constexpr int kStackingOverlap = 2;

}  // namespace

void StreetNamePlacer::Reset(Rect view, const MapTextStyle& style) {
  view_ = view;
  style_ = style;
  slots_.clear();
  earlierWinsTie_ = true;
}

bool StreetNamePlacer::HasFreeSlot() const { return slots_.size() < kMostNames; }

bool StreetNamePlacer::AddCandidate(std::string_view name, Segment stretch) {
  if (name.empty() || stretch.from == stretch.to) return false;
  const Candidate candidate = FitToText(name, stretch);
  if (candidate.segment.from == candidate.segment.to || !ClipSegmentToRect(candidate.segment, view_)) return false;

  auto slot = std::ranges::find(slots_, name, &StreetNameSlot::name);
  if (slot == slots_.end()) {
    if (!HasFreeSlot()) return false;
    slot = slots_.insert(slot, {std::string(name)});
  }
  if (slot->candidates.size() == kMostCandidatesPerName) return false;
  slot->candidates.push_back(candidate);
  ++slot->pending;
  return true;
}

StreetNamePlacer::Candidate StreetNamePlacer::FitToText(std::string_view name, Segment stretch) const {
  if (stretch.to.x <= stretch.from.x) std::swap(stretch.from, stretch.to);
  const double across = 1.0 * stretch.to.x - stretch.from.x, down = 1.0 * stretch.to.y - stretch.from.y;
  const int width = TextWidth(name, style_.font);
  if (-down >= across) return {ScaleSegment(stretch, width / -down), Writing::Upward};
  if (CharacterWidth() * down < CharacterHeight() * across)
    return {ScaleSegment(stretch, width / across), Writing::Across};
  return {ScaleSegment(stretch, (CharacterHeight() - kStackingOverlap) * name.size() / down), Writing::Stacked};
}

/// The square of half a character's diagonal.
double StreetNamePlacer::ConflictDistanceSquared() const {
  return (CharacterWidth() * CharacterWidth() + CharacterHeight() * CharacterHeight()) / 4.0;
}

void StreetNamePlacer::ResolveAll(const LabelManager& labels) {
  // The boxed labels come first, so that a name is not lost to one that is then dropped itself.
  for (StreetNameSlot& slot : slots_) {
    slot.pending -= std::erase_if(slot.candidates, [&](const Candidate& candidate) {
      return std::ranges::any_of(labels.Labels(), [&](const LabelRecord& label) {
        return ClipSegmentToRect(candidate.segment, label.Box().Inset(-CharacterHeight() / 2)).has_value();
      });
    });
  }
  for (std::span rest(slots_); !rest.empty(); rest = rest.subspan(1)) {
    for (std::size_t index = 0; index < rest.front().candidates.size(); ++index) Decide(rest, index);
  }
  for (StreetNameSlot& slot : slots_) std::erase_if(slot.candidates, std::mem_fn(&Candidate::rejected));
}

/// Sets a candidate of the first slot against all that come after it.
void StreetNamePlacer::Decide(std::span<StreetNameSlot> slots, std::size_t index) {
  StreetNameSlot& own = slots.front();
  Candidate& candidate = own.candidates[index];
  if (candidate.rejected) return;
  const double conflictDistance = ConflictDistanceSquared();

  for (StreetNameSlot& other : slots) {
    for (Candidate& rival : std::span(other.candidates).subspan(&other == &own ? index + 1 : 0)) {
      if (rival.rejected || !SegmentsConflict(candidate.segment, rival.segment, conflictDistance)) continue;
      const auto order = std::pair(own.accepted, own.pending) <=> std::pair(other.accepted, other.pending);
      const bool wins = order == 0 ? std::exchange(earlierWinsTie_, !earlierWinsTie_) : order < 0;
      (wins ? rival : candidate).rejected = true;
      --(wins ? other : own).pending;
      if (!wins) return;
    }
  }
  ++own.accepted;
  --own.pending;
}

std::vector<Segment> StreetNamePlacer::PlacesOf(std::string_view name) const {
  std::vector<Segment> places;
  const auto slot = std::ranges::find(slots_, name, &StreetNameSlot::name);
  if (slot != slots_.end()) std::ranges::transform(slot->candidates, std::back_inserter(places), &Candidate::segment);
  return places;
}

void StreetNamePlacer::Draw(MapPainter& painter) const {
  // Twice, since the backing of each letter cuts into the one before.
  MapTextStyle bare = style_;
  bare.backing = TextBacking::None;
  for (const StreetNameSlot& slot : slots_) {
    for (const Candidate& candidate : slot.candidates) {
      for (const MapTextStyle& style : {style_, bare}) DrawName(painter, slot.name, candidate, style);
    }
  }
}

void StreetNamePlacer::DrawName(MapPainter& painter, std::string_view name, const Candidate& candidate,
                                const MapTextStyle& letterStyle) const {
  // A road that showed through a blank would read as a hyphen.
  MapTextStyle blankStyle = letterStyle;
  if (blankStyle.backing != TextBacking::None) blankStyle.backing = TextBacking::Box;

  const Point start = candidate.segment.from, extent = candidate.segment.to - start;
  const int halfHeight = (CharacterHeight() + 1) / 2;
  const auto along = [](int offset, int rise, int run) { return run == 0 ? 0 : offset * rise / run; };
  int offset = 0;
  for (const char& character : name) {
    const std::string_view letter(&character, 1);
    const MapTextStyle& style = character == ' ' ? blankStyle : letterStyle;
    const int width = TextWidth(letter, style.font);
    switch (candidate.writing) {
      case Writing::Across:
        painter.DrawText(start + Point{offset, along(offset, extent.y, extent.x) - halfHeight}, letter, style);
        break;
      case Writing::Stacked:
        painter.DrawText(start + Point{along(offset, extent.x, extent.y) - width / 2, offset - halfHeight}, letter,
                         style);
        break;
      case Writing::Upward:
        painter.DrawTextUpward(start + Point{along(-offset, extent.x, extent.y) - halfHeight, -offset}, letter, style);
        break;
    }
    offset += candidate.writing == Writing::Stacked ? CharacterHeight() - kStackingOverlap : width;
  }
}

}  // namespace plotvista
