#include "engine/streams/base/rtcm3_maintain.h"

namespace plotvista::engine {

template <typename Edit>
void RTCM3Maintain::Change(Edit edit) {
  const std::lock_guard lock(mutex_);
  edit();
  changed_ = true;
}

void RTCM3Maintain::ChangeID(int id) {
  log_.EngineLogRtcm("RTCM3Maintain::ChangeID Set to %d\n", id);
  Change([&] { settings_.stationId = id; });
}

void RTCM3Maintain::ChangePos(const Vector3& position) {
  log_.EngineLogRtcm("RTCM3Maintain::ChangePos Set to x = %f y = %f z = %f\n", position.x, position.y, position.z);
  Change([&] { settings_.position = position; });
}

void RTCM3Maintain::UseFirstAvialablePos() {
  log_.EngineLogRtcm("RTCM3Maintain::UseFirstAvialablePos Set to TRUE\n");
  Change([&] { settings_.position = {}; });
}

void RTCM3Maintain::ChangeHeigth(double metres) {
  log_.EngineLogRtcm("RTCM3Maintain::ChangeHeigth %f\n", metres);
  Change([&] { settings_.antennaHeight = metres; });
}

void RTCM3Maintain::ChangeAntName(std::string_view name) {
  const decltype(settings_.antennaDescriptor) descriptor = name;
  log_.EngineLogRtcm("RTCM3Maintain::ChangeAntName Set to %s\n", descriptor.c_str());
  Change([&] { settings_.antennaDescriptor = descriptor; });
}

void RTCM3Maintain::ChangeAntID(int id) { log_.EngineLogRtcm("RTCM3Maintain::ChangeAntID Set to %d\n", id); }

void RTCM3Maintain::Change1002Per(int seconds) {
  log_.EngineLogRtcm("RTCM3Maintain::Change1002Per Set to %d\n", seconds);
  Change([&] { settings_.intervals[rtcm3::kGpsL1Extended] = seconds; });
}

Rtcm3StationSettings RTCM3Maintain::GetSettings() {
  const std::lock_guard lock(mutex_);
  return HandOut();
}

std::optional<Rtcm3StationSettings> RTCM3Maintain::GetChangedSettings() {
  const std::lock_guard lock(mutex_);
  return changed_ ? std::optional(HandOut()) : std::nullopt;
}

Rtcm3StationSettings RTCM3Maintain::HandOut() {
  log_.EngineLogRtcm("RTCM3Maintain::GetSettings\n");
  changed_ = false;
  return settings_;
}

}  // namespace plotvista::engine
