#pragma once

#include <optional>

#include "navscreens/waypoints/waypoint_finder.h"
#include "search/map_topics.h"
#include "search/screens/search_result_list_screen.h"
#include "shell/screens/popup_window.h"

namespace plotvista {

/// The start of every search: what to look for, and whether by name or by nearest. The screens that it leads to open
/// in front of it, so that Esc goes back step by step.
class FindByScreen : public SearchListDialog {
 public:
  /// Of a screen that wants a waypoint.
  struct Request {
    WaypointFinder::Purpose purpose;
    WaypointFinder::Receiver receiver;
  };

  /// Without a request, choosing a result opens its detail screen.
  explicit FindByScreen(KitText title, std::optional<Request> request = {});

  bool OnKey(Key key) override;

 private:
  void FindWaypoints();
  /// Asks for the category, where the topic has several.
  void NarrowDown(const MapTopic& topic);
  void FindMapObjects(const MapTopic& topic);
  void ShowResults(KitText title, SearchResultListScreen::Source source);
  void Answer(const SearchHit& hit);

  std::optional<Request> request_;
};

}  // namespace plotvista
