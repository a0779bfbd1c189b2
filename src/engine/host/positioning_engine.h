#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string_view>

#include "base/bytes.h"
#include "engine/common/log/engine_log_writer.h"
#include "engine/common/records/solution_record.h"
#include "engine/common/settings/configuration.h"
#include "engine/common/settings/shared_settings.h"
#include "engine/host/monitors/ambiguity_dop.h"
#include "engine/host/monitors/sbas_command.h"
#include "platform/time/clock.h"

namespace plotvista::engine {

/// Who runs the engine's steps. They are the same steps either way.
enum class Scheduling {
  Threads,   ///< The engine's own threads, as the bytes arrive.
  LockStep,  ///< The caller, through `RunUntilIdle`: the same input gives the same solutions, bit for bit.
};

/// The one door to the positioning engine: the receiver's and the correction port's bytes go in, solutions and a base
/// station's RTCM 3 come out. Engines share nothing, so a base and a rover can live in one process.
///
/// Any thread may call any operation, but for those that say otherwise. Once running, nothing allocates.
class PositioningEngine {
 public:
  /// Called for one solution at a time, on the thread that made it. It must copy what it keeps. It may change settings
  /// and poll the monitors, but not replace itself, nor start or stop anything.
  using SolutionCallback = std::function<void(const SolutionRecord&)>;
  /// Called on the base station's thread. It must not start or stop the base station.
  using Rtcm3Callback = std::function<void(ByteSpan)>;

  /// `clock` only stamps the log. `readFile` gives the configuration files (see device_files.h); without it the engine
  /// runs on its defaults.
  explicit PositioningEngine(const Clock& clock, ReadTextFile readFile = {},
                             Scheduling scheduling = Scheduling::Threads);
  /// Stops the base station and the engine, and closes the log.
  ~PositioningEngine();

  /// Pieces of any size. Neither waits: of more than 32 KB not yet decoded, the oldest bytes are lost.
  void WriteRoverData(ByteSpan bytes);
  void WriteBaseData(ByteSpan bytes);

  void SetSolutionCallback(SolutionCallback callback);

  /// Reads the configuration and starts afresh; only ephemerides and corrections outlive a stop. The configured
  /// dynamics, masks and fixing confidence replace those set before, so set them afterwards. Nothing while running.
  void Start();
  /// No solution is delivered once it has returned.
  void Stop();
  /// In lock-step: processes all that has been written. Call it after each rover epoch, as the queues are short.
  void RunUntilIdle();

  /// A `DynamicsModel`; a number outside 0 to 7 is ignored. A moving model ends the known point.
  void SetDynamic(int model);
  /// Restarts RTK from a surveyed point. Refused unless the model is static or quasi-static.
  void SetKpi(const KnownPoint& point);
  /// The rover is `length` metres from the base, on one rigid body. A length of 0.05 m or less is refused.
  void SetBar(double length, double sigma, int maxElevationDegrees);
  void SetBarOff();
  void SetPvtMode(PvtMode mode);
  /// On (at first): the last RTK solution is carried forward to each rover epoch. Off: RTK solutions are delivered as
  /// they are computed, late by the delay of the correction link.
  void SetTtFstMode(bool fast);
  void SetUnifixMode(UnifixMode mode);
  /// Below 95 % ambiguities are never fixed.
  void SetAfp(double confidencePercent);
  /// Limited to 0 to 90.
  void SetPem(int elevationMaskDegrees);
  /// RTK forgets its position and ambiguities. That counts for the epochs after `GetLastRoverTime`.
  void RequestReset();
  /// Of the newest epoch taken from the receiver; week -1 before there is one.
  GpsTime GetLastRoverTime() const;

  /// The path is this machine's. False when the file cannot be created.
  bool OpenLog(const std::filesystem::path& path);
  void SetLogChannels(LogChannelEnables enables);
  void CloseLog();

  /// To be called after each solution. True while a command waits that makes the receiver track the SBAS satellites
  /// which the base station uses.
  bool SbasMonitorTick();
  /// Empty when none waits.
  SbasCommand TakeSbasCommand();
  void SetCurrentSbasMode(SbasMode mode);
  SbasMode GetCurrentSbasMode() const;
  /// To be called after each solution. True, once, when the receiver's ranges have been impossible for ten epochs and
  /// it must be initialised again.
  bool NmsCheck();
  AmbiguityDopStatus& AmbiguityDop();

  /// Serves from the next `StartRtcm3Base` on.
  void SetRtcm3Callback(Rtcm3Callback callback);
  /// Sends corrections made from the rover's bytes, for which the engine must run. Nothing while it is sending.
  void StartRtcm3Base();
  void StopRtcm3Base();
  /// The station takes the receiver's first position for its own, until `ChangePos` gives one.
  void UseFirstAvialablePos();
  /// Of the antenna, not of the mark below it: ECEF metres.
  void ChangePos(const Vector3& position);
  void ChangeID(int stationId);
  void ChangeHeigth(double antennaHeightMetres);
  void ChangeAntName(std::string_view name);
  void ChangeAntID(int antennaId);
  /// The period of the observations, raised to 1, 2, 5, 10 or 15 s; at most 15 s.
  void Change1002Per(int seconds);

 private:
  struct Parts;

  std::unique_ptr<Parts> parts_;
};

}  // namespace plotvista::engine
