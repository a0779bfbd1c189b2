#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "base/singleton.h"
#include "core/geodesy/position.h"
#include "core/store/fix_record.h"
#include "engine/host/positioning_engine.h"
#include "receiver/ports/data_port.h"

namespace plotvista {

/// The unit as a base station: the engine's RTCM 3 goes out on the link port, with the radio's line settings from the
/// registry. A radio that is too slow for each epoch gets the newest whenever it has sent the last. NMEA output leaves
/// that port for as long. Any thread may use it, while a `ReceiverLink` exists.
class BaseOutput : public Singleton<BaseOutput> {
 public:
  explicit BaseOutput(engine::PositioningEngine& engine);

  /// With the station as the engine has been told of it since the last stop. Harmless when repeated.
  void StartBaseCorrectionOutput();
  /// With the antenna set up over `mark`, and with its height, its type and the station ID from the settings.
  void StartBaseStationOver(const GeodeticPosition& mark);
  void StopBaseCorrectionOutput();
  /// At exit: the same, without giving the port back to the NMEA output.
  void ShutDown();

  bool IsRunning() const { return baseOutputRunning_; }
  /// Nothing unless it runs, and was started over a mark.
  std::optional<GeodeticPosition> Mark() const;
  /// Whether the antenna has left that mark, by the unit's own positions. To be asked again and again.
  bool IsCarriedOff();

 private:
  std::shared_ptr<DataPort> RadioPort();
  void SendFrames(ByteSpan bytes);

  engine::PositioningEngine& engine_;
  mutable std::recursive_mutex mutex_;  ///< held for a start or a stop
  std::atomic<bool> baseOutputRunning_ = false;
  std::optional<GeodeticPosition> mark_;
  std::optional<FixRecord> fixAtStart_;  ///< over the mark
  Duration lastNearAt_{};                ///< when the unit last found itself there

  // While it runs, these belong to the engine's base-station thread.
  std::weak_ptr<DataPort> configuredPort_;
  Bytes received_;  ///< from the engine, up to the end of a frame
  /// What has not been sent yet, in order, with the message numbers. Each number is there once, with its newest frame.
  std::vector<std::pair<int, Bytes>> waiting_;
};

inline BaseOutput& TheBaseOutput() { return BaseOutput::Instance(); }

}  // namespace plotvista
