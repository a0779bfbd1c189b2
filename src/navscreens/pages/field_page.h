#pragma once

#include <span>
#include <vector>

#include "core/store/setting_fields.h"
#include "shell/controls/page_header.h"
#include "shell/screens/navigation_page.h"

namespace plotvista {

/// What shows between the fields and instruments of a page.
inline constexpr Colour kPageBackground = colour::DarkGrey;

/// A page with data fields whose kinds the user chooses. The menu's Customize puts the focus on the first field; the
/// arrows move it, Enter offers the kinds and moves on to the next field, Esc ends it.
class FieldPage : public NavigationPage {
 public:
  bool IsCustomizing() const { return customizing_; }

  bool OnKey(Key key) override;
  bool OnNotice(const KitNotice& notice) override;
  void OnFocusGained() override { ReloadFieldKinds(); }

 protected:
  FieldPage();

  /// The tall title bar that names the destination.
  void AddDestinationTitle();
  /// The focus visits the fields in the order of their adding.
  PageHeader& AddField(Setting<NavFieldKind> kind, Rect bounds);
  /// Two columns below the title: the first half of `kinds` at the left. The focus goes row by row.
  void AddFieldColumns(std::span<const Setting<NavFieldKind>> kinds);
  void AddTripOdometer(Rect bounds);

 private:
  struct Field {
    Setting<NavFieldKind> kind;
    PageHeader* header;
  };

  void ReloadFieldKinds();
  void SetCustomizeMode(bool on);
  void ChooseKindOfFocusedField();

  std::vector<Field> fields_;
  bool customizing_ = false;
};

}  // namespace plotvista
