#pragma once

#include <string>

#include "kit/kit_text.h"
#include "kit/widget.h"

namespace plotvista {

/// A filled widget that holds controls. On the desktop it is a screen or a popup: there the arrow keys that no control
/// wants move the focus through the controls, round and round.
class KitWindow : public KitWidget {
 public:
  explicit KitWindow(Rect bounds = kScreenRect, Frame frame = Frame::None);

  /// Handles messages until this window, which is on the desktop, is destroyed or the program ends. The caller may
  /// still read it then.
  void Execute();

  /// Closes this window without the user's doing. A tap or Enter that is on its way to it just then does nothing.
  void Expire();

  /// Moves the focus on by `steps` controls; backwards when negative.
  void MoveFocus(int steps);

  /// Sees each key before the control that has the focus does, and keeps it by returning true.
  virtual bool InterceptKey(Key) { return false; }
  /// The pen went down beside this window while it is in front. The windows behind never get the pen.
  virtual void OnPenOutside() {}

  bool OnKey(Key key) override;
};

/// The heading of a window. Its button, at the left, stands for the Esc key.
class KitTitleBar : public KitWidget {
 public:
  KitTitleBar(Rect bounds, KitText text, bool backButton = false, Align align = Align::Left);

  std::string GetText() const { return text_.Get(); }
  void SetText(KitText text) { text_ = std::move(text); }
  void SetFont(FontId font) { font_ = font; }

  void Draw(Painter& painter) override;
  TapTarget TargetAt(Point point) const override;
  bool OnTap(Point point) override;

 private:
  Rect ButtonArea() const;

  KitText text_;
  bool backButton_;
  Align align_;
  FontId font_ = theme::kFont;
};

/// A window that can have a title bar, above its client area.
class KitDecoratedWindow : public KitWindow {
 public:
  using KitWindow::KitWindow;

  /// Gives the window its title bar, before the controls are laid out. Later texts go through TitleBar.
  KitTitleBar& AddTitle(KitText text, bool backButton = false, Align align = Align::Left);
  /// Null when there is none.
  KitTitleBar* TitleBar() const { return title_.Get(); }

  Rect Client() const override;

 private:
  KitRef<KitTitleBar> title_;
};

/// A titled window that Esc closes.
class KitDialog : public KitDecoratedWindow {
 public:
  KitDialog(Rect bounds, KitText title, Frame frame = Frame::Thick);

  bool OnKey(Key key) override;
};

}  // namespace plotvista
