#include <tuple>

#include "tools/sky/rinex.h"
#include "tools/sky/rinex_fields.h"

namespace plotvista::sky {
namespace {

void ReadIonosphereLine(LineReader& in, Navigation& navigation) {
  const std::string_view kind = in.Text(0, 4);
  if (HeaderLabel(in) != "IONOSPHERIC CORR" || (kind != "GPSA" && kind != "GPSB")) return;
  if (!navigation.ionosphere) navigation.ionosphere.emplace();
  auto& terms = kind == "GPSA" ? navigation.ionosphere->alpha : navigation.ionosphere->beta;
  for (std::size_t i = 0; i < terms.size(); ++i) terms[i] = in.Real(5 + 12 * i, 12);
}

double OrbitField(LineReader& in, std::size_t index) { return in.Real(4 + 19 * index, 19); }

std::array<double, 4> ReadOrbitLine(LineReader& in) {
  if (in.Require() && !in.Line().starts_with("    ")) in.Fail("the ephemeris is incomplete");
  return {OrbitField(in, 0), OrbitField(in, 1), OrbitField(in, 2), OrbitField(in, 3)};
}

int ToCount(LineReader& in, double value) {
  if (value >= 0 && value <= kSecondsPerWeek) return static_cast<int>(value);
  in.Fail("a value is out of range");
  return 0;
}

/// Files differ in the week they give, so the time of the clock terms decides it.
Instant NearestWithTimeOfWeek(Instant near, int secondsOfWeek) {
  const Instant sameWeek = AtWeek(WeekOf(near), std::chrono::seconds(secondsOfWeek));
  return sameWeek + std::chrono::round<std::chrono::weeks>(near - sameWeek);
}

Ephemeris ReadEphemeris(LineReader& in) {
  Ephemeris e;
  e.prn = ReadSatelliteNumber(in);
  e.toc = ReadMinute(in, 4) + std::chrono::seconds(in.Integer(in.Text(21, 2), 0, 59, "second"));
  e.af0 = OrbitField(in, 1);
  e.af1 = OrbitField(in, 2);
  e.af2 = OrbitField(in, 3);

  auto line = ReadOrbitLine(in);
  std::tie(e.iode, e.crs, e.deltaN, e.m0) = std::tuple(ToCount(in, line[0]), line[1], line[2], line[3]);
  std::tie(e.cuc, e.eccentricity, e.cus, e.sqrtA) = std::tuple_cat(ReadOrbitLine(in));
  line = ReadOrbitLine(in);
  e.toe = NearestWithTimeOfWeek(e.toc, ToCount(in, line[0]));
  std::tie(e.cic, e.omega0, e.cis) = std::tuple(line[1], line[2], line[3]);
  std::tie(e.i0, e.crc, e.omega, e.omegaDot) = std::tuple_cat(ReadOrbitLine(in));
  e.iDot = ReadOrbitLine(in)[0];
  line = ReadOrbitLine(in);
  std::tie(e.accuracy, e.health, e.tgd, e.iodc) =
      std::tuple(line[0], ToCount(in, line[1]), line[2], ToCount(in, line[3]));
  ReadOrbitLine(in);  // Time of transmission and fit interval.
  return e;
}

/// Receivers also log records that they have not filled yet.
bool IsGpsOrbit(const Ephemeris& e) {
  return IsGpsPrn(e.prn) && e.sqrtA >= 1000 && e.sqrtA <= 10000 && e.eccentricity >= 0 && e.eccentricity < 1;
}

}  // namespace

Result<Navigation> ReadRinexNavigation(const std::filesystem::path& file) {
  const Result<std::string> text = ReadTextFile(file);
  if (!text) return text.Error();
  LineReader in(*text, file.string());
  Navigation navigation;
  ReadHeader(in, "N", "navigation", [&] { ReadIonosphereLine(in, navigation); });
  while (in.Next()) {
    if (!in.Line().starts_with('G')) continue;
    const Ephemeris ephemeris = ReadEphemeris(in);
    if (in.Ok() && IsGpsOrbit(ephemeris)) navigation.ephemerides.push_back(ephemeris);
  }
  if (navigation.ephemerides.empty()) {
    in.Fail("the file has no GPS ephemerides");
  } else {
    in.PassOverCutEnd();
  }
  return in.Finish(std::move(navigation));
}

}  // namespace plotvista::sky
