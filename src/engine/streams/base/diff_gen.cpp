#include "engine/streams/base/diff_gen.h"

namespace plotvista::engine {

DiffGen::DiffGen(const Rtcm3StationSettings& settings, EngineLog log)
    : log_(log), guard_(settings.masks, log), coder_(log) {
  coder_.SetActivated();
  Apply(settings);
}

void DiffGen::Apply(const Rtcm3StationSettings& settings) {
  coder_.SetPosition(settings.position, settings.antennaHeight);
  coder_.SetAntenna(settings.antennaDescriptor, {});
  coder_.SetStationId(settings.stationId);
  coder_.SetAdditionalSettings(settings.intervals);
}

ByteSpan DiffGen::Update(GppEpoch epoch) {
  constexpr std::size_t kMinSatellitesForPosition = 6;
  log_.EngineLogRtcm("DiffGen::Update -> NewData %f(%zu)\n", epoch.time, epoch.satellites.size());
  guard_.Check(epoch);
  if (!coder_.HasPosition() && epoch.satellites.size() >= kMinSatellitesForPosition) {
    coder_.SetPosition(epoch.position, 0);
  }
  return ByteSpan(frames_).first(coder_.Encode(epoch, frames_));
}

}  // namespace plotvista::engine
