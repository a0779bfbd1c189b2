#pragma once

#include "core/values/units.h"
#include "jobs/screens/job_screen.h"
#include "jobs/screens/number_field.h"

namespace plotvista {

/// Where the current feature lies from the antenna: a bearing for a point or a side for a line, and two distances in
/// the small unit. Only "OK" stores them.
class OffsetEntryScreen : public JobScreen {
 public:
  OffsetEntryScreen();

 private:
  /// Gives the place of the row's control.
  Rect AddCaption(int row, TextId caption);
  void Store();

  const LengthUnit unit_;
  // One of these two is there.
  NumberField* bearing_ = nullptr;
  ComboBox* side_ = nullptr;
  NumberField* horizontal_;
  NumberField* vertical_;
};

}  // namespace plotvista
