#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "mapview/labels/label_manager.h"

namespace plotvista {

/// Writes names letter by letter along roads and contours. Every straight stretch is offered as a candidate while the
/// map is drawn; where candidates cross, the name that is shown more often gives way.
class StreetNamePlacer {
 public:
  /// Starts a new image.
  void Reset(Rect view, const MapTextStyle& style = kLabelStyle.text);

  /// Of the style's font, in pixels.
  int CharacterWidth() const { return AverageMixedCharWidth(style_.font); }
  int CharacterHeight() const { return TextHeight(style_.font); }

  /// Whether there is room for a name that has not been offered yet.
  bool HasFreeSlot() const;

  /// The stretch runs left to right, or downward when it is steep; the name is centred on it. False when it has no
  /// length, when the name would lie outside the view, and when there is no room for it.
  bool AddCandidate(std::string_view name, Segment stretch);

  /// After the boxed labels were resolved: names give way to those, too.
  void ResolveAll(const LabelManager& labels);
  /// Where `name` is, or may yet be, written.
  std::vector<Segment> PlacesOf(std::string_view name) const;

  void Draw(MapPainter& painter) const;

 private:
  enum class Writing { Across, Stacked, Upward };

  struct Candidate {
    Segment segment;  ///< From the first letter to the last.
    Writing writing = Writing::Across;
    bool rejected = false;
  };

  struct StreetNameSlot {
    std::string name;
    std::vector<Candidate> candidates;
    int accepted = 0;
    int pending = 0;
  };

  Candidate FitToText(std::string_view name, Segment stretch) const;
  double ConflictDistanceSquared() const;
  void Decide(std::span<StreetNameSlot> slots, std::size_t index);
  void DrawName(MapPainter& painter, std::string_view name, const Candidate& candidate,
                const MapTextStyle& letterStyle) const;

  Rect view_;
  MapTextStyle style_ = kLabelStyle.text;
  std::vector<StreetNameSlot> slots_;
  bool earlierWinsTie_ = true;
};

}  // namespace plotvista
