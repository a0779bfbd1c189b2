#include "receiver/solution/engine_interface.h"

#include <algorithm>
#include <charconv>

#include "core/store/settings.h"
#include "engine/host/device_files.h"
#include "platform/time/device_clock.h"
#include "receiver/internal/receiver_requests.h"

namespace plotvista {
namespace {

using engine::SolutionIndicator;

constexpr std::string_view kLogMarker = "vqk.ini";
constexpr std::string_view kLogStem = "vqk";
constexpr std::string_view kLogExtension = ".log";

/// The first log has no number, and counts as number 0.
std::string NextLogName(const Folder& card) {
  const std::string stem(kLogStem);
  std::int64_t next = 0;
  for (const FileListEntry& log : card.List(stem + '*' + std::string(kLogExtension)).entries) {
    std::uint32_t number = 0;
    std::from_chars(log.name.data() + stem.size(), log.name.data() + log.name.size(), number);
    next = std::max(next, std::int64_t{number} + 1);
  }
  return stem + (next == 0 ? "" : std::to_string(next)) + std::string(kLogExtension);
}

/// Whether the measurements have waited for a slow card, as while a vertex or a point was written. The antenna may have
/// been carried on since. Out of fast mode, they also wait for those of the base station.
bool IsOutdated(const engine::SolutionRecord& solution, const engine::PositioningEngine& engine) {
  const double longestWait = ReadSettings(setting::RealTimeFastMode) ? 3 : 15;  // Seconds
  const engine::GpsTime newest = engine.GetLastRoverTime();
  return newest.IsValid() && solution.wn > 0 && newest - engine::GpsTime{solution.wn, solution.tow} > longestWait;
}

RtkStatus RtkStatusOf(SolutionIndicator indicator) {
  if (indicator == SolutionIndicator::RtkFixed) return RtkStatus::Fixed;
  return indicator == SolutionIndicator::RtkFloat ? RtkStatus::Float : RtkStatus::None;
}

}  // namespace

EngineInterface::EngineInterface(SolutionIntake& intake, engine::Scheduling scheduling)
    : intake_(intake),
      scheduling_(scheduling),
      engine_(TheClock(), engine::DeviceFileReader(Volumes::Instance()), scheduling) {
  engine_.SetSolutionCallback([this](const engine::SolutionRecord& solution) { RtkSolutionCallback(solution); });
}

void EngineInterface::StartPositionEngine() {
  if (!ReadSettings(setting::RealTimeFastMode)) engine_.SetTtFstMode(false);
  if (const Folder& card = VolumeFolder(Volume::Card); card.Find(kLogMarker)) {
    // A log that could not be listed stays.
    if (const std::string log = NextLogName(card); !card.Has(log)) engine_.OpenLog(card.Path() / log);
  }
  engine_.Start();
}

void EngineInterface::StopPositionEngine() {
  engine_.Stop();
  engine_.CloseLog();
}

void EngineInterface::FeedEngineRoverData(ByteSpan bytes) {
  engine_.WriteRoverData(bytes);
  if (scheduling_ == engine::Scheduling::LockStep) engine_.RunUntilIdle();
}

SolutionQuality EngineInterface::LatestSolutionQuality() const {
  const engine::SolutionRecord solution = intake_.Solution();
  return {RtkStatusOf(solution.posSolIndicator), solution.baseCorrAge, solution.baseId};
}

void EngineInterface::RtkSolutionCallback(const engine::SolutionRecord& solution) {
  intake_.Accept(solution, IsOutdated(solution, engine_));
  if (engine_.SbasMonitorTick()) {
    PostReceiverRequest({ReceiverRequest::Kind::SbasCommand, engine_.TakeSbasCommand().c_str()});
  }
  if (engine_.NmsCheck()) PostReceiverRequest({ReceiverRequest::Kind::Reinitialise});
}

}  // namespace plotvista
