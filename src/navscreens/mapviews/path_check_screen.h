#pragma once

#include "navscreens/mapviews/map_screen.h"

namespace plotvista {

/// The user lays a path over the map with the cursor and the Survey or Mark key, to measure it, see its elevation
/// profile or keep it as a route.
class PathCheckScreen : public MapScreen {
 public:
  PathCheckScreen();

  bool OnKey(Key key) override;

 private:
  /// What the pane tells the user to do next.
  enum class Hint { None, Mark, MarkOrExit, EnterToEnd, MenuToEnd };

  std::string_view HintText() const;
  void AddPoint();
  void ShowProfile();
  void OpenMenu();
  void ClearPath();
  void SaveToRoute();

  Hint hint_ = Hint::Mark;
};

}  // namespace plotvista
