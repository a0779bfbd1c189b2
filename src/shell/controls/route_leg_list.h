#pragma once

#include "kit/controls/vertical_list.h"

namespace plotvista {

/// A row with room for a fixed number of lines, however many its text has, and a rule below it.
struct RouteLegLabel : KitListItem {
  RouteLegLabel(KitText rowText, int rowId, int lineCount) : KitListItem(std::move(rowText), rowId), lines(lineCount) {}

  int Height() const override { return lines * (TextHeight(style.font) + 2) + 2; }

  void Draw(Painter& painter, Rect row, Colour ink) const override {
    painter.FillRect(row.CutBottom(1), theme::kRule);
    KitListItem::Draw(painter, row, ink);
  }

  int lines;
};

/// A list of equally high rows, in whose texts "$" starts a new line.
class RouteLegList : public KitVerticalList {
 public:
  RouteLegList(Rect bounds, int linesPerRow) : KitVerticalList(bounds, Frame::Thin), linesPerRow_(linesPerRow) {}

  KitListItem& AddRow(KitText text, FontId font, int id = 0) {
    KitListItem& row = Insert(Count(), std::make_unique<RouteLegLabel>(std::move(text), id, linesPerRow_));
    row.style = {.font = font, .multiline = true};
    return row;
  }

 private:
  int linesPerRow_;
};

}  // namespace plotvista
