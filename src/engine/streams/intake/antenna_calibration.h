#pragma once

#include <span>
#include <string_view>

#include "engine/common/log/engine_log.h"
#include "engine/common/settings/antenna_info.h"

namespace plotvista::engine {

struct AntennaRow {
  std::string_view name;
  AntennaInfoRecord calibration;
};

/// The rows of data/antennas.csv.
std::span<const AntennaRow> AntennaCalibrationTable();

/// By the exact name, case included, or else by one that differs only in trailing blanks or in a radome "NONE"; null
/// for an unknown antenna.
const AntennaRow* findCalibrationRow(std::string_view name);

/// The antenna that a base station says it has. Until one is known it corrects nothing.
class AntennaCalibration {
 public:
  explicit AntennaCalibration(EngineLog log = {}) : log_(log) {}

  /// False, with the antenna unchanged, for a name that the table does not have.
  bool SetByName(std::string_view name);
  void Clear() { row_ = nullptr; }
  bool IsSet() const { return row_ != nullptr; }

  /// The L1 phase centre of the antenna with this reference point; both ECEF.
  Vector3 CorrectToL1Phase(const Vector3& referencePoint) const;
  /// Metres to add to an L1 carrier so that it refers to that phase centre at every elevation.
  double PhaseCorrection(double elevationDegrees) const;

 private:
  EngineLog log_;
  const AntennaRow* row_ = nullptr;
};

}  // namespace plotvista::engine
