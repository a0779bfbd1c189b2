#pragma once

#include <mutex>
#include <optional>
#include <string_view>

#include "engine/common/log/engine_log.h"
#include "engine/corrections/rtcm3/coder.h"
#include "engine/streams/base/gpp_guard.h"

namespace plotvista::engine {

/// What the unit says about itself as a base station, and how often.
struct Rtcm3StationSettings {
  /// Of the antenna, ECEF. While it is all 0 the station takes the receiver's first good position.
  Vector3 position;
  double antennaHeight = 0;  ///< Metres above the marker; only for information.
  BoundedText<30> antennaDescriptor;
  int stationId = RTCM30Coder::kDefaultStationId;
  GppMasks masks;
  Rtcm3Intervals intervals = [] {
    Rtcm3Intervals seconds;
    seconds[rtcm3::kGpsL1Extended] = Rtcm3Intervals::kEveryEpoch;
    seconds[rtcm3::kStationWithHeight] = 15;
    seconds[rtcm3::kAntennaWithSerial] = 30;
    return seconds;
  }();
};

/// The settings of the unit as a base station. They outlast its runs, and reach a running one before its next epoch.
/// Any thread may call any operation.
class RTCM3Maintain {
 public:
  explicit RTCM3Maintain(EngineLog log = {}) : log_(log) {}

  /// Only 0 to 4094 take effect.
  void ChangeID(int id);
  void ChangePos(const Vector3& position);
  /// Forgets the position that was given.
  void UseFirstAvialablePos();
  void ChangeHeigth(double metres);
  /// Cut to 30 characters.
  void ChangeAntName(std::string_view name);
  /// Only goes to the log: the setup id that is sent is always 0.
  void ChangeAntID(int id);
  void Change1002Per(int seconds);

  /// Both count as having seen the changes.
  Rtcm3StationSettings GetSettings();
  std::optional<Rtcm3StationSettings> GetChangedSettings();

 private:
  template <typename Edit>
  void Change(Edit edit);
  Rtcm3StationSettings HandOut();

  EngineLog log_;
  std::mutex mutex_;
  Rtcm3StationSettings settings_;
  bool changed_ = false;
};

}  // namespace plotvista::engine
