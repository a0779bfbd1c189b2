#pragma once

#include "navscreens/pages/field_page.h"

namespace plotvista {

/// Four fields across the whole screen, to be read at arm's length.
class LargeDataPage : public FieldPage {
 public:
  LargeDataPage();
};

}  // namespace plotvista
