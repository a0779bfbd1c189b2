#include "engine/host/output/solution_output.h"

namespace plotvista::engine {
namespace {

constexpr int kLongestExtrapolationMs = 60000;
constexpr int kLongestRtkSilenceMs = 10000;
/// Metres between a float solution and a DGPS position from which on the surer one counts.
constexpr double kContradiction = 5;
/// Metres, and so many sigma of the DGPS position, from which on the float solution is wrong however sure it is.
constexpr double kFarOff = 10;
constexpr double kFarOffSigmas = 3;

std::optional<SolutionIndicator> RequiredIndicator(UnifixMode mode) {
  switch (mode) {
    case UnifixMode::Autonomous: return SolutionIndicator::Autonomous;
    case UnifixMode::SbasOnly: return SolutionIndicator::Sbas;
    case UnifixMode::DgpsOnly: return SolutionIndicator::Differential;
    case UnifixMode::Any: break;
  }
  return std::nullopt;
}

/// A solution of another kind than the mode asks for counts as none.
SolutionRecord Restrict(const SolutionRecord& record, UnifixMode mode) {
  const SolutionIndicator required = RequiredIndicator(mode).value_or(record.posSolIndicator);
  return required == record.posSolIndicator ? record : EmptyRecord(ToWeekMs(record.tow), required);
}

/// After a restart RTK may take half a minute to come as near as the averaged codes.
bool IsDisproved(const SolutionRecord& rtk, const SolutionRecord& filter) {
  const bool canJudge = filter.valid && filter.posSolIndicator == SolutionIndicator::Differential;
  if (rtk.posSolIndicator != SolutionIndicator::RtkFloat || !canJudge) return false;
  const double distance = Distance(rtk.position, filter.position);
  return distance > (filter.posRms < rtk.posRms ? kContradiction : kFarOff + kFarOffSigmas * filter.posRms);
}

}  // namespace

void SolutionOutput::EmitRtk(RtkEpochResult result, const BaseStation& base, const Matrix3& localAxes) {
  result.valid = result.valid && result.status != RtkStatus::None;
  const SolutionRecord record = AssembleRtkRecord(result, base, localAxes, log_);

  const std::lock_guard lock(mutex_);
  if (IsWholeSecond(result.time)) {
    if (result.valid) extrapolator_.AddRtkResult(result, base);
    if (WantsRtkResult(result.valid)) {
      Emit(SolutionStream::Application, result.valid ? record : EmptyRecord(result.time, SolutionIndicator::RtkFloat));
    }
  }
  Emit(SolutionStream::Rtk, record);
}

void SolutionOutput::OutputKfpSolution(const KfpEpochResult& epoch) {
  const SolutionRecord filter = AssembleKfpRecord(epoch.solution, epoch.localAxes, log_);

  const std::lock_guard lock(mutex_);
  epochTime_ = epoch.time;
  extrapolator_.AddFilterEpoch(epoch.solution.time, epoch.displacement);
  const SolutionRecord fastRtk = extrapolator_.Extrapolate(epoch.solution, epoch.localAxes, log_);
  if (const auto chosen = ChooseAtFilterEpoch(filter, fastRtk)) Emit(SolutionStream::Application, *chosen);
  Emit(SolutionStream::FastRtk, fastRtk);
  Emit(SolutionStream::Filter, filter);
}

bool SolutionOutput::RtkIsWithin(int milliseconds) const {
  const std::optional<int> age = extrapolator_.AgeMs();
  return age && *age <= milliseconds;
}

/// A failed epoch is reported for as long as the position filter keeps silent.
bool SolutionOutput::WantsRtkResult(bool valid) const {
  const PvtMode mode = shared_.pvtMode;
  if (shared_.fastRtkOutput || mode == PvtMode::FilterOnly) return false;
  return valid || mode == PvtMode::RtkOnly || RtkIsWithin(kLongestRtkSilenceMs);
}

std::optional<SolutionRecord> SolutionOutput::ChooseAtFilterEpoch(const SolutionRecord& filter,
                                                                  const SolutionRecord& fastRtk) const {
  const PvtMode mode = shared_.pvtMode;
  if (mode != PvtMode::FilterOnly) {
    if (shared_.fastRtkOutput) {
      const bool usable = fastRtk.valid && RtkIsWithin(kLongestExtrapolationMs);
      if (usable && (mode == PvtMode::RtkOnly || !IsDisproved(fastRtk, filter))) return fastRtk;
      if (mode == PvtMode::RtkOnly) return EmptyRecord(ToWeekMs(filter.tow), SolutionIndicator::RtkFloat);
    } else if (mode == PvtMode::RtkOnly || RtkIsWithin(kLongestRtkSilenceMs)) {
      return std::nullopt;
    }
  }
  return Restrict(filter, shared_.unifixMode);
}

void SolutionOutput::Emit(SolutionStream stream, SolutionRecord record) const {
  if (epochTime_.IsValid()) record.wn = ResolveWeek(epochTime_, record.tow).week;
  record.leapSeconds = source_.GetIonoUtc().value_or(IonoUtcBlock{}).leapSeconds;
  LogSolutionSentences(log_, stream, record);
  if (stream == SolutionStream::Application) deliver_(record);
}

}  // namespace plotvista::engine
