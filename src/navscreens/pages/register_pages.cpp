#include "navscreens/pages/register_pages.h"

#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "navscreens/pages/compass_page.h"
#include "navscreens/pages/data_page.h"
#include "navscreens/pages/large_data_page.h"
#include "navscreens/pages/position_pages.h"
#include "navscreens/pages/road_page.h"
#include "navscreens/pages/sat_status_page.h"
#include "navscreens/pages/speed_page.h"
#include "shell/screens/message_boxes.h"

namespace plotvista {
namespace {

bool ShowsTripOdometer() {
  const PageId page = ReadSettings(setting::CurrentPage);
  return page == PageId::Position || page == PageId::Speed;
}

void AskToResetTrip() {
  if (AskQuestion(TextId::AskResetTrip, TextId::Warning)) ResetTripOdometer();
}

}  // namespace

void RegisterNavigationPages(Shell& shell) {
  shell.RegisterPage<SatStatusPage>(PageId::SatelliteStatus);
  shell.RegisterPage<CompassPage>(PageId::Compass);
  shell.RegisterPage<LargeDataPage>(PageId::LargeData);
  shell.RegisterPage(PageId::Position,
                     [tip = std::make_shared<PositionTip>()] { TheDesktop().Add<PositionPage>(tip); });
  shell.RegisterPage<SecondaryPositionPage>(PageId::SecondaryPosition);
  shell.RegisterPage<RoadPage>(PageId::Road);
  shell.RegisterPage<DataPage>(PageId::Data);
  shell.RegisterPage<SpeedPage>(PageId::Speed);
  shell.RegisterCommand(CommandId::ResetTrip, AskToResetTrip, ShowsTripOdometer);
}

}  // namespace plotvista
