#pragma once

#include <array>

namespace plotvista {

/// The steps in which the map zooms, and the one it is at. Level 1 is the closest; 0 is never used. On a map whose
/// "METRICINFO" is right, a pixel covers 0.01155 m times the level's scale.
class ScaleLevels {
 public:
  static constexpr std::array<double, 18> kScales = {
      0, 15, 50, 100, 200, 500, 1000, 3000, 5000, 10'000, 20'000, 30'000, 60'000, 120'000, 250'000, 500'000, 1e6, 2e6};
  static constexpr int kLastLevel = kScales.size() - 1;
  static constexpr int kInitialLevel = 13;
  static constexpr int kBeyondLastLevel = -1;

  /// The bounds for any scale that a view is given.
  static constexpr double kLargestScale = 20'000'000;
  static constexpr double kSmallestScale = 10;

  /// The level with the nearest scale, the lower of two as near. `kBeyondLastLevel` from half a step past the last.
  static int FindLevel(double scale);
  /// The last level's for a level that does not exist.
  static double GetZoomLevelScale(int level) { return kScales[level < 0 || level > kLastLevel ? kLastLevel : level]; }

  /// May be `kBeyondLastLevel`.
  int CurrentLevel() const { return current_; }
  /// 0 becomes 1, and anything above the last level becomes that.
  void SetCurrentLevel(int level);
  int SetLevelForScale(double scale) { return current_ = FindLevel(scale); }

 private:
  int current_ = kInitialLevel;
};

/// Zoom levels, both ends included.
struct LevelRange {
  int from = 0;
  int to = 0;

  constexpr bool Contains(int level) const { return from <= level && level <= to; }
  bool operator==(const LevelRange&) const = default;
};

}  // namespace plotvista
