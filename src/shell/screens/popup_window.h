#pragma once

#include <functional>
#include <optional>

#include "kit/controls/vertical_list.h"
#include "kit/window.h"

namespace plotvista {

/// Whether a title bar has the button that stands for Esc.
enum class TitleButton { None, Back };

/// The keys that end a box or a modal list without a choice.
constexpr bool IsCancelKey(Key key) { return key == Key::Escape || key == Key::Power || IsFunctionKey(key); }

/// The base of every screen but the navigation pages. Esc closes it; a function key closes it and then acts on the
/// screen below.
class PopupWindow : public KitDecoratedWindow {
 public:
  using KitDecoratedWindow::KitDecoratedWindow;

  /// After Esc has closed it.
  std::function<void()> onCancel;

  bool OnKey(Key key) override;
};

/// A popup over the whole screen.
class TitledDialog : public PopupWindow {
 public:
  TitledDialog() = default;
  explicit TitledDialog(KitText title, TitleButton button = TitleButton::Back);

  Rect Client() const override;
};

/// The base of the map search's lists.
using SearchListDialog = TitledDialog;

/// A framed popup, most often around a list.
class ListPopup : public PopupWindow {
 public:
  explicit ListPopup(Rect bounds) : PopupWindow(bounds, Frame::Thick) {}
  ListPopup(Rect bounds, KitText title, TitleButton button = TitleButton::Back);

  /// An empty list that fills the client area.
  KitVerticalList& AddList(TextStyle rowStyle = {}) { return Add<KitVerticalList>(Client(), Frame::None, rowStyle); }

  /// For a menu: it then ends as soon as another window comes in front, or the pen goes down beside it.
  void CloseOnDeactivate() { closeOnDeactivate_ = true; }

  void OnFocusLost() override;
  void OnPenOutside() override;

 private:
  bool closeOnDeactivate_ = false;
};

}  // namespace plotvista
