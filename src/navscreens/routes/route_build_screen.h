#pragma once

#include "navscreens/routes/route_points_screen.h"
#include "shell/screens/unsaved_changes.h"

namespace plotvista {

/// Creates or edits a route. The stored route changes only on saving.
class RouteBuildScreen : public RoutePointsScreen, public UnsavedChanges {
 public:
  explicit RouteBuildScreen(int route);

  bool InterceptKey(Key key) override;
  bool OnKey(Key key) override;
  bool ConfirmLeaving() override;
  bool OnNotice(const KitNotice& notice) override;
  void OnFocusGained() override { TakeAppendedPoints(); }

 private:
  enum class Edit { Insert, Replace, Add };

  int PointCount() { return static_cast<int>(Points().size()); }
  bool IsOnPoint() { return List().SelectedIndex() < PointCount(); }
  /// The first empty row, or the last point's when there is none.
  int LastSelectableRow();
  void FillList(int selectedRow);
  void SelectRow(int row);
  /// A waypoint that is marked during the editing may have been appended to the stored route.
  void TakeAppendedPoints();

  void FindPoint(Edit edit);
  void TakePoint(Edit edit, int row, RoutePointRef point);
  void DeleteSelectedPoint();
  /// False when there are too few points, which leaves the stored route empty.
  bool SaveRoute();
  void SaveAndClose();

  KitTextButton& saveButton_;
  bool modified_ = false;
  int storedCount_ = PointCount();
};

}  // namespace plotvista
