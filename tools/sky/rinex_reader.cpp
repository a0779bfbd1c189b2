#include <algorithm>

#include "base/text.h"
#include "tools/sky/rinex.h"
#include "tools/sky/text_file.h"

namespace plotvista::sky {
namespace {

std::string_view Label(const LineReader& in) { return in.Text(60, 20); }

/// Checks the first line, then calls `readLine` for each further line of the header.
void ReadHeader(LineReader& in, std::string_view fileType, std::string_view description, auto readLine) {
  in.Next();
  if (Label(in) != "RINEX VERSION / TYPE" || !in.Text(0, 9).starts_with('3') || in.Text(20, 1) != fileType) {
    in.Fail("not a RINEX 3 " + std::string(description) + " file");
  }
  while (in.Require() && Label(in) != "END OF HEADER") readLine();
}

/// "yyyy mm dd hh mm"
Instant ReadMinute(LineReader& in, std::size_t column) {
  CalendarTime time;
  time.year = in.Integer(in.Text(column, 4), 1981, 2200, "year");
  time.month = in.Integer(in.Text(column + 5, 2), 1, 12, "month");
  time.day = in.Integer(in.Text(column + 8, 2), 1, DaysInMonth(time.year, time.month), "day");
  time.hour = in.Integer(in.Text(column + 11, 2), 0, 23, "hour");
  time.minute = in.Integer(in.Text(column + 14, 2), 0, 59, "minute");
  return FromGpsCalendar(time);
}

int ReadPrn(LineReader& in) { return in.Integer(in.Text(1, 2), 1, kGpsSatelliteCount, "GPS satellite"); }

class ObservationParser {
 public:
  explicit ObservationParser(LineReader& in) : in_(in) {}

  std::vector<Epoch> Parse() {
    ReadHeader(in_, "O", "observation", [this] { ReadHeaderLine(); });
    if (!ColumnOf("C1C")) in_.Fail("the header lists no GPS L1 C/A code (C1C)");
    while (in_.Next()) {
      if (!in_.Line().empty()) ReadRecord();
    }
    if (epochs_.empty()) in_.Fail("the file has no epochs");
    return std::move(epochs_);
  }

 private:
  static constexpr std::size_t kValueWidth = 14;
  static constexpr std::size_t kFieldWidth = kValueWidth + 2;
  static constexpr int kPowerFailure = 1;
  static constexpr int kSlipRecords = 6;
  static constexpr Millis kTimeGrid{50};

  void ReadHeaderLine() {
    if (Label(in_) == "APPROX POSITION XYZ") {
      const Ecef position{in_.Real(0, 14), in_.Real(14, 14), in_.Real(28, 14)};
      position_ = position == Ecef{} ? std::nullopt : std::optional(position);
    } else if (Label(in_) == "SYS / # / OBS TYPES") {
      ReadTypes();
    } else if (Label(in_) == "TIME OF FIRST OBS" && !in_.Text(48, 3).empty() && in_.Text(48, 3) != "GPS") {
      in_.Fail("the epochs are not in GPS time");
    }
  }

  void ReadTypes() {
    constexpr std::size_t kTypesPerLine = 13;
    if (const std::string_view system = in_.Text(0, 1); !system.empty()) {
      listingGps_ = system == "G";
      if (listingGps_) types_.clear();
    }
    for (std::size_t i = 0; listingGps_ && i < kTypesPerLine; ++i) types_.push_back(in_.Text(7 + 4 * i, 3));
  }

  std::optional<std::size_t> ColumnOf(std::string_view type) const {
    const auto found = std::ranges::find(types_, type);
    if (found == types_.end()) return std::nullopt;
    return 3 + kFieldWidth * (found - types_.begin());
  }

  void ReadRecord() {
    if (!in_.Line().starts_with('>')) return in_.Fail("an epoch line was expected");
    const int flag = in_.Integer(in_.Text(31, 1), 0, kSlipRecords, "epoch flag");
    const int lineCount = in_.Integer(in_.Text(32, 3), 0, 999, "number of satellites");
    if (flag <= kPowerFailure) return ReadEpoch(lineCount, flag == kPowerFailure);
    for (int i = 0; i < lineCount && in_.Require(); ++i) {
      if (flag != kSlipRecords) ReadHeaderLine();
    }
  }

  void ReadEpoch(int lineCount, bool afterPowerFailure) {
    const double seconds = in_.Real(18, 11);
    if (seconds < 0 || seconds >= 61) return in_.Fail("the seconds are out of range");
    const Millis onGrid = kTimeGrid * std::lround(seconds / InSeconds(kTimeGrid));
    const double tagOffset = seconds - InSeconds(onGrid);
    Epoch epoch{.time = ReadMinute(in_, 2) + onGrid, .position = position_};
    if (!epochs_.empty() && epoch.time <= epochs_.back().time) in_.Fail("the epoch is not later than the one before");

    epoch.observations.reserve(std::min(lineCount, kGpsSatelliteCount));
    for (int i = 0; i < lineCount && in_.Require(); ++i) {
      if (in_.Line().empty() || !IsUpper(in_.Line().front())) return in_.Fail("a satellite's line was expected");
      if (!in_.Line().starts_with('G')) continue;
      Observation observation{ReadPrn(in_), ReadSignal(tagOffset)};
      observation.l1.lossOfLock |= afterPowerFailure;
      if (observation.l1.code != 0 || observation.l1.phase != 0) epoch.observations.push_back(observation);
    }
    epochs_.push_back(std::move(epoch));
  }

  double ReadValue(std::string_view type) {
    const std::optional<std::size_t> column = ColumnOf(type);
    if (!column) return 0;
    if (in_.Line().size() > *column && in_.Line().size() < *column + kValueWidth) in_.Fail("the line is cut short");
    return in_.Real(*column, kValueWidth);
  }

  Signal ReadSignal(double tagOffset) {
    Signal signal{ReadValue("C1C"), ReadValue("L1C"), ReadValue("D1C"), ReadValue("S1C")};
    if (signal.code != 0) signal.code -= kSpeedOfLight * tagOffset;
    if (signal.phase != 0) {
      signal.phase -= kL1Frequency * tagOffset;
      const std::string_view indicator = in_.Text(*ColumnOf("L1C") + kValueWidth, 1);
      signal.lossOfLock = !indicator.empty() && in_.Integer(indicator, 0, 7, "loss-of-lock indicator") % 2 == 1;
    }
    return signal;
  }

  LineReader& in_;
  std::vector<std::string_view> types_;
  bool listingGps_ = false;
  std::optional<Ecef> position_;
  std::vector<Epoch> epochs_;
};

void ReadIonosphereLine(LineReader& in, Navigation& navigation) {
  const std::string_view kind = in.Text(0, 4);
  if (Label(in) != "IONOSPHERIC CORR" || (kind != "GPSA" && kind != "GPSB")) return;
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
  e.prn = ReadPrn(in);
  e.toc = ReadMinute(in, 4) + std::chrono::seconds(in.Integer(in.Text(21, 2), 0, 59, "second"));
  e.af0 = OrbitField(in, 1);
  e.af1 = OrbitField(in, 2);
  e.af2 = OrbitField(in, 3);

  auto line = ReadOrbitLine(in);
  std::tie(e.iode, e.crs, e.deltaN, e.m0) = std::tuple(ToCount(in, line[0]), line[1], line[2], line[3]);
  std::tie(e.cuc, e.eccentricity, e.cus, e.sqrtA) = std::tuple_cat(ReadOrbitLine(in));
  if (e.sqrtA < 1000 || e.sqrtA > 10000 || e.eccentricity < 0 || e.eccentricity >= 1) in.Fail("this is no GPS orbit");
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

}  // namespace

Result<std::vector<Epoch>> ReadRinexObservations(const std::filesystem::path& file) {
  const Result<std::string> text = ReadWholeFile(file);
  if (!text) return text.Error();
  LineReader in(*text, file.string());
  return in.Finish(ObservationParser(in).Parse());
}

Result<Navigation> ReadRinexNavigation(const std::filesystem::path& file) {
  const Result<std::string> text = ReadWholeFile(file);
  if (!text) return text.Error();
  LineReader in(*text, file.string());
  Navigation navigation;
  ReadHeader(in, "N", "navigation", [&] { ReadIonosphereLine(in, navigation); });
  while (in.Next()) {
    if (in.Line().starts_with('G')) navigation.ephemerides.push_back(ReadEphemeris(in));
  }
  if (navigation.ephemerides.empty()) in.Fail("the file has no GPS ephemerides");
  return in.Finish(std::move(navigation));
}

}  // namespace plotvista::sky
