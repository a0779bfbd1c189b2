#include "receiver/solution/base_output.h"

#include <algorithm>
#include <cmath>

#include "core/geodesy/ellipsoid.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "engine/corrections/bits/bit_fields.h"
#include "engine/corrections/rtcm3/transport.h"
#include "platform/registry.h"
#include "platform/time/device_clock.h"
#include "receiver/nmea/nmea_output.h"
#include "receiver/solution/solution_fix.h"
#include "receiver/solution/solution_intake.h"
#include "surveydata/antenna.h"
#include "surveydata/local_offset.h"

namespace plotvista {
namespace {

constexpr int kMessageNumberBits = 12;

int ReadRadioSetting(std::string_view name, std::uint32_t fallback) {
  return static_cast<int>(ReadRegistryDword(kRadioConfigurationKey, name, fallback));
}

}  // namespace

BaseOutput::BaseOutput(engine::PositioningEngine& engine) : engine_(engine) {
  engine_.SetRtcm3Callback([this](ByteSpan bytes) { SendFrames(bytes); });
}

void BaseOutput::StartBaseCorrectionOutput() {
  const std::lock_guard lock(mutex_);
  if (baseOutputRunning_.exchange(true)) return;
  TheNmeaOutput().LeaveLinkPort();
  received_.clear();
  waiting_.clear();
  configuredPort_.reset();
  RadioPort();
  engine_.StartRtcm3Base();
}

void BaseOutput::StartBaseStationOver(const GeodeticPosition& mark) {
  const std::lock_guard lock(mutex_);
  const Ecef antenna = GeodeticToEcef(AntennaPositionOver(mark));
  const AntennaType* const type = FindAntennaType();
  engine_.ChangePos({antenna.x, antenna.y, antenna.z});
  engine_.ChangeHeigth(ComputeAntennaVerticalHeight());
  engine_.ChangeAntName(type ? type->shortName : "");
  engine_.ChangeID(ReadSettings(setting::BaseStationId));
  mark_ = mark;
  fixAtStart_ = GetCurrentFix();  // It may have been lost since with a question open.
  lastNearAt_ = TheClock().Now();
  StartBaseCorrectionOutput();
}

std::optional<GeodeticPosition> BaseOutput::Mark() const {
  const std::lock_guard lock(mutex_);
  return mark_;
}

/// Heights are left out, as they are the first to go wrong when few satellites are in view.
bool BaseOutput::IsCarriedOff() {
  constexpr double kFar = 50;                 // Metres
  constexpr double kSigmas = 5;               // After a loss, the first position may be hundreds of metres off.
  constexpr double kWalking = 0.7;            // m/s. Echoes move a standing antenna's position, but not its speed.
  constexpr std::chrono::minutes kEchoes{5};  // They last no longer. The antenna may have been off on the way.
  const engine::SolutionRecord solution = GetSolutionCopy();
  const Duration now = TheClock().Now();
  const std::lock_guard lock(mutex_);
  if (!mark_ || !fixAtStart_) return false;
  const auto isFarFrom = [&](const Ecef& place, double error) {
    const LocalOffset way =
        EcefDeltaToLocal(ToEcef(solution.position) - place, {solution.latitude, solution.longitude});
    return std::hypot(way.east, way.north) > std::max(kFar, kSigmas * (error + solution.posRmsH));
  };
  // The fix at the start may have been poor.
  const bool isFar = solution.valid && isFarFrom(fixAtStart_->ecef, fixAtStart_->horizontalError) &&
                     isFarFrom(GeodeticToEcef(*mark_), 0);
  if (!isFar) lastNearAt_ = now;
  return isFar && (solution.speedOverGround > kWalking || now - lastNearAt_ > kEchoes);
}

void BaseOutput::StopBaseCorrectionOutput() {
  const std::lock_guard lock(mutex_);
  ShutDown();
  const std::shared_ptr<DataPort> radio = std::exchange(configuredPort_, {}).lock();
  if (radio) DataPortTable::RestoreLineSettings(*radio);
  TheNmeaOutput().ReturnToLinkPort();
}

void BaseOutput::ShutDown() {
  const std::lock_guard lock(mutex_);
  if (!baseOutputRunning_.exchange(false)) return;
  mark_.reset();
  engine_.StopRtcm3Base();
}

/// The link port is a new one, with the default line settings, after each rebuild of the port table.
std::shared_ptr<DataPort> BaseOutput::RadioPort() {
  const std::shared_ptr<DataPort> port = TheDataPorts().LinkPort();
  if (port && port != configuredPort_.lock()) {
    port->Configure(ReadRadioSetting("RadioBaud", 9600), ReadRadioSetting("RadioParity", 0),
                    ReadRadioSetting("RadioStopBit", 0), ReadRadioSetting("RadioDataBit", 8));
    configuredPort_ = port;
  }
  return port;
}

void BaseOutput::SendFrames(ByteSpan bytes) {
  received_.insert(received_.end(), bytes.begin(), bytes.end());
  ByteSpan rest = received_;
  while (const std::optional<ByteSpan> frame = engine::RTCM30Transport::FrameAt(rest)) {
    const int number = engine::BitReader(engine::RTCM30Transport::BodyOf(*frame)).Unsigned(kMessageNumberBits);
    std::erase_if(waiting_, [&](const auto& older) { return older.first == number; });
    waiting_.emplace_back(number, Bytes(frame->begin(), frame->end()));
    rest = rest.subspan(frame->size());
  }
  received_.erase(received_.begin(), received_.end() - std::ssize(rest));

  Bytes frames;
  for (const auto& [number, frame] : waiting_) frames.insert(frames.end(), frame.begin(), frame.end());
  const std::shared_ptr<DataPort> port = RadioPort();
  if (port && port->WriteDataPortIfIdle(frames)) waiting_.clear();
}

}  // namespace plotvista
