#pragma once

#include <memory>

#include "navscreens/pages/field_page.h"
#include "navscreens/pages/position_texts.h"

// Twins, of which one is in the page cycle. The left and right keys exchange them.

namespace plotvista {

class TextPanel;

/// Points the user to the secondary position page.
class PositionTip {
 public:
  /// A modal box, the first time only, unless the user has turned it off for good.
  void ShowPositionTip();

 private:
  bool positionTipPending_ = true;
};

/// The position, the time, the kind of solution, two fields and the trip odometer.
class PositionPage : public FieldPage {
 public:
  /// The tip, which shows at the first refresh, is shared by all position pages of a run.
  explicit PositionPage(std::shared_ptr<PositionTip> tip);

  bool OnKey(Key key) override;
  void OnRenew() override { ReadStores(); }
  void OnRefresh() override { tip_->ShowPositionTip(); }
  void OnFocusGained() override;

 private:
  void ReadStores();

  std::shared_ptr<PositionTip> tip_;
  TextPanel& positionPanel_;
  TextPanel& statusPanel_;
  ShownPosition position_;
};

/// The position in both coordinate systems, with the time and the kind of solution.
class SecondaryPositionPage : public NavigationPage {
 public:
  SecondaryPositionPage();

  bool OnKey(Key key) override;
  void OnRenew() override { ReadStores(); }
  void OnFocusGained() override { ReadStores(); }

 private:
  void ReadStores();

  TextPanel& primaryPanel_;
  TextPanel& secondaryPanel_;
  ShownPosition primary_;
  ShownPosition secondary_;
};

}  // namespace plotvista
