#pragma once

#include <string>
#include <vector>

#include "core/store/setting_values.h"
#include "kit/widget.h"

namespace plotvista {

/// A height for a terrain profile: without leading blanks, and with a plain "f" for feet.
std::string FormatProfileElevation(float metres);

/// The terrain below the map: across the way ahead (the horizontal profile), or along it (the terrain projection).
class ProfilePane : public KitWidget {
 public:
  ProfilePane();

  /// Reads one elevation for each column from the map as it is now.
  void SampleProfile(MapPaneMode kind);
  /// Of the samples, in metres.
  int Highest() const { return highest_; }

  void Draw(Painter& painter) override;

 private:
  int RowOf(int elevation) const;
  void DrawGrid(Painter& painter) const;
  void DrawTerrain(Painter& painter) const;
  void DrawUnit(Painter& painter) const;

  bool across_ = false;
  std::vector<int> samples_;
  bool complete_ = true;  ///< No sample had to be guessed.
  int unitColumn_ = 0;
  int unitElevation_ = 0;
  int highest_ = 0;
  int scaleBottom_ = 0;
  int scaleTop_ = 1;
};

}  // namespace plotvista
