#pragma once

#include <vector>

#include "kit/widget.h"

namespace plotvista {

/// The on-screen keyboard. It floats above every window, and its keys go to the focus like the real ones.
class KitInputPanel final : public KitWidget {
 public:
  KitInputPanel();

  /// Shows the panel in the half of the screen that `field` is not in, until Hide or until the field loses the focus.
  /// It begins with capitals, unless it only comes back from a window that has closed while it was shown for that.
  void ShowFor(KitWidget& field);
  void Hide();
  bool SipShown() const { return field_ && field_->HasFocus(); }
  /// Where a pen that goes on tapping the panel's keys does not meet `window`: moved, and cut if it is too high.
  Rect Beside(Rect window) const;

  void Draw(Painter& painter) override;
  TapTarget TargetAt(Point point) const override;
  bool OnPenDown(Point point) override;
  bool OnTap(Point point) override;

 private:
  enum class Layer { Capitals, Small, Signs, AccentedCapitals, AccentedSmall };

  struct Cap {
    Rect area;
    std::string label;
    Key key = Key::None;         ///< either it sends this key,
    std::optional<Layer> layer;  ///< or it brings up other keys
  };

  std::vector<Cap> Caps() const;
  void AddControlCaps(std::vector<Cap>& caps) const;
  /// The keys lie on a grid of half keys.
  Rect Cell(int row, int firstHalf, int halves) const;

  KitRef<KitWidget> field_;
  int fieldNumber_ = 0;  ///< counts the fields
  Layer layer_ = Layer::Capitals;
  Point pen_;
};

}  // namespace plotvista
