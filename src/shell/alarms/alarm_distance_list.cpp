#include "shell/alarms/alarm_distance_list.h"

#include "base/text.h"
#include "core/alarms/alarm_distances.h"
#include "core/store/settings.h"
#include "kit/desktop.h"
#include "shell/screens/popup_window.h"

namespace plotvista {
namespace {

class AlarmDistanceList : public ListPopup {
 public:
  AlarmDistanceList(KitText title, int currentPreset) : ListPopup(kScreenRect, std::move(title)) {
    KitVerticalList& list = AddList();
    for (const AlarmDistance& distance : AlarmDistanceTable(ReadSettings(setting::DistanceUnit))) {
      const AlarmDistanceChoice choice{list.Count(), distance.metres};
      list.AddToEnd(Trim(Text(distance.label)), choice.preset).action = [this, choice] {
        chosen_ = choice;
        Destroy();
      };
    }
    list.SelectId(currentPreset);
  }

  std::optional<AlarmDistanceChoice> Run() {
    Execute();
    return chosen_;
  }

  bool OnKey(Key key) override { return ListPopup::OnKey(IsCancelKey(key) ? Key::Escape : key); }

 private:
  std::optional<AlarmDistanceChoice> chosen_;
};

}  // namespace

std::optional<AlarmDistanceChoice> ChooseAlarmDistance(KitText title, int currentPreset) {
  return TheDesktop().Add<AlarmDistanceList>(std::move(title), currentPreset).Run();
}

}  // namespace plotvista
