#pragma once

#include <array>

#include "core/geodesy/position.h"
#include "shell/screens.h"

namespace plotvista {

class LocationInput;

/// Finds a point by its distance and bearing from the current fix or a waypoint, or those by the point's coordinates.
/// "Save" goes on to make a waypoint of it.
class WaypointProjectionScreen : public TitledDialog {
 public:
  WaypointProjectionScreen();

  bool OnKey(Key key) override;
  void OnFocusGained() override;

 private:
  void AddLegFields();
  void AddLocation(PositionDisplay display, TextId caption, Rect area);
  void SetStart(KitText name, const GeodeticPosition& start);
  void TakeLeg(const SipTextField& edited);
  void UpdateTexts();
  void Save();

  GeodeticPosition start_;
  GeodeticPosition result_;
  /// From the start to the result. What has been typed stays to the last digit, though its field shows it rounded.
  double distanceMetres_ = 0;
  double trueBearing_ = 0;  ///< Radians
  KitLabel* startName_ = nullptr;
  SipTextField* distance_ = nullptr;
  SipTextField* bearing_ = nullptr;
  std::array<LocationInput*, 2> locations_{};  ///< By `PositionDisplay`
};

}  // namespace plotvista
