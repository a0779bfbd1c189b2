#include <gtest/gtest.h>

#include <sstream>

#include "base/text.h"
#include "engine/common/numeric/constants.h"
#include "engine/orbits/ephemeris/ephemeris_container.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"
#include "tools/sky/rinex.h"

namespace plotvista::engine {
namespace {

using test::FieldDataPath;

template <typename Ephemeris>
struct Broadcast {
  SvNumber satellite;
  GpsTime reference;
  Ephemeris ephemeris;
};

GpsTime TimeOf(const CalendarTime& calendar) {
  const std::int64_t seconds = ToGpsSeconds(calendar);
  return {static_cast<int>(seconds / kSecondsPerWeek), static_cast<double>(seconds % kSecondsPerWeek)};
}

CalendarTime ReadCalendar(const std::string& text) {
  CalendarTime time;
  std::istringstream(text) >> time.year >> time.month >> time.day >> time.hour >> time.minute >> time.second;
  if (time.year < 100) time.year += 2000;
  return time;
}

GpsEphemeris ToEngine(const sky::Ephemeris& e) {
  const int toe = sky::MillisecondsOfWeek(e.toe) / 1000;
  return {.week = sky::WeekOf(e.toe),
          .timeOfWeek = toe,
          .issue = e.iode,
          .iodc = e.iodc,
          .health = e.health,
          .toc = sky::MillisecondsOfWeek(e.toc) / 1000,
          .af0 = e.af0,
          .af1 = e.af1,
          .af2 = e.af2,
          .groupDelay = e.tgd,
          .toe = toe,
          .sqrtA = e.sqrtA,
          .eccentricity = e.eccentricity,
          .m0 = e.m0 / kRadiansPerSemicircle,
          .omega0 = e.omega0 / kRadiansPerSemicircle,
          .omega = e.omega / kRadiansPerSemicircle,
          .i0 = e.i0 / kRadiansPerSemicircle,
          .deltaN = e.deltaN / kRadiansPerSemicircle,
          .omegaDot = e.omegaDot / kRadiansPerSemicircle,
          .iDot = e.iDot / kRadiansPerSemicircle,
          .cuc = e.cuc,
          .cus = e.cus,
          .crc = e.crc,
          .crs = e.crs,
          .cic = e.cic,
          .cis = e.cis};
}

std::vector<Broadcast<GpsEphemeris>> ReadGps(std::string_view file) {
  const auto navigation = sky::ReadRinexNavigation(FieldDataPath(file));
  std::vector<Broadcast<GpsEphemeris>> all;
  for (const sky::Ephemeris& read : navigation->ephemerides) {
    const GpsEphemeris ephemeris = ToEngine(read);
    all.push_back({SvNumber(read.prn), GpsEphemerisRefTime(ephemeris), ephemeris});
  }
  return all;
}

/// RINEX 2: four lines of four columns for each record, in UTC and kilometres.
std::vector<Broadcast<GloEphemeris>> ReadGlonass(std::string_view file, int leapSeconds) {
  const std::string text = test::ReadText(FieldDataPath(file));
  const auto lines = Split(std::string_view(text).substr(text.find("END OF HEADER")), '\n');
  std::vector<Broadcast<GloEphemeris>> all;
  for (std::size_t first = 1; first + 3 < lines.size(); first += 4) {
    const auto at = [&](int line, int column) {
      return std::stod(std::string(lines[first + line].substr(3 + 19 * column, 19)));
    };
    const auto vector = [&](int column) { return Vector3{at(1, column), at(2, column), at(3, column)} * 1000; };
    const GpsTime utc = TimeOf(ReadCalendar(std::string(lines[first].substr(2))));
    const GloEphemeris ephemeris{.week = utc.week,
                                 .timeOfWeek = static_cast<int>(utc.seconds),
                                 .health = static_cast<int>(at(1, 3)),
                                 .channel = static_cast<int>(at(2, 3)),
                                 .tb = std::fmod(utc.seconds + 3 * 3600, kSecondsPerDay),
                                 .leapSeconds = leapSeconds,
                                 .tauN = -at(0, 1),
                                 .gammaN = at(0, 2),
                                 .position = vector(0),
                                 .velocity = vector(1),
                                 .acceleration = vector(2)};
    all.push_back({SvNumber(GnssSystem::Glonass, std::stoi(std::string(lines[first])) - 1), utc, ephemeris});
  }
  return all;
}

struct Comparison {
  int count = 0;
  double squares = 0;
  double worst = 0;
  double worstClock = 0;     ///< m
  double worstVelocity = 0;  ///< against the change of our own positions

  double Rms() const { return std::sqrt(squares / count); }
};

/// Walks through an SP3 file, filing each ephemeris `lead` seconds ahead of its reference time as a receiver would.
/// `toPreciseFrame` is applied to our positions.
template <typename Ephemeris>
Comparison CompareWithPrecise(const std::vector<Broadcast<Ephemeris>>& broadcast, double lead, std::string_view file,
                              Vector3 (*toPreciseFrame)(const Vector3&)) {
  EphemerisContainer container;
  Comparison result;
  GpsTime time;
  std::istringstream lines(test::ReadText(FieldDataPath(file)));
  for (std::string line; std::getline(lines, line);) {
    if (line.starts_with("* ")) {
      time = TimeOf(ReadCalendar(line.substr(1)));
      for (const auto& [satellite, reference, ephemeris] : broadcast) {
        if (std::abs(reference - time) <= lead) container.AddEphemeris(satellite, ephemeris);
      }
    }
    if (!line.starts_with('P')) continue;
    int prn = 0;
    Vector3 kilometres;
    double microseconds = 0;
    std::istringstream(line.substr(2)) >> prn >> kilometres.x >> kilometres.y >> kilometres.z >> microseconds;
    const SvNumber satellite(broadcast[0].satellite.SatelliteSystemOf(), prn - 1);
    const bool hasClock = microseconds < 999999;
    const GpsTime byItsClock = time.Plus(microseconds * 1e-6);
    const auto state = container.ComputeSatellite(satellite, byItsClock);
    if (!state || !hasClock) continue;

    const double miss = Distance(toPreciseFrame(state->position), kilometres * 1000);
    const double relativity = -2 * Vec3Dot(state->position, state->velocity) / kSpeedOfLight;
    ++result.count;
    result.squares += miss * miss;
    result.worst = std::max(result.worst, miss);
    result.worstClock =
        std::max(result.worstClock, std::abs((state->clockOffset - microseconds * 1e-6) * kSpeedOfLight - relativity));
    const auto before = container.ComputeSatellite(satellite, byItsClock.Minus(0.5), state->issue);
    const auto after = container.ComputeSatellite(satellite, byItsClock.Plus(0.5), state->issue);
    if (before && after) {
      result.worstVelocity =
          std::max(result.worstVelocity, Distance(after->position - before->position, state->velocity));
    }
  }
  return result;
}

Vector3 Unchanged(const Vector3& position) { return position; }

TEST(RecordedOrbits, GpsAgreesWithThePreciseOrbits) {
  REQUIRE_FIELD_DATA("gnss/orbits");
  const Comparison result =
      CompareWithPrecise(ReadGps("gnss/orbits/gps-2010-07-01.rnx"), 7200, "gnss/orbits/gps-2010-07-01.sp3", Unchanged);
  EXPECT_GT(result.count, 2800);
  EXPECT_LT(result.worst, 10);
  EXPECT_LT(result.worstClock, 10);
  EXPECT_LT(result.worstVelocity, 0.001);
}

TEST(RecordedOrbits, GlonassAgreesWithThePreciseOrbitsButForTheOldFrame) {
  REQUIRE_FIELD_DATA("gnss/orbits");
  auto broadcast = ReadGlonass("gnss/orbits/glonass-2009-04-01.09g", 15);
  for (auto& entry : broadcast) entry.ephemeris.issue = static_cast<int>(entry.ephemeris.tb / 900);
  const auto compare = [&](Vector3 (*toPreciseFrame)(const Vector3&)) {
    return CompareWithPrecise(broadcast, 900, "gnss/orbits/glonass-2009-04-01.sp3", toPreciseFrame);
  };
  EXPECT_LT(compare(Unchanged).worst, 75);

  const Comparison result = compare([](const Vector3& p) {
    return Vector3{p.x + 1.9e-6 * p.y, p.y - 1.9e-6 * p.x - 2.5, p.z};
  });
  EXPECT_GT(result.count, 1500);
  EXPECT_LT(result.Rms(), 10);
  EXPECT_LT(result.worstVelocity, 0.001);
}

// The expected values are those in the trace of rnx2rtkp 2.4.3 for the first epoch of this recording.
TEST(RecordedOrbits, GpsAgreesWithRtklibToTheMillimetre) {
  REQUIRE_FIELD_DATA("gnss/static-1m");
  struct Case {
    int prn;
    double pseudorange;
    Vector3 position;
    double clockNanoseconds;
  };
  EphemerisContainer container;
  for (const auto& entry : ReadGps("gnss/static-1m/nav.rnx")) container.AddEphemeris(entry.satellite, entry.ephemeris);
  for (const Case& c : {Case{5, 20590792.555, {-17114413.572, 7770345.906, 18617209.876}, -177424.962},
                        Case{7, 26127502.600, {-5388290.464, -15377368.406, 21425196.324}, -84970.774},
                        Case{13, 20102767.198, {-13303703.595, 11207802.797, 19788614.475}, 660075.732},
                        Case{24, 23721595.777, {-12840888.177, 21554867.156, -8475025.316}, -479635.058}}) {
    const GpsTime sent = TimeOf({2024, 6, 24, 8, 20, 0}).Minus(c.pseudorange / kSpeedOfLight);
    const SatelliteState state = container.ComputeSatellite(SvNumber(c.prn), sent).value();
    EXPECT_LT(Distance(state.position, c.position), 0.001) << c.prn;
    EXPECT_NEAR(state.clockOffset * 1e9, c.clockNanoseconds, 0.001) << c.prn;
  }
}

}  // namespace
}  // namespace plotvista::engine
