#include "navscreens/waypoints/icon_picker.h"

#include <algorithm>

#include "core/store/waypoint_icons.h"
#include "mapview/art/icon_pictures.h"

namespace plotvista {
namespace {

constexpr int kColumns = 6;
constexpr int kRows = kWaypointIconCount / kColumns;
constexpr Rect kNameArea{9, 26, 230, 56};
constexpr Rect kGridArea{6, 62, 233, 313};

}  // namespace

WaypointIconButton::WaypointIconButton(Rect bounds, int icon, std::function<void()> action)
    : KitTextButton(bounds, {}, std::move(action)) {
  SetIcon(icon);
}

void WaypointIconButton::SetIcon(int icon) { picture_ = GetWaypointIconImage(icon); }

void WaypointIconButton::Draw(Painter& painter) {
  constexpr int kFocusRing = 4;
  KitTextButton::Draw(painter);
  painter.FillRoundedRect(Bounds().Inset(HasFocus() ? kFocusRing : 1), theme::kCornerRadius - 1, theme::kWindow);
  painter.DrawSurfaceCentred(Bounds(), picture_);
}

WaypointIconPicker::WaypointIconPicker(int currentIcon, const std::function<void(int)>& onChoose)
    : TitledDialog(TextId::Icon) {
  Add<KitLabel>(
      kNameArea, [this] { return GetWaypointIconName(Selection()); },
      TextStyle{.font = FontId::BArial16, .align = Align::Centre});
  for (int icon = 0; icon < kWaypointIconCount; ++icon) {
    const Rect cell = kGridArea.Row(icon / kColumns, kRows).Column(icon % kColumns, kColumns).Inset(2);
    buttons_.push_back(&Add<WaypointIconButton>(cell, icon, [this, icon, onChoose] {
      Destroy();
      onChoose(icon);
    }));
  }
  buttons_[std::clamp(currentIcon, 0, kWaypointIconCount - 1)]->TakeFocus();
}

int WaypointIconPicker::Selection() const {
  return static_cast<int>(std::ranges::find_if(buttons_, &KitWidget::HasFocus) - buttons_.begin());
}

bool WaypointIconPicker::OnKey(Key key) {
  if (key != Key::Up && key != Key::Down) return TitledDialog::OnKey(key);
  MoveFocus(key == Key::Up ? -kColumns : kColumns);
  return true;
}

}  // namespace plotvista
