#pragma once

#include "shell/controls/route_leg_list.h"
#include "shell/screens.h"

namespace plotvista {

/// The backtrack and the routes, above the selected route's legs and length. Enter edits a route, and the menu has all
/// else that can be done with them.
class RouteListScreen : public TitledDialog {
 public:
  RouteListScreen();

  bool OnKey(Key key) override;
  bool OnNotice(const KitNotice& notice) override;
  void OnFocusGained() override { StyleRows(); }
  void OnRenew() override { StyleRows(); }

 protected:
  /// -1 on the backtrack's row.
  int SelectedRoute() const { return list_.SelectedIndex() - 1; }
  virtual ScreenKind MenuKind() const;
  virtual void ChooseBacktrack() { OpenContextMenu(MenuKind()); }
  virtual void ChooseRoute(int route);

 private:
  void StyleRows();

  RouteLegList& list_;
};

/// The list in which Enter shows a route's elevation profile.
class RouteProfileScreen : public RouteListScreen {
  void ChooseRoute(int route) override;
};

/// The list in which Enter appends a waypoint to a route, and closes it.
class RouteAppendScreen : public RouteListScreen {
 public:
  explicit RouteAppendScreen(int slot) : slot_(slot) {}

 private:
  ScreenKind MenuKind() const override { return ScreenKind::Other; }
  void ChooseBacktrack() override {}
  void ChooseRoute(int route) override;

  int slot_;
};

}  // namespace plotvista
