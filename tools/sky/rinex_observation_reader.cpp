#include <algorithm>
#include <bitset>
#include <map>

#include "base/text.h"
#include "tools/sky/rinex.h"
#include "tools/sky/rinex_fields.h"

namespace plotvista::sky {
namespace {

using namespace std::chrono_literals;

constexpr std::size_t kFirstValueColumn = 3;
constexpr std::size_t kValueWidth = 14;
constexpr std::size_t kFieldWidth = kValueWidth + 2;

// Epoch flags. Those in between announce an event, and header lines follow them.
constexpr int kPowerFailure = 1;
constexpr int kSlipRecords = 6;

/// What the header says of the receiver and its GPS observations. An event may change any of it.
class ObservationHeader {
 public:
  struct Field {
    std::size_t column = 0;
    double divisor = 1;
  };

  void ReadLine(LineReader& in) {
    const std::string_view label = HeaderLabel(in);
    if (label == "APPROX POSITION XYZ") ReadPosition(in);
    if (label == "TIME OF FIRST OBS") CheckTimeSystem(in);
    if (label == "SYS / # / OBS TYPES" && ContinuesGps(in)) ReadTypes(in);
    if (label == "SYS / SCALE FACTOR" && ContinuesGps(in)) ReadScaleFactor(in);
  }

  std::optional<Ecef> Position() const { return position_; }

  /// `kind` is C, L, D or S. The C/A signal comes first; some files have only another one on L1.
  std::optional<Field> L1Field(char kind) const {
    for (const char tracking : std::string_view("CWPXLS")) {
      const std::string type{kind, '1', tracking};
      const auto listed = std::ranges::find(types_, type);
      if (listed == types_.end()) continue;
      const auto scaled = divisors_.find(type);
      return Field{kFirstValueColumn + kFieldWidth * (listed - types_.begin()),
                   scaled != divisors_.end() ? scaled->second : commonDivisor_};
    }
    return std::nullopt;
  }

 private:
  void ReadPosition(LineReader& in) {
    const Ecef position{in.Real(0, 14), in.Real(14, 14), in.Real(28, 14)};
    position_ = position == Ecef{} ? std::nullopt : std::optional(position);
  }

  /// These keep within nanoseconds of GPS time.
  static void CheckTimeSystem(LineReader& in) {
    constexpr std::array<std::string_view, 5> kSystems{"", "GPS", "GAL", "QZS", "IRN"};
    if (std::ranges::count(kSystems, in.Text(48, 3)) == 0) in.Fail("the epochs are not in GPS time");
  }

  static bool BeginsList(const LineReader& in) { return !in.Text(0, 1).empty(); }

  /// A list may go on over several lines, of which only the first names its system.
  bool ContinuesGps(const LineReader& in) {
    if (BeginsList(in)) listingGps_ = in.Text(0, 1) == "G";
    return listingGps_;
  }

  void ReadTypes(const LineReader& in) {
    constexpr std::size_t kTypesPerLine = 13;
    if (BeginsList(in)) types_.clear();
    for (std::size_t i = 0; i < kTypesPerLine; ++i) types_.push_back(in.Text(7 + 4 * i, 3));
  }

  /// A factor that lists no types is for all of them.
  void ReadScaleFactor(LineReader& in) {
    constexpr std::size_t kTypesPerLine = 12;
    if (BeginsList(in)) listedDivisor_ = in.Integer(in.Text(2, 4), 1, 1000, "scale factor");
    if (in.Text(11, 3).empty()) commonDivisor_ = listedDivisor_;
    for (std::size_t i = 0; i < kTypesPerLine; ++i) divisors_[in.Text(11 + 4 * i, 3)] = listedDivisor_;
  }

  std::optional<Ecef> position_;
  std::vector<std::string_view> types_;
  std::map<std::string_view, double> divisors_;
  double commonDivisor_ = 1;
  double listedDivisor_ = 1;
  bool listingGps_ = false;
};

/// Puts a file's epochs on the times that the receiver's messages can name, one on each.
class Timeline {
 public:
  /// `epoch.time` is the minute, and `seconds` the rest of its tag. False when it goes back in time.
  bool Add(Epoch epoch, double seconds) {
    const Millis onGrid = ChooseTime(epoch, seconds);
    const double offset = seconds - InSeconds(onGrid);
    epoch.time += onGrid;
    TakeOffClock(epoch, offset);

    if (!epochs_.empty() && epoch.time <= epochs_.back().time) {
      // Files that were joined repeat some epochs.
      if (epoch.time < epochs_.back().time || offset == lastOffset_) {
        return std::ranges::binary_search(epochs_, epoch.time, {}, &Epoch::time);
      }
      // Of a faster recording the nearest epoch stays.
      const bool nearer = std::abs(offset) < std::abs(lastOffset_);
      NoteLostLocks(nearer ? epochs_.back() : epoch);
      if (!nearer) return true;
      epochs_.pop_back();
    }
    for (Observation& observation : epoch.observations) observation.l1.lossOfLock |= lostLocks_[observation.prn];
    lostLocks_.reset();
    lastOffset_ = offset;
    epochs_.push_back(std::move(epoch));
    return true;
  }

  bool Empty() const { return epochs_.empty(); }
  std::vector<Epoch> Take() { return std::move(epochs_); }

 private:
  static Millis NearestOnGrid(double seconds) {
    constexpr Millis kGrid = 50ms;
    return kGrid * std::lround(seconds / InSeconds(kGrid));
  }

  /// A clock that runs free for hours takes the tags more than a step away from the second. The codes then show it.
  static Millis ChooseTime(const Epoch& epoch, double seconds) {
    constexpr double kUsualTravelTime = 0.076;  // s, to within 0.01
    const Millis byTag = NearestOnGrid(seconds);
    const auto ranged = std::ranges::find_if(epoch.observations, [](const auto& each) { return each.l1.code != 0; });
    if (byTag % 1s == 0s || ranged == epoch.observations.end()) return byTag;
    const double clock = ranged->l1.code / kSpeedOfLight - kUsualTravelTime;
    const Millis byCode = std::abs(clock) < 1 ? NearestOnGrid(seconds - clock) : byTag;
    return byCode % 1s == 0s ? byCode : byTag;
  }

  static void TakeOffClock(Epoch& epoch, double seconds) {
    for (Observation& observation : epoch.observations) {
      if (observation.l1.code != 0) observation.l1.code -= kSpeedOfLight * seconds;
      if (observation.l1.phase != 0) observation.l1.phase -= kL1Frequency * seconds;
    }
  }

  void NoteLostLocks(const Epoch& dropped) {
    for (const Observation& observation : dropped.observations) {
      if (observation.l1.lossOfLock) lostLocks_.set(observation.prn);
    }
  }

  std::vector<Epoch> epochs_;
  double lastOffset_ = 0;                          // of the last epoch's tag from its time, s
  std::bitset<kGpsSatelliteCount + 1> lostLocks_;  // by PRN, in the epochs dropped since
};

class ObservationParser {
 public:
  explicit ObservationParser(LineReader& in) : in_(in) {}

  std::vector<Epoch> Parse() {
    ReadHeader(in_, "O", "observation", [this] { header_.ReadLine(in_); });
    FindFields();
    if (!code_) in_.Fail("the header lists no GPS L1 code");
    while (in_.Next()) {
      if (!in_.Line().empty()) ReadRecord();
    }
    if (timeline_.Empty()) {
      in_.Fail("the file has no epochs");
    } else {
      in_.PassOverCutEnd();
    }
    return timeline_.Take();
  }

 private:
  using Field = std::optional<ObservationHeader::Field>;

  void FindFields() {
    code_ = header_.L1Field('C');
    phase_ = header_.L1Field('L');
    doppler_ = header_.L1Field('D');
    strength_ = header_.L1Field('S');
  }

  void ReadRecord() {
    if (!in_.Line().starts_with('>')) return in_.Fail("an epoch line was expected");
    const int flag = in_.Integer(in_.Text(31, 1), 0, kSlipRecords, "epoch flag");
    const int lineCount = in_.Integer(in_.Text(32, 3), 0, 999, "number of satellites");
    if (flag <= kPowerFailure) return ReadEpoch(lineCount, flag == kPowerFailure);
    for (int i = 0; i < lineCount && in_.Require(); ++i) {
      if (flag != kSlipRecords) header_.ReadLine(in_);
    }
    FindFields();
  }

  void ReadEpoch(int lineCount, bool afterPowerFailure) {
    const double seconds = in_.Real(18, 11);
    if (!(seconds >= 0 && seconds < 61)) return in_.Fail("the seconds are out of range");
    Epoch epoch{.time = ReadMinute(in_, 2), .position = header_.Position()};

    epoch.observations.reserve(std::min(lineCount, kGpsSatelliteCount));
    for (int i = 0; i < lineCount && in_.Require(); ++i) {
      if (in_.Line().empty() || !IsUpper(in_.Line().front())) return in_.Fail("a satellite's line was expected");
      if (!in_.Line().starts_with('G')) continue;
      Observation observation{ReadSatelliteNumber(in_), ReadSignal()};
      observation.l1.lossOfLock |= afterPowerFailure;
      const bool measured = observation.l1.code != 0 || observation.l1.phase != 0;
      if (measured && IsGpsPrn(observation.prn)) epoch.observations.push_back(observation);
    }
    if (in_.Ok() && !timeline_.Add(std::move(epoch), seconds)) in_.Fail("the epoch is earlier than the one before");
  }

  double ReadValue(const Field& field) {
    if (!field) return 0;
    const std::size_t length = in_.Line().size();
    if (length > field->column && length < field->column + kValueWidth) in_.Fail("the line is cut short");
    return in_.Real(field->column, kValueWidth) / field->divisor;
  }

  Signal ReadSignal() {
    Signal signal{ReadValue(code_), ReadValue(phase_), ReadValue(doppler_), ReadValue(strength_)};
    if (signal.phase == 0) return signal;
    const std::string_view digit = in_.Text(phase_->column + kValueWidth, 1);
    const int indicator = digit.empty() ? 0 : in_.Integer(digit, 0, 7, "loss-of-lock indicator");
    signal.lossOfLock = (indicator & kLostLock) != 0;
    signal.halfCycleOpen = (indicator & kHalfCycleOpen) != 0;
    return signal;
  }

  LineReader& in_;
  ObservationHeader header_;
  Field code_;
  Field phase_;
  Field doppler_;
  Field strength_;
  Timeline timeline_;
};

}  // namespace

Result<std::vector<Epoch>> ReadRinexObservations(const std::filesystem::path& file) {
  const Result<std::string> text = ReadTextFile(file);
  if (!text) return text.Error();
  LineReader in(*text, file.string());
  return in.Finish(ObservationParser(in).Parse());
}

}  // namespace plotvista::sky
