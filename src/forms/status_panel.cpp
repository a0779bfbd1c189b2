#include "forms/status_panel.h"

#include <algorithm>

namespace plotvista {
namespace {

constexpr FontId kCaptionFont = FontId::Arial11;
constexpr int kIndent = 4;
constexpr int kPadding = 2;

int HeightOf(const StatusRow& row) {
  int tallest = 0;
  for (const StatusField& field : row) tallest = std::max(tallest, TextHeight(field.font));
  return TextHeight(kCaptionFont) + tallest + 2 * kPadding;
}

Rect TopFor(Rect area, const std::vector<StatusRow>& rows) {
  int height = 0;
  for (const StatusRow& row : rows) height += HeightOf(row);
  return area.CutTop(height);
}

void DrawField(Painter& painter, Rect cell, const StatusField& field) {
  Rect inside = cell.Inset(kIndent, kPadding);
  painter.DrawText(inside.CutTop(TextHeight(kCaptionFont)), field.caption.Get(),
                   {.font = kCaptionFont, .colour = theme::kTitleBar});
  painter.DrawText(inside, field.value.Get(), {.font = field.font, .align = Align::Right});
}

}  // namespace

StatusPanel::StatusPanel(Rect area, std::vector<StatusRow> rows)
    : KitWidget(TopFor(area, rows)), rows_(std::move(rows)) {}

void StatusPanel::Draw(Painter& painter) {
  Rect area = Bounds();
  painter.FillRect(area, theme::kButton);
  for (const StatusRow& row : rows_) {
    const Rect line = area.CutTop(HeightOf(row));
    const int columns = static_cast<int>(row.size());
    for (int column = 0; column < columns; ++column) {
      const Rect cell = line.Column(column, columns);
      if (column > 0) painter.FillRect({cell.left, cell.top, cell.left, cell.bottom}, theme::kRule);
      DrawField(painter, cell, row[column]);
    }
    painter.FillRect({line.left, line.bottom, line.right, line.bottom}, theme::kRule);
  }
}

}  // namespace plotvista
