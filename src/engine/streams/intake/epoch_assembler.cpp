#include "engine/streams/intake/epoch_assembler.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>
#include <utility>

#include "engine/corrections/rtcm3/lock_time.h"
#include "engine/streams/intake/take_message.h"
#include "engine/streams/intake/z_count.h"

namespace plotvista::engine {
namespace {

constexpr int kMaxSatellites = 14;
constexpr int kLastSbasId = 58;
constexpr int kLongestLockTime = 255;  ///< Seconds; from there on the lock times are not told apart.

/// While the RTK core looks at the base's lock indicators, these mark every satellite as recently locked.
constexpr PerBand<std::uint8_t> kYoungLockIndicators{1, 5};

/// Senders roll a type 18 phase over by this many cycles, or by twice as many.
constexpr double kPhaseRollover = 8388608;

struct Observed {
  bool code = false;
  bool carrier = false;
};

void AddSatellite(BaseEpoch& epoch, const BaseSatellite& record, Observed observed) {
  if (!epoch.satellites.Add(record)) return;
  epoch.sets.code.l1.Set(record.sv, observed.code);
  epoch.sets.carrier.l1.Set(record.sv, observed.carrier);
}

bool IsFull(const BaseEpoch& epoch) { return epoch.satellites.Count() == kMaxSatellites; }

std::optional<SvIndex> SatelliteOfRtcm3Id(int id) {
  if (id < rtcm3::kFirstSbasId || id > kLastSbasId) return SvIndex::FromGpsPrn(id);
  return SvIndex(GnssSystem::Sbas, id - rtcm3::kFirstSbasId);
}

/// Calls `visit(sv, entry)` for the GPS and then the SBAS satellites of an RTCM 2.3 message.
template <typename Message, typename Visit>
void ForEachSatellite(Message& message, Visit visit) {
  for (auto& entry : message.satellites) {
    if (!entry.signal.glonass) visit(SvIndex(GnssSystem::Gps, entry.signal.id - 1), entry);
  }
  for (auto& entry : message.sbasSatellites) visit(SvIndex(GnssSystem::Sbas, entry.signal.id - 1), entry);
}

/// Within the hour, to a hundredth of a second.
template <typename Entry>
double SecondsOf(const Rtcm23Measurements<Entry>& message) {
  return std::floor((message.timeOfMeasurement + message.header.zCount) * 100 + 0.5) / 100;
}

/// How long a satellite with this lock time may have been tracked at most.
int LongestLockMs(int messageNumber, int lock) {
  const int next = messageNumber == rtcm3::kGpsL1L2 ? lock + 1 : lockTimeFromIndicator(lock + 1);
  return next < kLongestLockTime ? next * 1000 : std::numeric_limits<int>::max();
}

void SetValue(BaseSatellite& record, const Rtcm23CarrierPhase& entry) { record.signal.l1.carrier = entry.phase; }
void SetValue(BaseSatellite& record, const Rtcm23Pseudorange& entry) { record.signal.l1.code = entry.pseudorange; }
void SetValue(BaseSatellite& record, const Rtcm23CarrierCorrection& entry) {
  record.signal.l1.carrier = -entry.correction;
  record.issue = entry.issue;
}
void SetValue(BaseSatellite& record, const Rtcm23PseudorangeCorrection& entry) {
  record.signal.l1.code = -entry.correction;
  record.issue = entry.issue;
}

}  // namespace

EpochAssembler::EpochAssembler(const ExtraParams& extra, EngineLog log)
    : log_(log),
      lockIndicators_(extra.IsSet(Extra::LockIndicatorMode)
                          ? kYoungLockIndicators
                          : PerBand<std::uint8_t>{kDefaultCarrierStatus, kDefaultCarrierStatus}) {}

std::optional<AssembledEpoch> EpochAssembler::AssembleEpoch(RTCM30MessageStore& store, GpsTime roverTime,
                                                            int stationId) {
  auto type18 = Take23<Rtcm23CarrierPhases>(store, rtcm2::kCarrierPhases, log_);
  const auto type19 = Take23<Rtcm23Pseudoranges>(store, rtcm2::kPseudoranges, log_);
  const auto type20 = Take23<Rtcm23CarrierCorrections>(store, rtcm2::kCarrierCorrections, log_);
  const auto type21 = Take23<Rtcm23PseudorangeCorrections>(store, rtcm2::kPseudorangeCorrections, log_);
  if (type18) UnwrapType18Phases(*type18);

  std::optional<AssembledEpoch> assembled = BuildEpochFromRtcm23(type18, type19, roverTime, stationId);
  if (auto corrections = BuildEpochFromRtcm23(type20, type21, roverTime, stationId)) assembled = corrections;
  for (int number = rtcm3::kGpsL1; number <= rtcm3::kGpsL1L2Extended; ++number) {
    const auto message = Take30<Rtcm3Observations>(store, number);
    if (message && roverTime.IsValid() && message->stationId == stationId) assembled = BuildEpochFromRtcm3(*message);
  }
  return assembled;
}

/// Also turns the sign, so that a phase grows with the range.
void EpochAssembler::UnwrapType18Phases(Rtcm23CarrierPhases& phases) {
  ForEachSatellite(phases, [this](SvIndex sv, Rtcm23CarrierPhase& entry) {
    Unwrapping& state = unwrapping_[sv];
    const double phase = -entry.phase;
    if (std::exchange(state.lossOfContinuity, entry.lossOfContinuity) == entry.lossOfContinuity) {
      state.offset -= std::nearbyint((phase - state.lastPhase) / kPhaseRollover) * kPhaseRollover;
    } else {
      state.offset = 0;
    }
    state.lastPhase = phase;
    entry.phase = phase + state.offset;
  });
}

template <typename Carriers, typename Codes>
std::optional<AssembledEpoch> EpochAssembler::BuildEpochFromRtcm23(const std::optional<Carriers>& carriers,
                                                                   const std::optional<Codes>& codes, GpsTime roverTime,
                                                                   int stationId) {
  constexpr bool kRanges = std::is_same_v<Carriers, Rtcm23CarrierPhases>;
  if ((!carriers && !codes) || !roverTime.IsValid()) return std::nullopt;
  const double seconds = carriers ? SecondsOf(*carriers) : SecondsOf(*codes);
  if (codes && SecondsOf(*codes) != seconds) {
    if (kRanges) log_.EngineLogRtcm("Z-counts of 18 and 19 are different\n");
    return std::nullopt;
  }

  const int sender = (carriers ? carriers->header : codes->header).stationId;
  if (kRanges && sender != stationId) {
    log_.EngineLogRtcm("Don't process another base id\n");
    log_.EngineLogRtcm("Data Id curRtkDataId = %d, Base id = %d", sender, stationId);
    return std::nullopt;
  }

  const std::optional<BaseEpoch> withCodes = codes ? std::optional(EpochOfCodes(*codes)) : std::nullopt;
  BaseEpoch epoch = carriers ? EpochOfCarriers(*carriers, withCodes) : *withCodes;
  epoch.time = ToWeekMs(ResolveHour(roverTime, seconds).seconds);
  return AssembledEpoch{epoch, sender, kRanges ? BaseValues::Ranges : BaseValues::Residuals};
}

template <typename Codes>
BaseEpoch EpochAssembler::EpochOfCodes(const Codes& codes) const {
  BaseEpoch epoch;
  ForEachSatellite(codes, [&](SvIndex sv, const auto& entry) {
    BaseSatellite record = NewRecord(sv);
    SetValue(record, entry);
    if (!IsFull(epoch)) AddSatellite(epoch, record, {.code = true});
  });
  return epoch;
}

/// When there are codes too, a satellite must have both.
template <typename Carriers>
BaseEpoch EpochAssembler::EpochOfCarriers(const Carriers& carriers, const std::optional<BaseEpoch>& withCodes) {
  BaseEpoch epoch;
  ForEachSatellite(carriers, [&](SvIndex sv, const auto& entry) {
    if (IsFull(epoch) || (withCodes && !withCodes->satellites.Has(sv))) return;
    BaseSatellite record = withCodes ? withCodes->satellites[sv] : NewRecord(sv);
    SetValue(record, entry);
    NoteSlipCount(record, entry.lossOfContinuity + untoldLosses_);
    AddSatellite(epoch, record, {.code = withCodes.has_value(), .carrier = true});
  });
  return epoch;
}

AssembledEpoch EpochAssembler::BuildEpochFromRtcm3(const Rtcm3Observations& message) {
  AssembledEpoch assembled{.epoch = {.time = message.timeMs},
                           .stationId = message.stationId,
                           .values = message.IsExtended() ? BaseValues::Ranges : BaseValues::RangesWithinMillisecond};
  const bool measuresLocks = MeasuresLockTimes(message);
  for (const Rtcm3Satellite& entry : message.satellites) {
    const std::optional<SvIndex> sv = SatelliteOfRtcm3Id(entry.id);
    if (!sv || !entry.pseudorange || IsFull(assembled.epoch)) continue;

    BaseSatellite record = NewRecord(*sv);
    BaseSignal& signal = record.signal.l1;
    const std::optional<double>& carrierLead = entry.l1.phaserangeMinusPseudorange;
    signal.code = *entry.pseudorange + entry.lightMilliseconds * kMetresPerMillisecond;
    if (carrierLead) signal.carrier = (*carrierLead + signal.code) * kL1CyclesPerMetre;

    Continuity& continuity = continuity_[*sv];
    const WeekMs lastTime = std::exchange(continuity.time, message.timeMs).value_or(message.timeMs);
    const int lastLock = std::exchange(continuity.lock, entry.l1.lock);
    const int elapsed = DifferenceMs(message.timeMs, lastTime);
    const bool lockIsYounger = elapsed > 0 && LongestLockMs(message.number, entry.l1.lock) <= elapsed;
    const bool lockWasLost = entry.l1.lock < lastLock || (measuresLocks && lockIsYounger);
    NoteSlipCount(record, continuity.slipCount + (lockWasLost ? 1 : 0));
    AddSatellite(assembled.epoch, record, {.code = true, .carrier = carrierLead.has_value()});
  }
  return assembled;
}

/// A base that does not always sends one and the same for all satellites. So does one that has just started, but only
/// for a message or two.
bool EpochAssembler::MeasuresLockTimes(const Rtcm3Observations& message) {
  constexpr int kEnoughAlike = 5;
  const auto isAsBefore = [this](const Rtcm3Satellite& entry) { return entry.l1.lock == commonLock_; };
  if (std::ranges::all_of(message.satellites, isAsBefore)) {
    ++messagesAlike_;
  } else {
    commonLock_ = message.satellites.front().l1.lock;
    messagesAlike_ = 0;
  }
  return messagesAlike_ < kEnoughAlike;
}

/// The station may count from zero again. A step beyond its highest count cannot lead back to the last one.
void EpochAssembler::CountLossOfAll(BaseEpoch& epoch) {
  constexpr int kRtcm23Counts = 32;
  untoldLosses_ += kRtcm23Counts;
  for (const SvIndex sv : epoch.sets.carrier.l1) {
    BaseSatellite& record = epoch.satellites[sv];
    NoteSlipCount(record, record.signal.l1.slipCount + kRtcm23Counts);
  }
}

BaseSatellite EpochAssembler::NewRecord(SvIndex sv) const {
  return {.sv = sv, .signal = {{.lockIndicator = lockIndicators_.l1}, {.lockIndicator = lockIndicators_.l2}}};
}

void EpochAssembler::NoteSlipCount(BaseSatellite& record, int count) {
  BaseSignal& signal = record.signal.l1;
  signal.slipCount = static_cast<std::uint8_t>(count);
  signal.slipped = std::exchange(continuity_[record.sv].slipCount, signal.slipCount) != signal.slipCount;
}

}  // namespace plotvista::engine
