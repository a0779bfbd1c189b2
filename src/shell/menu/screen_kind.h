#pragma once

namespace plotvista {

/// What is on the screen when the context menu opens, and so which lines it has.
enum class ScreenKind {
  SatelliteStatusPage,
  MapPage,
  DataFieldPage,  ///< compass, large data, speed, data, position and road: they have fields to customise
  SecondaryPositionPage,
  FeatureScreen,  ///< the logging screen and the new-feature screen

  // The route list, by its selected row
  EmptyRoute,
  ActiveRoute,
  InactiveRoute,
  ActiveBacktrack,
  InactiveBacktrack,

  // The route edit screen, by its selected row
  RoutePoint,
  RouteEnd,

  ObjectDetail,  ///< a map object or one search result
  WaypointList,  ///< search results that are the user's waypoints
  Other,         ///< other search results, and the route list while a route is being picked
};

}  // namespace plotvista
