#include "jobs/screens/interval_screens.h"

#include <algorithm>
#include <array>

#include "jobs/screens/whole_number_popup.h"
#include "shell/save_stores.h"

namespace plotvista {
namespace {

constexpr Rect kTypeArea{34, 120, 205, 183};
constexpr Rect kValueArea{34, 70, 205, 229};
constexpr Rect kEntryArea{34, 114, 205, 213};  ///< Clear of the input panel, which opens above it.

struct Interval {
  Setting<int> field;
  /// The first and the last are also the limits of any other value, unless a survey's longer interval is in use.
  std::array<int, 6> presets;
  TextId unit;
};

TextId SmallUnitName() {
  switch (ReadSettings(setting::DistanceUnit)) {
    case DistanceUnit::MilesFeet: return TextId::Feet;
    case DistanceUnit::KilometresMetres: return TextId::Meters;
    case DistanceUnit::MilesSurveyFeet: return TextId::SrvFeet;
    case DistanceUnit::NauticalMilesYards:
    case DistanceUnit::MilesYards: break;
  }
  return TextId::Yards;
}

Interval IntervalOf(LogIntervalKind kind) {
  if (kind == LogIntervalKind::Time) return {setting::LogIntervalTime, {1, 2, 5, 10, 15, 20}, TextId::UnitSec};
  return {setting::LogIntervalDistance, {1, 5, 10, 20, 50, 100}, SmallUnitName()};
}

/// The next features of a job are logged at it also after a flat battery.
void KeepInterval(const Interval& interval, int value) {
  WriteSettings(interval.field, value);
  SaveStoresOrWarn();
}

class IntervalValueEntryScreen : public WholeNumberPopup {
 public:
  explicit IntervalValueEntryScreen(const Interval& interval)
      : WholeNumberPopup(kEntryArea,
                         {.title = TextId::LogIntervalValue,
                          .lowest = interval.presets.front(),
                          .highest = std::max(interval.presets.back(), ReadSettings(interval.field)),
                          .unit = interval.unit,
                          .refusalTitle = TextId::RangeError},
                         ReadSettings(interval.field), [interval](int value) { KeepInterval(interval, value); }) {}
};

class IntervalValueMenuScreen : public ListPopup {
 public:
  explicit IntervalValueMenuScreen(const Interval& interval) : ListPopup(kValueArea, TextId::LogIntervalMenu) {
    constexpr int kOther = 0;
    KitVerticalList& list = AddList();
    for (const int value : interval.presets) list.AddToEnd(FormatPattern("%d %s", {value, Text(interval.unit)}), value);
    list.AddToEnd(TextId::Other, kOther);
    if (!list.SelectId(ReadSettings(interval.field))) list.SelectId(kOther);
    list.onChoose = [this, interval](const KitListItem& row) {
      Destroy();
      if (row.id == kOther) {
        TheDesktop().Add<IntervalValueEntryScreen>(interval);
      } else {
        KeepInterval(interval, row.id);
      }
    };
  }
};

}  // namespace

LogIntervalTypeScreen::LogIntervalTypeScreen() : ListPopup(kTypeArea, TextId::LogIntervalType) {
  KitVerticalList& list = AddList();
  list.AddToEnd(TextId::ByTime, static_cast<int>(LogIntervalKind::Time));
  list.AddToEnd(TextId::ByDistance, static_cast<int>(LogIntervalKind::Distance));
  list.SelectId(static_cast<int>(ReadSettings(setting::LogIntervalKind)));
  list.onChoose = [](const KitListItem& row) {
    WriteSettings(setting::LogIntervalKind, LogIntervalKind{row.id});
    SaveStoresOrWarn();
    TheDesktop().Add<IntervalValueMenuScreen>(IntervalOf(LogIntervalKind{row.id}));
  };
}

}  // namespace plotvista
