#pragma once

#include "kit/controls/scroll_bar.h"
#include "kit/kit_text.h"
#include "kit/widget.h"

namespace plotvista {

/// A row of a KitVerticalList.
struct KitListItem {
  explicit KitListItem(KitText itemText = {}, int itemId = 0) : text(std::move(itemText)), id(itemId) {}
  virtual ~KitListItem() = default;

  /// That of the font, for each line of a multi-line text, and a margin.
  virtual int Height() const;
  /// The background is painted already; `ink` is the text colour that suits it.
  virtual void Draw(Painter& painter, Rect row, Colour ink) const;

  KitText text;
  int id;
  TextStyle style;
  KitText detail;                ///< at the right end, such as a setting's value
  Surface bitmap;                ///< at the left end
  std::function<void()> action;  ///< what choosing the row does
  bool enabled = true;           ///< else it cannot be selected
};

/// A line between two groups of rows.
struct KitSeparator final : KitListItem {
  KitSeparator() { enabled = false; }
  int Height() const override { return 5; }
  void Draw(Painter& painter, Rect row, Colour ink) const override;
};

/// Rows of which one is selected, with a scroll bar when they do not all fit. Up and Down go round; Page Up, Page Down,
/// Home and End jump. A swipe scrolls, or does nothing. A tap selects a row and counts as Enter. Enter runs the row's
/// action, else `onChoose`, else it goes on to the window.
class KitVerticalList : public KitWidget {
 public:
  static constexpr int kNone = -1;

  /// New rows start with `rowStyle`.
  explicit KitVerticalList(Rect bounds, Frame frame = Frame::None, TextStyle rowStyle = {});

  KitListItem& AddToEnd(KitText text, int id = 0);
  KitListItem& AddToEnd(KitText text, std::function<void()> action);
  void AddSeparator() { Insert(Count(), std::make_unique<KitSeparator>()); }
  /// For a row of a class of one's own.
  KitListItem& Insert(int index, std::unique_ptr<KitListItem> item);
  void Clear();

  /// Separators count as rows.
  int Count() const { return static_cast<int>(items_.size()); }
  KitListItem& Item(int index) const { return *items_.at(index); }

  /// The top row until another is selected; kNone in an empty list and after Select(kNone).
  int SelectedIndex() const;
  KitListItem* Selected() const;
  std::optional<int> SelectedId() const;
  /// These scroll the row into view and tell nobody. An index beyond the end means the last row.
  void Select(int index);
  bool SelectId(int id);

  /// In a screen with further controls: Up on the top row and Down on the bottom row move the focus on.
  void LeaveAtEnds() { wraps_ = false; }

  /// The user selected another row.
  std::function<void(KitListItem&)> onSelect;
  std::function<void(KitListItem&)> onChoose;

  void Draw(Painter& painter) override;
  bool OnKey(Key key) override;
  TapTarget TargetAt(Point point) const override;
  std::string MeaningOfEnter() const override;
  bool OnPenDown(Point point) override;
  bool OnSwipe(Point start, Point now) override;
  bool OnTap(Point point) override;

 private:
  struct ShownRow {
    int index;
    Rect area;
  };

  /// The nearest row that can be selected, from `index` on in `direction` (1 or -1); or kNone.
  int EnabledFrom(int index, int direction) const;
  bool SelectByUser(int index);
  bool Step(int direction);
  bool Choose();
  /// The whole rows that fit, going up (-1) or down (1) from a row; at least one.
  int RowsFitting(int from, int direction) const;
  void Scroll();
  void ScrollTo(int first);
  std::optional<ScrollBar> Bar() const;
  std::optional<ShownRow> RowAt(Point point) const;

  /// Shared, so that a row outlives an action that rebuilds the list.
  std::vector<std::shared_ptr<KitListItem>> items_;
  TextStyle rowStyle_;
  std::optional<int> selected_;
  int first_ = 0;
  std::optional<ScrollBar> barAtPenDown_;
  bool followSelection_ = true;
  bool wraps_ = true;
};

}  // namespace plotvista
