#pragma once

#include "navscreens/waypoints/pending_waypoint.h"
#include "shell/screens.h"

namespace plotvista {

class EditTextField;
class LocationInput;
class WaypointIconButton;

/// What the screens that make and edit a waypoint share: its icon, name, location, elevation and message, above "Save"
/// and a second button.
class WaypointEditPanel : public TitledDialog {
 public:
  bool OnKey(Key key) override;
  void OnFocusGained() override;

 protected:
  WaypointEditPanel(KitText title, const PendingWaypoint& waypoint, TextId secondButton);

  virtual void OnSecondButton() = 0;
  const PendingWaypoint& Waypoint() const { return waypoint_; }
  bool HasChanged() const { return waypoint_ != opened_; }
  /// Gives the slot; nothing when the user has declined to replace another waypoint, or there is no room.
  std::optional<int> StoreWaypoint();
  /// And closes the screen, unless it gives nothing.
  std::optional<int> SaveWaypoint();

 private:
  void AddCaption(TextId text, Rect field);
  void AddFields();
  bool MoveFocusByArrow(Key key);
  void EditName();
  void EditMessage();
  void TakeElevation();
  GeodeticPosition ShownPosition() const;
  void MoveTo(const GeodeticPosition& shown);

  PendingWaypoint waypoint_;
  PendingWaypoint opened_;  ///< As it is stored
  WaypointIconButton* icon_ = nullptr;
  KitLabel* name_ = nullptr;
  LocationInput* location_ = nullptr;
  SipTextField* elevation_ = nullptr;
  EditTextField* message_ = nullptr;
  KitTextButton* save_ = nullptr;
  KitTextButton* second_ = nullptr;
};

}  // namespace plotvista
