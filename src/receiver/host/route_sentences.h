#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/sentence.h"

// A route travels as a numbered series of "$PQVWRTE" sentences that name its waypoints. `fields` is what follows the
// first comma, with or without a checksum.

namespace plotvista {

/// Of all routes in use, each in its direction of travel.
std::vector<std::string> BuildRouteSentences();

/// The field counts the routes from 0, where a route sentence counts from 1. False unless the route is in use.
bool DeleteRouteByIndex(std::string_view fields);

/// Receives routes from one source, a host or a file, one after the other. Their waypoints must exist.
class RouteUpload {
 public:
  /// What becomes of a route whose number is in use.
  enum class Taken {
    Replace,  ///< It takes the number, from its first sentence on.
    Skip,     ///< It gets a free number, unless another route has two of its points: that is what became of it.
    Move,     ///< It gets a free number.
  };

  /// Except with `Replace`, a route that the unit has already is left out too.
  explicit RouteUpload(Taken taken = Taken::Replace) : taken_(taken) {}

  /// The last sentence of a series puts the route in use. False for a sentence out of turn, an unknown waypoint or an
  /// impossible leg, and when there is no free number; the series is then given up.
  bool ParseRouteSentence(std::string_view fields);

  /// The unit's waypoint of that name is at another place than the routes mean. Those through it are left out.
  void Avoid(std::string_view waypoint) { avoided_.emplace_back(waypoint); }
  bool HasLeftOutForThat() const { return hasLeftOut_; }

 private:
  struct Series {
    int route = 0;
    int lastNumber = 0;
    /// Names, since a slot may change hands between two sentences.
    std::vector<std::string> points;
  };

  bool TakeSentence(std::string_view fields);
  bool TakePoints(SentenceFields& names);
  bool Commit();

  Taken taken_;
  std::vector<std::string> avoided_;
  bool hasLeftOut_ = false;
  std::optional<Series> series_;
  std::string lastContinuation_;  ///< which a host sends again when it has missed the acknowledgement
};

}  // namespace plotvista
