#include "tests/engine/rtk/any_day/day.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/text.h"
#include "tools/sky/seeded_noise.h"

namespace plotvista::test {
namespace {

struct Range {
  double low, high;
};

/// How an action is written, and what is drawn for it.
struct ActionRow {
  Action action;
  const char* name;
  Range size;
  Range seconds;
};

constexpr std::array kActions{
    ActionRow{Action::Walk, "walk", {0.7, 1.8}, {8, 120}},
    ActionRow{Action::Creep, "creep", {0.02, 0.3}, {10, 60}},
    ActionRow{Action::Drive, "drive", {4, 30}, {15, 60}},
    ActionRow{Action::Climb, "climb", {-2, 2}, {5, 40}},
    ActionRow{Action::RaisePole, "raise-pole", {-1, 1}, {1, 12}},
    ActionRow{Action::TiltPole, "tilt-pole", {0.1, 0.8}, {3, 15}},
    ActionRow{Action::Blackout, "blackout", {0, 0}, {1, 120}},
    ActionRow{Action::Shade, "shade", {1, 8}, {1, 120}},
    ActionRow{Action::Slip, "slip", {1, 20}, {0, 0}},
    ActionRow{Action::BaseShade, "base-shade", {1, 8}, {1, 60}},
    ActionRow{Action::ReceiverRestart, "receiver-restart", {0, 0}, {5, 60}},
    ActionRow{Action::RadioGone, "radio-gone", {0, 0}, {5, 300}},
    ActionRow{Action::RadioLate, "radio-late", {1, 8}, {20, 120}},
    ActionRow{Action::RadioThin, "radio-thin", {0.2, 0.9}, {20, 120}},
    ActionRow{Action::RadioNoisy, "radio-noisy", {0.1, 0.9}, {20, 120}},
    ActionRow{Action::BaseRestart, "base-restart", {0, 0}, {2, 120}},
    ActionRow{Action::BaseCorrected, "base-corrected", {0.3, 9}, {0, 0}},
    ActionRow{Action::BaseCarried, "base-carried", {1, 500}, {40, 300}},
    ActionRow{Action::BaseMoved, "base-moved", {0.3, 30}, {10, 120}},
    ActionRow{Action::BaseReplaced, "base-replaced", {0.3, 30}, {10, 120}},
    ActionRow{Action::OtherBase, "other-base", {20, 3000}, {0, 0}},
    ActionRow{Action::Unhealthy, "unhealthy", {1, 1}, {0, 0}},
    ActionRow{Action::Manoeuvre, "manoeuvre", {0.1, 1}, {0, 0}},
    ActionRow{Action::NewEphemeris, "new-ephemeris", {1, 8}, {0, 0}},
    ActionRow{Action::OnTheFly, "on-the-fly", {0, 0}, {5, 90}},
    ActionRow{Action::Static, "static", {0, 0}, {5, 90}},
    ActionRow{Action::KnownPoint, "known-point", {0, 0}, {5, 90}},
    ActionRow{Action::Bar, "bar", {0, 0}, {5, 90}},
};

using Kind = std::span<const ActionRow>;

constexpr Kind From(Action first, Action last) {
  return Kind(kActions).subspan(static_cast<std::size_t>(first),
                                static_cast<std::size_t>(last) - static_cast<std::size_t>(first) + 1);
}

/// People mostly move; the others are about as likely as each other, and within a kind all actions.
constexpr std::array kKinds{
    From(Action::Walk, Action::TiltPole),          From(Action::Walk, Action::TiltPole),
    From(Action::Walk, Action::TiltPole),          From(Action::Walk, Action::TiltPole),
    From(Action::Walk, Action::TiltPole),          From(Action::Blackout, Action::ReceiverRestart),
    From(Action::RadioGone, Action::RadioNoisy),   From(Action::BaseRestart, Action::OtherBase),
    From(Action::Unhealthy, Action::NewEphemeris), From(Action::OnTheFly, Action::KnownPoint),
};

struct SettingRow {
  const char* name;
  double Day::*member;
};

constexpr std::array kSettings{
    SettingRow{"hour", &Day::hour},       SettingRow{"rate", &Day::rate},   SettingRow{"distance", &Day::distance},
    SettingRow{"rise", &Day::rise},       SettingRow{"code", &Day::code},   SettingRow{"phase", &Day::phase},
    SettingRow{"pace", &Day::pace},       SettingRow{"drift", &Day::drift}, SettingRow{"rtcm", &Day::rtcm},
    SettingRow{"period", &Day::period},   SettingRow{"delay", &Day::delay}, SettingRow{"position", &Day::position},
    SettingRow{"antenna", &Day::antenna}, SettingRow{"last", &Day::last},
};

constexpr int kFirstEvent = 60;

/// Few digits, so that scripts stay short: the day that is played is the one that is printed.
double Rounded(double value) {
  const double unit = std::abs(value) >= 10 ? 1 : std::abs(value) >= 0.1 ? 0.1 : 0.01;
  return std::round(value / unit) * unit;
}

double Draw(sky::SeededNoise& random, Range range) { return Rounded(random.Uniform(range.low, range.high)); }

template <typename Choices>
auto Pick(sky::SeededNoise& random, const Choices& choices) {
  return choices[static_cast<std::size_t>(random.Uniform(0, static_cast<double>(std::size(choices))))];
}

/// Satellites or cycles.
bool IsCounted(Action action) {
  return action == Action::Shade || action == Action::Slip || action == Action::BaseShade ||
         action == Action::Unhealthy || action == Action::NewEphemeris;
}

const ActionRow& RowOf(Action action) { return *std::ranges::find(kActions, action, &ActionRow::action); }

std::optional<Event> ParseEvent(std::string_view text) {
  std::vector<std::string_view> words = Split(text, ' ');
  std::erase(words, std::string_view());
  if (words.size() != 4) return std::nullopt;
  const auto row =
      std::ranges::find(kActions, words[1], [](const ActionRow& action) { return std::string_view(action.name); });
  const auto at = ParseNumber<int>(words[0]);
  const auto size = ParseNumber<double>(words[2]);
  const auto seconds = ParseNumber<int>(words[3]);
  if (row == kActions.end() || !at || !size || !seconds) return std::nullopt;
  return Event{*at, row->action, *size, *seconds};
}

bool ParseSetting(std::string_view text, Day& day) {
  const std::size_t equals = text.find('=');
  if (equals == text.npos) return false;
  const std::string_view name = text.substr(0, equals);
  const auto value = ParseNumber<double>(text.substr(equals + 1));
  if (!value) return false;
  if (name == "seed") {
    day.seed = static_cast<int>(*value);
    return true;
  }
  for (const SettingRow& setting : kSettings) {
    if (name == setting.name) day.*setting.member = *value;
    if (name == setting.name) return true;
  }
  return false;
}

}  // namespace

int Day::Length() const {
  constexpr int kAfterwards = 240;
  int end = kFirstEvent;
  for (const Event& event : events) end = std::max(end, event.End());
  return end + kAfterwards;
}

bool IsMotion(Action action) { return action <= Action::TiltPole; }
bool IsInitialisation(Action action) { return action >= Action::OnTheFly; }

Day DrawDay(int seed) {
  sky::SeededNoise random{seed, 32};
  const auto happens = [&](double probability) { return random.Uniform(0, 1) < probability; };
  Day day{.seed = seed};
  // The week ends at 12 h, and ephemerides change at each odd hour.
  day.hour = happens(0.15) ? 11.8 : Draw(random, {0, 24});
  day.rate = happens(0.25) ? 5 : 1;
  day.distance = Rounded(std::exp(random.Uniform(std::log(10), std::log(10000))));
  day.rise = Draw(random, {-100, 100});
  day.code = Draw(random, {0.2, 0.9});
  day.phase = std::round(random.Uniform(1, 4)) / 1000;
  day.pace = Draw(random, {5, 15});
  day.drift = Pick(random, std::array{0.01, 0.1, 0.3, 1.0});
  day.rtcm = happens(0.25) ? 2 : 3;
  // An epoch of version 2.3 is complete when the next one begins, so such bases send often.
  day.period =
      day.rtcm == 2 ? Pick(random, std::array{1, 1, 2}) : Pick(random, std::array{1, 1, 1, 1, 2, 5, 5, 10, 15, 30});
  day.delay = Pick(random, std::array{0.0, 0.3, 0.5, 1.0, 1.5, 2.0, 4.0});
  day.position = Pick(random, std::array{1, 1, 5, 10, 30});
  day.antenna = Pick(random, std::array{0, 0, 1, 5, 30});
  day.last = happens(0.5) ? 1 : 0;

  constexpr int kEvents = 12;
  int next = kFirstEvent;
  int standsFrom = 0;  // After the last motion, and after an initialisation, for which people wait.
  while (std::ssize(day.events) < kEvents) {
    const ActionRow& row = Pick(random, Pick(random, kKinds));
    Event event{next, row.action, Draw(random, row.size), static_cast<int>(Draw(random, row.seconds))};
    if (IsCounted(row.action)) event.size = std::round(event.size);
    if (IsMotion(row.action) || IsInitialisation(row.action)) {
      event.at = std::max(event.at, standsFrom);
      standsFrom = event.End() + 1;
    }
    day.events.push_back(event);
    next = event.at + static_cast<int>(happens(0.3) ? random.Uniform(0, 15) : random.Uniform(15, 250));
  }
  if (happens(0.05)) {
    day.distance = kBarLength;
    day.rise = 0;
    day.events.insert(day.events.begin(), {kFirstEvent - 30, Action::Bar, 0, 30});
  }
  return day;
}

std::string ToScript(const Day& day) {
  std::string script = Format("seed=%d", day.seed);
  for (const auto& [name, member] : kSettings) {
    if (day.*member != Day().*member) script += Format(" %s=%g", name, day.*member);
  }
  for (const Event& event : day.events) {
    script += Format(" | %d %s %g %d", event.at, RowOf(event.action).name, event.size, event.seconds);
  }
  return script;
}

std::optional<Day> ParseDay(std::string_view script) {
  Day day;
  const std::vector<std::string_view> parts = Split(script, '|');
  for (const std::string_view word : Split(parts.front(), ' ')) {
    if (!word.empty() && !ParseSetting(word, day)) return std::nullopt;
  }
  for (std::size_t i = 1; i < parts.size(); ++i) {
    const std::optional<Event> event = ParseEvent(parts[i]);
    if (!event) return std::nullopt;
    day.events.push_back(*event);
  }
  return day;
}

std::vector<double Day::*> DaySettings() {
  std::vector<double Day::*> members;
  for (const SettingRow& setting : kSettings) members.push_back(setting.member);
  return members;
}

}  // namespace plotvista::test
