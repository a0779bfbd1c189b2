#pragma once

#include <optional>

namespace plotvista::engine {

/// How the rover is expected to move. The numbers are those of the settings files and the log.
enum class DynamicsModel { Static, QuasiStatic, Walking, Ship, Automobile, Aircraft, Unlimited, Adaptive };
inline constexpr int kDynamicsModelCount = 8;

/// Nothing outside 0 to 7.
constexpr std::optional<DynamicsModel> ToDynamicsModel(int number) {
  if (number < 0 || number >= kDynamicsModelCount) return std::nullopt;
  return static_cast<DynamicsModel>(number);
}

constexpr bool IsStationary(DynamicsModel model) { return model <= DynamicsModel::QuasiStatic; }

}  // namespace plotvista::engine
