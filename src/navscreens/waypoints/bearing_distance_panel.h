#pragma once

#include "core/geodesy/position.h"
#include "shell/controls/page_header.h"

namespace plotvista {

/// A strip with a bearing and a distance, which shows dashes until it is given something to show. It needs a height of
/// 40 pixels or more.
class BearingDistancePanel : public KitWidget {
 public:
  explicit BearingDistancePanel(Rect bounds);

  /// From the current fix, also as that moves on.
  void ShowTarget(LatLon target);
  /// A length that has no direction.
  void ShowDistance(float metres);
  void Clear();

 private:
  PageHeader& bearing_;
  PageHeader& distance_;
};

}  // namespace plotvista
