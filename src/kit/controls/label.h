#pragma once

#include "kit/kit_text.h"
#include "kit/widget.h"

namespace plotvista {

/// A text, a picture, or a picture left of a text. When made focusable it shows the focus as white on blue, and a tap
/// counts as Enter.
class KitLabel : public KitWidget {
 public:
  explicit KitLabel(Rect bounds, KitText text = {}, TextStyle style = {})
      : KitWidget(bounds), text_(std::move(text)), style_(style) {}

  std::string GetText() const { return text_.Get(); }
  void SetText(KitText text) { text_ = std::move(text); }
  TextStyle& Style() { return style_; }
  void SetBitmap(Surface bitmap) { bitmap_ = std::move(bitmap); }

  void Draw(Painter& painter) override;
  TapTarget TargetAt(Point) const override { return {Bounds(), GetText()}; }
  bool OnTap(Point point) override;

 protected:
  void DrawContent(Painter& painter, Rect area, Colour textColour) const;

 private:
  KitText text_;
  TextStyle style_;
  Surface bitmap_;
};

}  // namespace plotvista
