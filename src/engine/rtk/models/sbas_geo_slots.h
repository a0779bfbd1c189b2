#pragma once

#include <array>
#include <optional>

#include "engine/common/log/engine_log.h"
#include "engine/common/numeric/gps_time.h"
#include "engine/common/numeric/vector3.h"
#include "engine/common/settings/extra_params.h"

namespace plotvista::engine {

/// Decides whether up to two geostationary satellites may serve for ranging. Their broadcast orbits are coarse and jump
/// with each new ephemeris; a satellite is usable once its jumps have proved too small to matter on this baseline.
class SbasGeoSlots {
 public:
  /// The error of a satellite that has not changed its ephemeris yet.
  static constexpr double kUnknownError = -1;

  explicit SbasGeoSlots(EngineLog log) : log_(log) {}

  /// Forgets the satellites that have had no update for five minutes.
  void ExpireOld(WeekMs time);
  /// Takes the satellite's position as computed with ephemeris `issue`. A third satellite takes the stalest slot.
  void Update(WeekMs time, SvIndex sv, int issue, const Vector3& position, const Vector3& base, const Vector3& rover);

  bool IsUsable(SvIndex sv, const ExtraParams& extra) const;
  /// What the last jump did to the single difference, metres. Nothing for a satellite that is not watched.
  std::optional<double> GetError(SvIndex sv) const;

 private:
  struct Slot {
    SvIndex sv;
    WeekMs time = 0;
    int issue = 0;
    Vector3 position;
    std::optional<Vector3> velocity = {};
    Vector3 jump = {};
    std::optional<double> error = {};
    std::array<double, 2> earlierErrors{};  ///< Oldest first.
  };

  std::optional<int> Find(SvIndex sv) const;
  int ChooseSlot(WeekMs time) const;
  void UpdateError(Slot& slot, const Vector3& base, const Vector3& rover) const;

  EngineLog log_;
  std::array<std::optional<Slot>, 2> slots_;
};

}  // namespace plotvista::engine
