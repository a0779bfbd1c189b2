#include "jobs/screens/alarms_screen.h"

#include "jobs/screens/whole_number_popup.h"
#include "shell/alarms/alarm_distance_list.h"
#include "shell/save_stores.h"

namespace plotvista {
namespace {

constexpr int kHighestPdopLimit = 99;
constexpr Rect kPdopArea{34, 114, 205, 233};  ///< Clear of the input panel, which opens above it.

int PdopLimit() {
  const float limit = ReadSettings(setting::PdopLimit);
  return limit > 0 && limit <= kHighestPdopLimit ? static_cast<int>(limit) : 0;
}

class PdopLimitScreen : public WholeNumberPopup {
 public:
  PdopLimitScreen()
      : WholeNumberPopup(kPdopArea, {.title = TextId::Pdop, .highest = kHighestPdopLimit, .note = TextId::ZeroMeansOff},
                         PdopLimit(), [](int value) {
                           WriteSettings(setting::PdopLimit, static_cast<float>(value));
                           SaveStoresOrWarn();
                         }) {}
};

}  // namespace

AlarmsScreen::AlarmsScreen() : FormScreen(TextId::Alarms) {
  AddAction(TextId::Arrival, [this] { ChooseArrivalDistance(); });
  AddAction(TextId::Pdop, [] { TheDesktop().Add<PdopLimitScreen>(); });
}

void AlarmsScreen::ChooseArrivalDistance() {
  const auto choice = ChooseAlarmDistance(TextId::Arrival, ReadSettings(setting::ArrivalPreset));
  if (!choice) return;
  WriteSettings(setting::ArrivalDistance, choice->metres);
  WriteSettings(setting::ArrivalPreset, choice->preset);
  SaveStoresOrWarn();
  Destroy();
}

}  // namespace plotvista
