#include "receiver/nmea/nmea_output.h"

#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "platform/serial/nmea_com_port.h"
#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"
#include "receiver/nmea/nmea_sentences.h"

namespace plotvista {
namespace {

constexpr Milliseconds kBusyLineInterval{50};

struct Snapshot {
  WeekTime time;
  NmeaEpoch epoch;
  ReceiverStatusRecord satellites;
};

Snapshot TakeSnapshot(const SolutionQuality& quality) {
  const Lock lock = LockGlobalData();
  const std::optional<FixRecord> fix = GetCurrentFix();
  const Flags<Status> status = GetStatus();
  const bool simulated = status.Has(Status::SimulatorRunning);
  // A unit that has never had a fix says so once a second.
  const WeekTime time = fix ? fix->time : GetGpsTime();
  const NmeaEpoch epoch{
      .fix = status.Has(Status::PositionAvailable) ? fix : std::nullopt,
      .gpsTime = status.Has(Status::GpsTimeKnown) ? std::optional(time) : std::nullopt,
      .velocity = GetVelocityRecord().value_or(VelocityRecord()),
      .quality = simulated ? SolutionQuality() : quality,
      .simulated = simulated,
  };
  return {time, epoch, GetReceiverStatusRecord()};
}

}  // namespace

int NmeaOutput::Run(std::stop_token stop) {
  while (newFix_.Wait(stop)) {
    while (!SendNmeaOutputSentences() && TheClock().Sleep(kBusyLineInterval, stop)) {
    }
  }
  return 0;
}

void NmeaOutput::Signal() {
  if (mode_ != NmeaOutputMode::Off) newFix_.Set();
}

bool NmeaOutput::SendNmeaOutputSentences() {
  const auto [time, epoch, satellites] = TakeSnapshot(engine_.LatestSolutionQuality());
  if (lastSent_ == time) return true;
  std::string sentences;
  for (const auto build : kFixSentences) sentences += build(epoch);
  sentences += BuildGsvSentences(satellites, ReadSettings(setting::SbasSatellitesFlag));
  if (!SendNmeaOutput(sentences)) return false;
  lastSent_ = time;
  return true;
}

bool NmeaOutput::SendNmeaOutput(std::string_view sentences) {
  const std::lock_guard lock(mutex_);
  if (mode_ == NmeaOutputMode::SeparatePort) return TheNmeaComPort().WriteIfIdle(AsBytes(sentences));
  const std::shared_ptr<DataPort> port = mode_ == NmeaOutputMode::LinkPort ? ports_.LinkPort() : nullptr;
  return !port || port->WriteDataPortIfIdle(AsBytes(sentences));
}

void NmeaOutput::ApplySettings() {
  const std::lock_guard lock(mutex_);
  SwitchOff();
  if (!ReadSettings(setting::NmeaOutputOn)) return;
  if (linkPortTaken_ && UsesLinkPort()) return;
  mode_ = OpenNmeaOutputPort();
  if (mode_ == NmeaOutputMode::Off) WriteSettings(setting::NmeaOutputOn, false);
}

/// Without "COM1:" among the data ports, the link port is another one, perhaps that of the corrections.
bool NmeaOutput::UsesLinkPort() const {
  return ReadSettings(setting::NmeaPortName) == kLinkPortName && ports_.Find(kLinkPortName);
}

NmeaOutputMode NmeaOutput::OpenNmeaOutputPort() const {
  const std::string name = ReadSettings(setting::NmeaPortName);
  const int baudRate = ReadSettings(setting::NmeaPortBaud);
  const int parity = ReadSettings(setting::NmeaPortParity);
  const int stopBits = ReadSettings(setting::NmeaPortStopBits);
  const int dataBits = ReadSettings(setting::NmeaPortDataBits);
  if (UsesLinkPort()) {
    ports_.ConfigureLinkComPort(baudRate, parity, stopBits, dataBits);
    return NmeaOutputMode::LinkPort;
  }
  // A data port keeps its device even while that is unplugged.
  if (ports_.Find(name) || !OpenNmeaComPort(name)) return NmeaOutputMode::Off;
  TheNmeaComPort().Configure(baudRate, parity, stopBits, dataBits);
  return NmeaOutputMode::SeparatePort;
}

bool NmeaOutput::IsWaitingForPort() const {
  if (mode_ != NmeaOutputMode::LinkPort) return mode_ != NmeaOutputMode::Off && !TheNmeaComPort().IsConnected();
  const std::shared_ptr<DataPort> port = ports_.LinkPort();
  return !port || !port->IsConnected();
}

void NmeaOutput::SwitchOff() {
  const std::lock_guard lock(mutex_);
  mode_ = NmeaOutputMode::Off;
  TheNmeaComPort().Close();
}

void NmeaOutput::LeaveLinkPort() {
  const std::lock_guard lock(mutex_);
  linkPortTaken_ = true;
  if (mode_ == NmeaOutputMode::LinkPort) mode_ = NmeaOutputMode::Off;
}

void NmeaOutput::ReturnToLinkPort() {
  const std::lock_guard lock(mutex_);
  if (std::exchange(linkPortTaken_, false) && mode_ == NmeaOutputMode::Off) ApplySettings();
}

}  // namespace plotvista
