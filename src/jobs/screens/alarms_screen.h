#pragma once

#include "forms/form_screen.h"

namespace plotvista {

/// The two limits that matter while collecting data: the distance of arrival, and the highest PDOP.
class AlarmsScreen : public FormScreen {
 public:
  AlarmsScreen();

 private:
  void ChooseArrivalDistance();
};

}  // namespace plotvista
