#pragma once

#include "navscreens/pages/directions.h"
#include "navscreens/pages/field_page.h"

namespace plotvista {

/// Six fields above a heading tape that scrolls with the course. The destination, the sun and the moon ride on it.
class DataPage : public FieldPage {
 public:
  DataPage();

  void Draw(Painter& painter) override;

 private:
  DirectionReader directions_;
};

}  // namespace plotvista
