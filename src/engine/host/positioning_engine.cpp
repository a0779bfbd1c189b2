#include "engine/host/positioning_engine.h"

#include <algorithm>
#include <iostream>
#include <mutex>

#include "engine/host/engine_run.h"
#include "engine/host/monitors/nms_counter.h"
#include "engine/host/monitors/sbas_monitor.h"
#include "engine/streams/base/rtcm3_base_thread.h"

namespace plotvista::engine {

/// In the order of their dependence: what runs comes last, and so ends first.
struct PositioningEngine::Parts {
  const Clock& clock;
  const ReadTextFile readFile;
  const Scheduling scheduling;

  EngineLogWriter logWriter{[this] { return static_cast<std::uint32_t>(clock.TickCount()); }};
  const EngineLog log{logWriter};
  EngineSharedSettings shared{log};
  EngineInputRing roverRing{log, LogChannel::RoverBytes};
  EngineInputRing correctionRing{log, LogChannel::CorrectionBytes};
  SbasMonitor sbasMonitor{log};
  NmsCounter nms{log};
  AmbiguityDopStatus ambiguityDop;
  RawDataSource source{shared, log, [this](int badCodes) { nms.NmsUpdate(badCodes); }};
  RTCM3Maintain station{log};

  std::mutex callbackMutex;
  SolutionCallback onSolution;

  std::mutex runMutex;
  std::unique_ptr<EngineRun> run;

  std::mutex baseMutex;  ///< Guards what follows.
  Rtcm3Callback onRtcm3;
  std::optional<RTCM3BaseThread> base;
  std::optional<Thread> baseThread;

  Parts(const Clock& logClock, ReadTextFile reader, Scheduling how)
      : clock(logClock), readFile(std::move(reader)), scheduling(how) {}

  void DeliverSolution(const SolutionRecord& record) {
    const std::lock_guard lock(callbackMutex);
    if (onSolution) onSolution(record);
  }
};

PositioningEngine::PositioningEngine(const Clock& clock, ReadTextFile readFile, Scheduling scheduling)
    : parts_(std::make_unique<Parts>(clock, std::move(readFile), scheduling)) {}

// The callbacks may use the facade until the threads have ended.
PositioningEngine::~PositioningEngine() {
  StopRtcm3Base();
  Stop();
}

void PositioningEngine::WriteRoverData(ByteSpan bytes) { parts_->roverRing.WritePrimary(bytes); }
void PositioningEngine::WriteBaseData(ByteSpan bytes) { parts_->correctionRing.WritePrimary(bytes); }

void PositioningEngine::SetSolutionCallback(SolutionCallback callback) {
  const std::lock_guard lock(parts_->callbackMutex);
  parts_->onSolution = std::move(callback);
}

void PositioningEngine::Start() {
  Parts& parts = *parts_;
  const std::lock_guard lock(parts.runMutex);
  if (parts.run) return;

  EngineConfiguration configuration = parts.readFile ? LoadConfiguration(parts.readFile) : EngineConfiguration{};
  std::cout << configuration.notices << std::flush;
  std::cerr << configuration.errors;
  const EngineLinks links{parts.roverRing,   parts.correctionRing, parts.source, parts.shared,
                          parts.sbasMonitor, parts.clock,          parts.log};
  parts.run = std::make_unique<EngineRun>(links, std::move(configuration),
                                          [&parts](const SolutionRecord& record) { parts.DeliverSolution(record); });
  if (parts.scheduling == Scheduling::Threads) parts.run->StartThreads();
}

void PositioningEngine::Stop() {
  const std::lock_guard lock(parts_->runMutex);
  parts_->run.reset();
}

void PositioningEngine::RunUntilIdle() {
  if (parts_->scheduling != Scheduling::LockStep) return;
  if (const std::lock_guard lock(parts_->runMutex); parts_->run) parts_->run->RunUntilIdle();
  const std::lock_guard lock(parts_->baseMutex);
  while (parts_->base && parts_->base->Step()) {
  }
}

void PositioningEngine::SetDynamic(int model) { parts_->shared.SetDynamic(model); }
void PositioningEngine::SetKpi(const KnownPoint& point) { parts_->shared.SetKpi(point); }
void PositioningEngine::SetBar(double length, double sigma, int maxElevationDegrees) {
  parts_->shared.SetBar(length, sigma, maxElevationDegrees);
}
void PositioningEngine::SetBarOff() { parts_->shared.SetBarOff(); }
void PositioningEngine::SetAfp(double confidencePercent) { parts_->shared.SetAfp(confidencePercent); }
void PositioningEngine::SetPem(int elevationMaskDegrees) { parts_->shared.SetPem(elevationMaskDegrees); }
void PositioningEngine::RequestReset() { parts_->shared.RequestReset(); }
GpsTime PositioningEngine::GetLastRoverTime() const { return parts_->source.GetLastRoverTime(); }

void PositioningEngine::SetPvtMode(PvtMode mode) {
  parts_->log.Print("PP: SetPvtMode: %d\n", static_cast<int>(mode));
  parts_->shared.pvtMode = mode;
}

void PositioningEngine::SetTtFstMode(bool fast) {
  parts_->log.Print("PP: SetTtFstMode: %d\n", fast);
  parts_->shared.fastRtkOutput = fast;
}

void PositioningEngine::SetUnifixMode(UnifixMode mode) {
  parts_->log.Print("PP: SetUnifixMode: %d\n", static_cast<int>(mode));
  parts_->shared.unifixMode = mode;
}

bool PositioningEngine::OpenLog(const std::filesystem::path& path) { return parts_->logWriter.Open(path); }
void PositioningEngine::SetLogChannels(LogChannelEnables enables) { parts_->logWriter.SetChannels(enables); }
void PositioningEngine::CloseLog() { parts_->logWriter.Close(); }

bool PositioningEngine::SbasMonitorTick() { return parts_->sbasMonitor.Tick(); }
SbasCommand PositioningEngine::TakeSbasCommand() { return parts_->sbasMonitor.TakeCommand(); }
void PositioningEngine::SetCurrentSbasMode(SbasMode mode) { parts_->sbasMonitor.SetMode(mode); }
SbasMode PositioningEngine::GetCurrentSbasMode() const { return parts_->sbasMonitor.Mode(); }
bool PositioningEngine::NmsCheck() { return parts_->nms.NmsCheck(); }
AmbiguityDopStatus& PositioningEngine::AmbiguityDop() { return parts_->ambiguityDop; }

void PositioningEngine::SetRtcm3Callback(Rtcm3Callback callback) {
  const std::lock_guard lock(parts_->baseMutex);
  parts_->onRtcm3 = std::move(callback);
}

void PositioningEngine::StartRtcm3Base() {
  Parts& parts = *parts_;
  const std::lock_guard lock(parts.baseMutex);
  if (parts.base) return;
  parts.log.EngineLogRtcm("RTCM3Maintain::SetActivated\n");
  parts.base.emplace(parts.station, parts.source, parts.onRtcm3, parts.log);
  if (parts.scheduling != Scheduling::Threads) return;
  parts.baseThread.emplace("engine base", [&parts](std::stop_token stop) {
    while (parts.source.WaitForWork(EpochReader::BaseStation, stop)) parts.base->Step();
  });
}

void PositioningEngine::StopRtcm3Base() {
  const std::lock_guard lock(parts_->baseMutex);
  if (!parts_->base) return;
  parts_->log.EngineLogRtcm("RTCM3Maintain::SetTermainate\n");
  parts_->baseThread.reset();
  parts_->base.reset();
  parts_->log.EngineLogRtcm("RTCM3Maintain::SetTermainated\n");
}

void PositioningEngine::UseFirstAvialablePos() { parts_->station.UseFirstAvialablePos(); }
void PositioningEngine::ChangePos(const Vector3& position) { parts_->station.ChangePos(position); }
void PositioningEngine::ChangeID(int stationId) { parts_->station.ChangeID(stationId); }
void PositioningEngine::ChangeHeigth(double antennaHeightMetres) { parts_->station.ChangeHeigth(antennaHeightMetres); }
void PositioningEngine::ChangeAntName(std::string_view name) { parts_->station.ChangeAntName(name); }
void PositioningEngine::ChangeAntID(int antennaId) { parts_->station.ChangeAntID(antennaId); }

void PositioningEngine::Change1002Per(int seconds) {
  constexpr std::array kPeriods = {1, 2, 5, 10, 15};
  parts_->station.Change1002Per(*std::ranges::lower_bound(kPeriods, std::min(seconds, kPeriods.back())));
}

}  // namespace plotvista::engine
