#include "engine/filter/measurements/carrier_tracks.h"

#include <algorithm>
#include <cmath>

#include "engine/filter/measurements/weights.h"

namespace plotvista::engine {
namespace {

constexpr int kMaxJumpMilliseconds = 20;

}  // namespace

KfpCarrierTracks::Measurements KfpCarrierTracks::KfpPrepareCarrier(const KfpSvTable& table) {
  const double interval = lastTime_ ? FoldIntoHalfWeek(table.time.seconds - *lastTime_) : 0;
  lastTime_ = table.time.seconds;

  Measurements deltas;
  decltype(tracks_) continued;
  for (const KfpSvRecord& record : table.records) {
    if (record.signal.carrierPhase == 0) continue;
    const double range = kL1Wavelength * record.signal.carrierPhase - record.geometry.Expected();
    continued.push_back({record.number, range, record.state.issue, record.signal.warnings.QuestionablePhase()});
    if (const std::optional<double> delta = KfpCarrierDelta(table, record, range, interval)) {
      deltas.push_back({record.number, WithClock(record.geometry.lineOfSight, 1), *delta,
                        Square(KfpCarrierSigma(record, interval))});
    }
  }
  tracks_ = continued;

  if (deltas.empty() || RepairClockJump(deltas)) return deltas;
  ClearTracks();
  return {};
}

std::optional<double> KfpCarrierTracks::KfpCarrierDelta(const KfpSvTable& table, const KfpSvRecord& record,
                                                        double range, double interval) const {
  const SignalWarnings warnings = record.signal.warnings;
  if (warnings.LossOfLock() || (warnings.PossibleSlip() && slipIsLossOfLock_)) return std::nullopt;
  const KfpCarrierTrack* track = std::ranges::find(tracks_, record.number, &KfpCarrierTrack::number);
  if (track == tracks_.end() || track->questionable != warnings.QuestionablePhase()) return std::nullopt;

  const double delta = static_cast<float>(range - track->range) - record.delayRate * interval;
  if (track->issue == record.state.issue) return delta;

  // Two ephemerides differ by decimetres, so both ends of the change must be reduced with the same.
  log_.Print("\nIOD!!![%d] %d %d\n", record.number.Value(), record.state.issue, track->issue);
  const auto old = ephemerides_.ComputeSatellite(record.number, table.TransmitTime(record), track->issue);
  if (!old) return std::nullopt;
  log_.Print("Corrected!!!\n");
  return delta + record.geometry.Expected() - ComputeLineOfSight(*old, table.receiver).Expected();
}

/// False when the jump is too large to be one of the clock.
bool KfpCarrierTracks::RepairClockJump(Measurements& deltas) const {
  double sum = 0;
  for (const KfpMeasurement& delta : deltas) sum += delta.innovation;
  const double milliseconds = std::round(sum / static_cast<double>(deltas.size()) / kMetresPerMillisecond);
  if (!(std::abs(milliseconds) <= kMaxJumpMilliseconds)) return false;
  if (milliseconds == 0) return true;

  for (KfpMeasurement& delta : deltas) delta.innovation -= milliseconds * kMetresPerMillisecond;
  log_.Print("\nMs: %d\n", static_cast<int>(milliseconds));
  return true;
}

}  // namespace plotvista::engine
