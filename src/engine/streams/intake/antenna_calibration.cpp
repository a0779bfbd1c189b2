#include "engine/streams/intake/antenna_calibration.h"

#include <algorithm>

#include "engine/orbits/geodesy/coordinates.h"

namespace plotvista::engine {
namespace {

std::string_view WithoutTrailingBlanks(std::string_view name) { return name.substr(0, name.find_last_not_of(' ') + 1); }

/// "TRM29659.00     NONE" is the same antenna as "TRM29659.00".
std::string_view WithoutEmptyRadome(std::string_view name) {
  constexpr std::string_view kNoRadome = " NONE";
  name = WithoutTrailingBlanks(name);
  if (name.ends_with(kNoRadome)) name.remove_suffix(kNoRadome.size());
  return WithoutTrailingBlanks(name);
}

}  // namespace

const AntennaRow* findCalibrationRow(std::string_view name) {
  const std::span<const AntennaRow> table = AntennaCalibrationTable();
  auto found = std::ranges::find(table, name, &AntennaRow::name);
  if (found == table.end()) {
    const auto bare = [](const AntennaRow& row) { return WithoutEmptyRadome(row.name); };
    found = std::ranges::find(table, WithoutEmptyRadome(name), bare);
  }
  return found != table.end() ? &*found : nullptr;
}

bool AntennaCalibration::SetByName(std::string_view name) {
  const AntennaRow* row = findCalibrationRow(name);
  if (!row) {
    log_.EngineLogRtcm("can't find such antenna name %.*s\n", static_cast<int>(name.size()), name.data());
    return false;
  }
  row_ = row;
  return true;
}

Vector3 AntennaCalibration::CorrectToL1Phase(const Vector3& referencePoint) const {
  if (!row_) return referencePoint;
  const Llh place = EcefToLlh(referencePoint);
  const Vector3 local = row_->calibration.l1.offset * kMetresPerMillimetre;
  const Vector3 offset = ComputeRotation(place.latitude, place.longitude) * local;
  const Vector3 center = referencePoint + offset;

  log_.EngineLogRtcm("Position before correcting to Ant: %f %f %f\n", referencePoint.x, referencePoint.y,
                     referencePoint.z);
  log_.EngineLogRtcm("Antenna Vector (NEU) %f %f %f\n", local.x, local.y, local.z);
  log_.EngineLogRtcm("Antenna Vector (XYZ) %f %f %f\n", offset.x, offset.y, offset.z);
  log_.EngineLogRtcm("Position after correcting to Ant: %f %f %f\n", center.x, center.y, center.z);
  return center;
}

double AntennaCalibration::PhaseCorrection(double elevationDegrees) const {
  return row_ ? AntennaPcvAtElevation(row_->calibration.l1, elevationDegrees) : 0;
}

}  // namespace plotvista::engine
