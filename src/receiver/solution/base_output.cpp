#include "receiver/solution/base_output.h"

#include "core/geodesy/ellipsoid.h"
#include "core/store/settings.h"
#include "platform/registry.h"
#include "receiver/nmea/nmea_output.h"
#include "surveydata/antenna.h"

namespace plotvista {
namespace {

int ReadRadioSetting(std::string_view name, std::uint32_t fallback) {
  return static_cast<int>(ReadRegistryDword(kRadioConfigurationKey, name, fallback));
}

}  // namespace

BaseOutput::BaseOutput(engine::PositioningEngine& engine) : engine_(engine) {
  engine_.SetRtcm3Callback([this](ByteSpan bytes) { WriteRadioBytes(bytes); });
}

void BaseOutput::StartBaseCorrectionOutput() {
  const std::lock_guard lock(mutex_);
  if (baseOutputRunning_.exchange(true)) return;
  TheNmeaOutput().LeaveLinkPort();
  stopping_ = {};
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
  StartBaseCorrectionOutput();
}

std::optional<GeodeticPosition> BaseOutput::Mark() const {
  const std::lock_guard lock(mutex_);
  return mark_;
}

void BaseOutput::StopBaseCorrectionOutput() {
  const std::lock_guard lock(mutex_);
  ShutDown();
  TheNmeaOutput().ReturnToLinkPort();
}

void BaseOutput::ShutDown() {
  const std::lock_guard lock(mutex_);
  if (!baseOutputRunning_.exchange(false)) return;
  mark_.reset();
  stopping_.request_stop();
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

void BaseOutput::WriteRadioBytes(ByteSpan bytes) {
  if (const std::shared_ptr<DataPort> port = RadioPort()) port->WriteDataPort(bytes, stopping_.get_token());
}

}  // namespace plotvista
