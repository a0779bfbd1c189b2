#include "kit/system_message.h"

#include <algorithm>
#include <iostream>

#include "base/code_page.h"
#include "kit/controls/button.h"
#include "kit/controls/label.h"
#include "kit/desktop.h"

namespace plotvista {
namespace {

class SystemMessageBox final : public KitDialog {
 public:
  SystemMessageBox(std::string_view text, std::string_view caption)
      : KitDialog(kScreenRect.Centred(216, 176), caption) {
    Rect room = Client().Inset(8);
    Add<KitTextButton>(room.CutBottom(24).Centred(80, 24), "OK", [this] { Destroy(); });
    icon_ = room.CutLeft(36);
    Add<KitLabel>(room, text, TextStyle{.font = theme::kBodyFont, .multiline = true});
  }

  void Draw(Painter& painter) override {
    KitDialog::Draw(painter);
    const Point centre = icon_.Centre() - Point{3, 0};
    painter.FillCircle(centre, 13, colour::DarkRed);
    for (const Point arm : {Point{5, 5}, Point{5, -5}})
      painter.DrawLine(centre - arm, centre + arm, {colour::White, 2});
  }

 private:
  Rect icon_;
};

}  // namespace

void ShowSystemMessage(std::string_view text, std::string_view caption) {
  std::string line = Windows1252ToUtf8(text);
  std::ranges::replace(line, '$', ' ');
  std::cerr << Windows1252ToUtf8(caption) << ": " << line << '\n';
  if (KitDesktop::Exists() && TheDesktop().HasUser()) TheDesktop().Add<SystemMessageBox>(text, caption).Execute();
}

}  // namespace plotvista
