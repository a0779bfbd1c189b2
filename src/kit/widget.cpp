#include "kit/widget.h"

#include <algorithm>
#include <ranges>

#include "kit/desktop.h"

namespace plotvista {
namespace {

int FrameWidth(Frame frame) { return frame == Frame::None ? 0 : frame == Frame::Thin ? 1 : 2; }

auto Find(std::vector<std::unique_ptr<KitWidget>>& children, const KitWidget* child) {
  return std::ranges::find(children, child, &std::unique_ptr<KitWidget>::get);
}

}  // namespace

KitWidget::~KitWidget() { *self_ = nullptr; }

void KitWidget::Adopt(std::unique_ptr<KitWidget> child) {
  if (child->destroyed_ || destroyed_) {  // A screen may close itself in its constructor.
    child->MarkDestroyed();
    return TheDesktop().Retire(std::move(child));
  }
  child->parent_ = this;
  children_.push_back(std::move(child));
  // The focus may have been chosen while the child was being built.
  if (const auto& wish = children_.back()->focus_; wish && *wish && !focus_) focus_ = wish;
  TheDesktop().Invalidate();
}

void KitWidget::Destroy() {
  if (destroyed_) return;
  if (KitWidget* const parent = std::exchange(parent_, nullptr)) {
    const auto place = Find(parent->children_, this);
    TheDesktop().Retire(std::move(*place));
    parent->children_.erase(place);
  }
  MarkDestroyed();
}

void KitWidget::MarkDestroyed() {
  if (std::exchange(destroyed_, true)) return;
  *self_ = nullptr;
  OnDestroy();
  for (KitWidget* child : Children()) child->MarkDestroyed();
}

void KitWidget::DestroyChildren() {
  for (KitWidget* child : Children()) child->Destroy();
}

std::vector<KitWidget*> KitWidget::Children() const {
  std::vector<KitWidget*> children;
  for (const auto& child : children_) children.push_back(child.get());
  return children;
}

Rect KitWidget::Client() const { return bounds_.Inset(FrameWidth(frame_)); }

void KitWidget::Resize(Rect bounds) {
  const Point shift = bounds.TopLeft() - bounds_.TopLeft();
  bounds_ = bounds;
  for (const auto& child : children_) child->Resize(child->bounds_.Moved(shift));
}

void KitWidget::TakeFocus() {
  for (KitWidget* widget = this; widget; widget = widget->parent_) widget->focus_ = self_;
}

KitWidget& KitWidget::FocusWithin() {
  if (focus_ && *focus_ && (*focus_)->CanTakeFocus()) return **focus_;
  std::vector<KitWidget*> candidates;
  CollectFocusable(candidates);
  return candidates.empty() ? *this : *candidates.front();
}

void KitWidget::CollectFocusable(std::vector<KitWidget*>& found) const {
  for (const auto& child : children_) {
    if (child->CanTakeFocus()) found.push_back(child.get());
    child->CollectFocusable(found);
  }
}

bool KitWidget::HasFocus() const {
  const KitWidget* widget = TheDesktop().Focus();
  while (widget && widget != this) widget = widget->parent_;
  return widget != nullptr;
}

bool KitWidget::IsPressed() const { return TheDesktop().pressed_.Get() == this; }

void KitWidget::Post(std::function<void()> call) { TheDesktop().TheMessageQueue().Push({std::move(call), *this}); }

void KitWidget::PostNotice(std::any notice) {
  TheDesktop().TheMessageQueue().Push({KitNotice(std::move(notice)), *this});
}

void KitWidget::SetTimer(std::chrono::milliseconds delay, std::function<void()> call) {
  TheDesktop().TheMessageQueue().PushAfter(delay, {std::move(call), *this});
}

bool KitWidget::SendKey(Key key) { return OnKey(key) || (parent_ && !destroyed_ && parent_->SendKey(key)); }

KitWidget& KitWidget::WidgetAt(Point point) {
  for (const auto& child : children_ | std::views::reverse) {
    if (child->visible_ && child->bounds_.Contains(point)) return child->WidgetAt(point);
  }
  return *this;
}

void KitWidget::Draw(Painter& painter) {
  if (fill_) painter.FillRect(bounds_, *fill_);
  painter.DrawRect(bounds_, {frame_ == Frame::Thick ? theme::kTitleBar : theme::kBorder, FrameWidth(frame_)});
}

void KitWidget::DrawTree(const Painter& outer) {
  if (!visible_ || destroyed_) return;
  const Painter inner = outer.Clipped(bounds_);
  Painter own = inner;
  if (floating_) own.Cover(bounds_);
  Draw(own);
  for (KitWidget* child : Children()) child->DrawTree(inner);
}

void KitWidget::TellTree(void (KitWidget::*handler)()) {
  if (destroyed_) return;
  (this->*handler)();
  for (KitWidget* child : Children()) child->TellTree(handler);
}

}  // namespace plotvista
