#include "tests/support/rinex/rinex_writer.h"

#include <cassert>

#include "base/text.h"
#include "tools/sky/rinex_fields.h"

namespace plotvista::sky {
namespace {

std::string HeaderLine(const std::string& content, const char* label) {
  return Format("%-60s%s\n", content.c_str(), label);
}

std::string VersionLine(const char* fileType) {
  return HeaderLine(Format("%9s%11s%-20s%s", "3.04", "", fileType, "G: GPS"), "RINEX VERSION / TYPE");
}

std::string FormatMinute(const CalendarTime& time) {
  return Format("%04d %02d %02d %02d %02d", time.year, time.month, time.day, time.hour, time.minute);
}

double SecondsOfMinute(Instant time) { return InSeconds(time.time_since_epoch() % std::chrono::minutes(1)); }

std::string FormatValue(double value, int indicator = 0) {
  return value == 0 ? std::string(16, ' ') : Format("%14.3f%c ", value, indicator != 0 ? '0' + indicator : ' ');
}

std::string FormatSignal(const Signal& signal) {
  const int indicator = (signal.lossOfLock ? kLostLock : 0) | (signal.halfCycleOpen ? kHalfCycleOpen : 0);
  return FormatValue(signal.code) + FormatValue(signal.phase, indicator) + FormatValue(signal.doppler) +
         FormatValue(signal.strength);
}

std::string FormatTerms(std::initializer_list<double> terms) {
  std::string line;
  for (const double term : terms) line += Format("%19.12E", term);
  return line + '\n';
}

std::string FormatEphemeris(const Ephemeris& e) {
  constexpr double kCaCodeOnL2 = 1;
  constexpr double kFitHours = 4;
  const auto real = [](int count) { return static_cast<double>(count); };
  const auto orbitLine = [](std::initializer_list<double> terms) { return "    " + FormatTerms(terms); };
  const CalendarTime toc = ToGpsCalendar(e.toc);
  std::string text = Format("G%02d %s %02d", e.prn, FormatMinute(toc).c_str(), toc.second);
  text += FormatTerms({e.af0, e.af1, e.af2});
  text += orbitLine({real(e.iode), e.crs, e.deltaN, e.m0});
  text += orbitLine({e.cuc, e.eccentricity, e.cus, e.sqrtA});
  text += orbitLine({SecondsOfWeek(e.toe), e.cic, e.omega0, e.cis});
  text += orbitLine({e.i0, e.crc, e.omega, e.omegaDot});
  text += orbitLine({e.iDot, kCaCodeOnL2, real(WeekOf(e.toe)), 0});
  text += orbitLine({e.accuracy, real(e.health), e.tgd, real(e.iodc)});
  text += orbitLine({SecondsOfWeek(e.toe) - kFitHours / 2 * 3600, kFitHours});
  return text;
}

std::string IonosphereLine(const char* kind, const std::array<double, 4>& terms) {
  return HeaderLine(Format("%s %12.4E%12.4E%12.4E%12.4E", kind, terms[0], terms[1], terms[2], terms[3]),
                    "IONOSPHERIC CORR");
}

}  // namespace

std::string FormatRinexObservations(std::span<const Epoch> epochs) {
  assert(!epochs.empty());
  const Ecef position = epochs.front().position.value_or(Ecef{});
  const CalendarTime first = ToGpsCalendar(epochs.front().time);
  std::string text = VersionLine("OBSERVATION DATA");
  text += HeaderLine(Format("%14.4f%14.4f%14.4f", position.x, position.y, position.z), "APPROX POSITION XYZ");
  text += HeaderLine("G    8 C1C L1C D1C S1C C2W L2W D2W S2W", "SYS / # / OBS TYPES");
  text += HeaderLine(Format("%6d%6d%6d%6d%6d%13.7f     GPS", first.year, first.month, first.day, first.hour,
                            first.minute, SecondsOfMinute(epochs.front().time)),
                     "TIME OF FIRST OBS");
  text += HeaderLine("", "END OF HEADER");
  for (const Epoch& epoch : epochs) {
    text += Format("> %s%11.7f  0%3zu\n", FormatMinute(ToGpsCalendar(epoch.time)).c_str(), SecondsOfMinute(epoch.time),
                   epoch.observations.size());
    for (const Observation& observation : epoch.observations) {
      const std::string values = FormatSignal(observation.l1) + FormatSignal(observation.l2.value_or(Signal{}));
      text += Format("G%02d", observation.prn).append(TrimRight(values)) + '\n';
    }
  }
  return text;
}

std::string FormatRinexNavigation(const Navigation& navigation) {
  std::string text = VersionLine("N: GNSS NAV DATA");
  if (navigation.ionosphere) {
    text += IonosphereLine("GPSA", navigation.ionosphere->alpha) + IonosphereLine("GPSB", navigation.ionosphere->beta);
  }
  text += HeaderLine("", "END OF HEADER");
  for (const Ephemeris& ephemeris : navigation.ephemerides) text += FormatEphemeris(ephemeris);
  return text;
}

}  // namespace plotvista::sky
