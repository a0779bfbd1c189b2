#pragma once

#include "search/search_hit.h"
#include "shell/screens/popup_window.h"

namespace plotvista {

class BearingDistancePanel;

/// A map object or a waypoint: what and where it is, and the way there. Its buttons go to it, show it on the map, and
/// save the object as a waypoint or edit the waypoint. On a map with terrain, a road also offers its profile.
class ObjectInfoScreen : public TitledDialog {
 public:
  explicit ObjectInfoScreen(SearchHit hit);
  /// Nothing opens for a free slot.
  static void ForWaypoint(int slot);

  bool OnKey(Key key) override;
  /// Takes in what the user or a host has done to its waypoint meanwhile, and closes when that is gone.
  void OnFocusGained() override;
  void OnRefresh() override { OnFocusGained(); }

 private:
  void AddTexts();
  void AddButtons();
  void GoTo();
  void ViewOnMap() const;
  void SaveAsWaypoint() const;

  SearchHit hit_;
  BearingDistancePanel& way_;
};

}  // namespace plotvista
