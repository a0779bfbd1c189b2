#pragma once

#include <any>
#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "kit/drawing/painter.h"
#include "kit/input/key.h"
#include "kit/theme.h"

namespace plotvista {

class KitWidget;

enum class Frame { None, Thin, Thick };

/// A message of the program's own: a value of any type, by which the receiver knows it.
class KitNotice {
 public:
  explicit KitNotice(std::any value) : value_(std::move(value)) {}

  /// `if (const auto* command = notice.As<RouteCommand>()) ...`
  template <typename T>
  const T* As() const {
    return std::any_cast<T>(&value_);
  }

 private:
  std::any value_;
};

/// A finger is never quite still: a tap may slide by so many pixels.
inline constexpr int kTremble = 7;

/// What a tap at some point of a widget would do.
struct TapTarget {
  Rect area;            ///< the part of the widget on which the pen has to go down and up
  std::string meaning;  ///< changes when a tap there comes to do something else
};

/// A node of the window tree. It owns its children, and its bounds are screen coordinates.
///
/// The whole screen is drawn afresh after each message, so a handler only changes state and Draw only shows it. All of
/// this is for the GUI thread.
class KitWidget {
 public:
  explicit KitWidget(Rect bounds, Frame frame = Frame::None) : bounds_(bounds), frame_(frame) {}
  virtual ~KitWidget();
  KitWidget(const KitWidget&) = delete;
  KitWidget& operator=(const KitWidget&) = delete;

  /// Makes a child, in front of the others and after them in the order of the focus.
  template <typename T, typename... Arguments>
  T& Add(Arguments&&... arguments) {
    return Add(std::make_unique<T>(std::forward<Arguments>(arguments)...));
  }
  template <typename T>
  T& Add(std::unique_ptr<T> child) {
    T& added = *child;
    Adopt(std::move(child));
    return added;
  }

  /// Takes the widget off the screen at once and ends its messages and timers. Its memory stays until every running
  /// handler has returned, modal loops included, so it may go on using itself. A second call does nothing.
  void Destroy();
  bool IsDestroyed() const { return destroyed_; }
  void DestroyChildren();

  KitWidget* Parent() const { return parent_; }
  /// From back to front.
  std::vector<KitWidget*> Children() const;

  Rect Bounds() const { return bounds_; }
  /// The part that is free for content.
  virtual Rect Client() const;
  /// The children move along with the top left corner.
  void Resize(Rect bounds);

  void SetFrame(Frame frame) { frame_ = frame; }
  /// Without a fill the parent shows through.
  void SetFill(std::optional<Colour> fill) { fill_ = fill; }
  /// For a child that is meant to hide its siblings, such as a list that drops down.
  void SetFloating() { floating_ = true; }

  bool IsVisible() const { return visible_; }
  void SetVisible(bool visible) { visible_ = visible; }
  /// A disabled widget takes neither the focus nor the pen.
  bool IsEnabled() const { return enabled_; }
  void SetEnabled(bool enabled) { enabled_ = enabled; }

  void SetFocusable(bool focusable) { focusable_ = focusable; }
  bool CanTakeFocus() const { return focusable_ && IsUsable(); }
  /// Becomes the focus of its window. While no widget that can take it has done so, the first that can has it.
  void TakeFocus();
  /// Whether keys reach this widget: it is the focus of the front window, or above that in the tree.
  bool HasFocus() const;
  /// Whether the pen is down on it.
  bool IsPressed() const;
  /// For a widget whose parts do different things. Usually it is all one.
  virtual TapTarget TargetAt(Point) const { return {bounds_, {}}; }
  /// Changes when Enter comes to do something else.
  virtual std::string MeaningOfEnter() const { return TargetAt(bounds_.Centre()).meaning; }

  /// These run after the messages that are already waiting, unless the widget is destroyed first.
  void Post(std::function<void()> call);
  void PostNotice(std::any notice);
  /// The delay is rounded up to whole ticks.
  void SetTimer(std::chrono::milliseconds delay, std::function<void()> call);

  /// Offers a key to this widget and then to those above it, until one returns true.
  bool SendKey(Key key);

  /// Paints the fill and the frame. The painter is confined to the bounds; the children are painted afterwards.
  virtual void Draw(Painter& painter);

  // A handler that returns false passes the message on to the parent.

  virtual bool OnKey(Key) { return false; }
  virtual bool OnPenDown(Point) { return false; }
  /// The pen was lifted on the target on which it went down, at this point.
  virtual bool OnTap(Point) { return false; }
  /// The pen, still down, has moved from where it went down. To return true is to follow it: then no tap comes of it.
  virtual bool OnSwipe(Point /*start*/, Point /*now*/) { return false; }
  virtual bool OnNotice(const KitNotice&) { return false; }
  /// Every 700 ms while the window can be seen, also behind a menu or a message: takes in what has changed of what is
  /// shown. It opens and closes no window, and moves no focus.
  virtual void OnRenew() {}
  /// After that, for the front window and everything in it.
  virtual void OnRefresh() {}
  /// After the handler that changed HasFocus has returned. A destroyed widget is not told.
  virtual void OnFocusGained() {}
  virtual void OnFocusLost() {}
  /// At the moment of Destroy, of the widget or of one above it: the destructor may run much later.
  virtual void OnDestroy() {}

 protected:
  /// Appends the usable widgets below this one that can take the focus, in the order of their adding.
  void CollectFocusable(std::vector<KitWidget*>& found) const;

 private:
  friend class KitDesktop;
  friend class KitWindow;
  template <typename>
  friend class KitRef;

  void Adopt(std::unique_ptr<KitWidget> child);
  void MarkDestroyed();
  bool IsUsable() const { return visible_ && enabled_ && !destroyed_ && (!parent_ || parent_->IsUsable()); }
  KitWidget& FocusWithin();
  /// The foremost visible widget at the point: this one if no child is.
  KitWidget& WidgetAt(Point point);
  void DrawTree(const Painter& outer);
  /// Calls a handler of this widget and of those below it.
  void TellTree(void (KitWidget::*handler)());

  KitWidget* parent_ = nullptr;
  std::vector<std::unique_ptr<KitWidget>> children_;
  Rect bounds_;
  Frame frame_;
  std::optional<Colour> fill_;
  bool visible_ = true;
  bool enabled_ = true;
  bool focusable_ = false;
  bool floating_ = false;
  bool destroyed_ = false;
  /// Null once the widget is destroyed; each KitRef shares it.
  std::shared_ptr<KitWidget*> self_ = std::make_shared<KitWidget*>(this);
  /// The `self_` of the widget below this one that last took the focus.
  std::shared_ptr<KitWidget*> focus_;
};

/// A pointer to a widget that turns null when the widget is destroyed: for a callback that may outlive its screen.
template <typename T>
class KitRef {
 public:
  KitRef() = default;
  KitRef(T& widget) : self_(static_cast<KitWidget&>(widget).self_) {}

  T* Get() const { return self_ ? static_cast<T*>(*self_) : nullptr; }
  T* operator->() const { return Get(); }
  explicit operator bool() const { return Get() != nullptr; }
  bool operator==(const KitRef& other) const { return self_ == other.self_; }

 private:
  std::shared_ptr<KitWidget*> self_;
};

}  // namespace plotvista
