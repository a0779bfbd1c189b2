#include "jobs/screens/alarms_screen.h"

#include "jobs/screens/whole_number_entry.h"
#include "shell/alarms/alarm_distance_list.h"

namespace plotvista {
namespace {

constexpr int kHighestPdopLimit = 99;

void AskForPdopLimit() {
  const float limit = ReadSettings(setting::PdopLimit);
  AskForWholeNumber(TextId::Pdop, limit > 0 && limit <= kHighestPdopLimit ? static_cast<int>(limit) : 0, 0,
                    kHighestPdopLimit, FormatPattern("$%s", {Text(TextId::ZeroMeansOff)}),
                    [](int value) { WriteSettings(setting::PdopLimit, static_cast<float>(value)); });
}

}  // namespace

AlarmsScreen::AlarmsScreen() : FormScreen(TextId::Alarms) {
  AddAction(TextId::Arrival, [this] { ChooseArrivalDistance(); });
  AddAction(TextId::Pdop, AskForPdopLimit);
}

void AlarmsScreen::ChooseArrivalDistance() {
  const auto choice = ChooseAlarmDistance(TextId::Arrival, ReadSettings(setting::ArrivalPreset));
  if (!choice) return;
  WriteSettings(setting::ArrivalDistance, choice->metres);
  WriteSettings(setting::ArrivalPreset, choice->preset);
  Destroy();
}

}  // namespace plotvista
