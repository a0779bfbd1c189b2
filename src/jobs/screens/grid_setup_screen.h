#pragma once

#include "core/values/units.h"
#include "jobs/screens/job_screen.h"
#include "jobs/screens/number_field.h"

namespace plotvista {

/// The layout of a grid type. "OK" lays the grid out from the current position, and logs its first point.
class GridSetupScreen : public JobScreen {
 public:
  /// The job's file is open for appending.
  explicit GridSetupScreen(int typeIndex);

 private:
  NumberField& AddRow(int row, TextId caption, int digits, double value, KitText unit = {});
  /// Nothing when the layout is taken and fits the job.
  std::optional<TextId> StoreLayout();
  void CreateGrid();

  const int typeIndex_;
  GridLayout& layout_;
  const LengthUnit unit_;
  NumberField& spacing_;
  NumberField& columns_;
  NumberField& rows_;
  NumberField& heading_;
};

}  // namespace plotvista
