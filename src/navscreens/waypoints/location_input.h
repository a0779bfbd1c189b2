#pragma once

#include <array>
#include <functional>

#include "core/coords/position_text.h"
#include "shell/controls/sip_text_field.h"

namespace plotvista {

/// A position in the format of one of the displays, and on its datum. It takes the focus as one control. Enter starts
/// the entry, which leads through its two lines, and a tap does so at the line that it hits; Esc in either leaves the
/// position as it was.
class LocationInput : public KitWidget {
 public:
  LocationInput(Rect bounds, LatLon position, PositionDisplay display);

  LatLon Position() const { return position_; }
  /// In the format and datum that the display has now.
  void ShowPosition(LatLon position);

  /// After the user has confirmed a valid position.
  std::function<void()> onEntered;

  void Draw(Painter& painter) override;
  bool OnKey(Key key) override;
  bool OnTap(Point point) override;

 private:
  Rect LineArea(std::size_t line) const;
  void SetEditing(bool editing);
  void BeginEdit(std::size_t line);
  void GoOnFrom(std::size_t line, bool kept);
  std::optional<LatLon> ReadEntry();
  void RepeatTap();

  const PositionDisplay display_;
  LatLon position_;
  CoordinateSystem system_;
  std::array<SipTextField*, 2> fields_{};
  std::optional<CoordinateEntry> entry_;  ///< What the entry under way started with
};

}  // namespace plotvista
