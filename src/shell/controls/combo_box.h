#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "kit/controls/label.h"

namespace plotvista {

struct ComboItem {
  KitText text;
  int id = 0;
  bool separatorBefore = false;
};

/// One line that shows a choice. Enter or a tap drops the list of choices down (or up, where there is no room).
class ComboBox : public KitLabel {
 public:
  /// `onChoose` gets the item's id whenever the user confirms one. An id that no item has leaves the box empty.
  ComboBox(Rect bounds, std::vector<ComboItem> items, int selectedId, std::function<void(int)> onChoose = {});

  int SelectedId() const { return selectedId_; }
  /// Tells nobody.
  void Select(int id);
  /// Shown in place of the selected item until the next choice; nothing shows that item again.
  void SetPromptText(std::optional<KitText> text);
  /// A longer list scrolls.
  void SetVisibleRows(int rows) { visibleRows_ = rows; }

  void Draw(Painter& painter) override;
  bool OnKey(Key key) override;

 private:
  void DropDown();
  Rect ListArea(int height) const;
  void Confirm(int id);

  std::vector<ComboItem> items_;
  int selectedId_;
  int visibleRows_ = 7;
  std::function<void(int)> onChoose_;
};

}  // namespace plotvista
