#include "kit/controls/vertical_list.h"

#include <algorithm>
#include <cmath>

#include "kit/desktop.h"

namespace plotvista {
namespace {

constexpr int kRowMargin = 2;
constexpr int kTextIndent = 4;

std::string MeaningOf(const KitListItem& item) { return item.text.Get() + '\n' + item.detail.Get(); }

}  // namespace

int KitListItem::Height() const {
  const int lines = 1 + (style.multiline ? static_cast<int>(std::ranges::count(text.Get(), '$')) : 0);
  return std::max(lines * TextHeight(style.font), bitmap.Height()) + 2 * kRowMargin;
}

void KitListItem::Draw(Painter& painter, Rect row, Colour ink) const {
  Rect room = row.Inset(kTextIndent, 0);
  if (bitmap.Width() > 0) {
    painter.DrawSurfaceCentred(room.CutLeft(bitmap.Width()), bitmap);
    room.CutLeft(kTextIndent);
  }
  const std::string main = text.Get();
  if (const std::string value = detail.Get(); !value.empty()) {
    const int spare = std::max(room.Width() - TextWidth(main, style.font) - kTextIndent, room.Width() / 2);
    painter.DrawText(room.CutRight(std::min(TextWidth(value, style.font), spare)), value,
                     {style.font, Align::Right, ink});
    room.CutRight(kTextIndent);
  }
  painter.DrawText(room, main, {style.font, style.align, ink, style.multiline});
}

void KitSeparator::Draw(Painter& painter, Rect row, Colour) const {
  painter.FillRect(row.Centred(row.Width() - 2 * kTextIndent, 1), theme::kBorder);
}

KitVerticalList::KitVerticalList(Rect bounds, Frame frame, TextStyle rowStyle)
    : KitWidget(bounds, frame), rowStyle_(rowStyle) {
  SetFill(theme::kWindow);
  SetFocusable(true);
}

KitListItem& KitVerticalList::AddToEnd(KitText text, int id) {
  KitListItem& item = Insert(Count(), std::make_unique<KitListItem>(std::move(text), id));
  item.style = rowStyle_;
  return item;
}

KitListItem& KitVerticalList::AddToEnd(KitText text, std::function<void()> action) {
  KitListItem& item = AddToEnd(std::move(text));
  item.action = std::move(action);
  return item;
}

KitListItem& KitVerticalList::Insert(int index, std::unique_ptr<KitListItem> item) {
  assert(index >= 0 && index <= Count());
  if (selected_ && *selected_ >= index) ++*selected_;
  return **items_.insert(items_.begin() + index, std::move(item));
}

void KitVerticalList::Clear() {
  items_.clear();
  selected_.reset();
  followSelection_ = true;
}

int KitVerticalList::EnabledFrom(int index, int direction) const {
  for (; index >= 0 && index < Count(); index += direction) {
    if (items_[index]->enabled) return index;
  }
  return kNone;
}

int KitVerticalList::SelectedIndex() const { return selected_ ? *selected_ : EnabledFrom(0, 1); }

KitListItem* KitVerticalList::Selected() const { return SelectedIndex() == kNone ? nullptr : &Item(SelectedIndex()); }

std::optional<int> KitVerticalList::SelectedId() const {
  return Selected() ? std::optional(Selected()->id) : std::nullopt;
}

void KitVerticalList::Select(int index) {
  followSelection_ = true;
  if (items_.empty()) return;
  const int below = index < 0 ? kNone : EnabledFrom(index, 1);
  selected_ = below != kNone ? below : EnabledFrom(std::min(index, Count() - 1), -1);
}

bool KitVerticalList::SelectId(int id) {
  const auto found = std::ranges::find_if(items_, [id](const auto& item) { return item->enabled && item->id == id; });
  if (found != items_.end()) Select(static_cast<int>(found - items_.begin()));
  return found != items_.end();
}

bool KitVerticalList::SelectByUser(int index) {
  if (index == kNone) return false;
  const bool changed = index != SelectedIndex();
  Select(index);
  if (!changed || !onSelect) return true;
  const std::shared_ptr<KitListItem> item = items_[SelectedIndex()];
  onSelect(*item);
  return true;
}

bool KitVerticalList::Step(int direction) {
  if (SelectByUser(EnabledFrom(SelectedIndex() + direction, direction))) return true;
  return wraps_ && SelectByUser(EnabledFrom(direction > 0 ? 0 : Count() - 1, direction));
}

bool KitVerticalList::Choose() {
  if (!Selected()) return false;
  const std::shared_ptr<KitListItem> item = items_[SelectedIndex()];
  if (item->action) {
    item->action();
    return true;
  }
  if (!onChoose) return false;
  onChoose(*item);
  return true;
}

bool KitVerticalList::OnKey(Key key) {
  if (EnabledFrom(0, 1) == kNone) return false;
  const int from = std::max(SelectedIndex(), 0);
  switch (key) {
    case Key::Up: return Step(-1);
    case Key::Down: return Step(1);
    case Key::PageUp: return SelectByUser(std::max(from - RowsFitting(from, -1), 0));
    case Key::PageDown: return SelectByUser(from + RowsFitting(from, 1));
    case Key::Home: return SelectByUser(0);
    case Key::End: return SelectByUser(EnabledFrom(Count() - 1, -1));
    case Key::Enter: return Choose();
    default: return false;
  }
}

int KitVerticalList::RowsFitting(int from, int direction) const {
  int rows = 0;
  int room = Client().Height();
  for (int index = from; index >= 0 && index < Count(); index += direction, ++rows) {
    room -= items_[index]->Height();
    if (room < 0) break;
  }
  return std::max(rows, 1);
}

void KitVerticalList::Scroll() {
  if (const int selected = SelectedIndex(); followSelection_ && selected != kNone) {
    first_ = std::clamp(first_, selected + 1 - RowsFitting(selected, -1), selected);
  }
  first_ = std::max(std::min(first_, Count() - RowsFitting(Count() - 1, -1)), 0);
}

std::optional<ScrollBar> KitVerticalList::Bar() const {
  const int shown = RowsFitting(first_, 1);
  if (shown >= Count()) return std::nullopt;
  return ScrollBar{Client().CutRight(ScrollBar::kWidth), first_, shown, Count()};
}

void KitVerticalList::Draw(Painter& painter) {
  KitWidget::Draw(painter);
  Scroll();
  Rect room = Client();
  if (const std::optional<ScrollBar> bar = Bar()) {
    bar->Draw(painter);
    room.CutRight(ScrollBar::kWidth);
  }
  Painter inside = painter.Clipped(room);
  const int end = std::min(first_ + RowsFitting(first_, 1), Count());
  for (int index = first_; index < end; ++index) {
    const KitListItem& item = *items_[index];
    const Rect row = room.CutTop(std::min(item.Height(), room.Height()));
    const bool selected = index == SelectedIndex();
    const bool lit = selected && HasFocus();
    if (selected) inside.FillRect(row, lit ? theme::kFocus : theme::kSelection);
    item.Draw(inside, row, lit ? theme::kFocusText : item.enabled ? item.style.colour : theme::kFaintText);
  }
}

std::optional<KitVerticalList::ShownRow> KitVerticalList::RowAt(Point point) const {
  Rect room = Client();
  const int end = std::min(first_ + RowsFitting(first_, 1), Count());
  for (int index = first_; index < end; ++index) {
    if (const Rect row = room.CutTop(items_[index]->Height()); row.Contains(point)) return ShownRow{index, row};
  }
  return std::nullopt;
}

TapTarget KitVerticalList::TargetAt(Point point) const {
  if (const std::optional<ScrollBar> bar = Bar(); bar && bar->area.Contains(point)) return {bar->area, {}};
  const std::optional<ShownRow> row = RowAt(point);
  if (!row) return KitWidget::TargetAt(point);
  return {row->area, MeaningOf(*items_[row->index])};
}

std::string KitVerticalList::MeaningOfEnter() const { return Selected() ? MeaningOf(*Selected()) : std::string(); }

void KitVerticalList::ScrollTo(int first) {
  first_ = first;
  followSelection_ = false;
}

bool KitVerticalList::OnPenDown(Point) {
  barAtPenDown_ = Bar();
  return true;
}

bool KitVerticalList::OnSwipe(Point start, Point now) {
  const Point way = now - start;
  const bool slides = static_cast<int>(std::hypot(way.x, way.y)) > kTremble;
  if (!barAtPenDown_) return slides;
  ScrollTo(barAtPenDown_->FirstAfterSwipe(start, now));
  return slides || first_ != barAtPenDown_->first;
}

bool KitVerticalList::OnTap(Point point) {
  if (const std::optional<ScrollBar> bar = Bar(); bar && bar->area.Contains(point)) {
    ScrollTo(bar->FirstAfterTap(point));
    return true;
  }
  const std::optional<ShownRow> row = RowAt(point);
  if (!row || !items_[row->index]->enabled) return true;
  SelectByUser(row->index);
  if (HasFocus()) TheDesktop().SendKey(Key::Enter);
  return true;
}

}  // namespace plotvista
