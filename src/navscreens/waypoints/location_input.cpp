#include "navscreens/waypoints/location_input.h"

#include <algorithm>

#include "shell/screens.h"

namespace plotvista {
namespace {

constexpr TextStyle kLineStyle{.font = FontId::BArial16, .align = Align::Centre};

/// The text of a UTM position does not say on which side of the equator it lies.
Hemisphere AskHemisphere(LatLon before) {
  std::array sides{Hemisphere::North, Hemisphere::South};
  if (before.latitude < 0) std::ranges::reverse(sides);
  const auto name = [](Hemisphere side) { return side == Hemisphere::North ? TextId::North : TextId::South; };
  return sides[ShowMultiLinePopup(TextId::UtmHemi, TextId::Location, {name(sides[0]), name(sides[1])})];
}

}  // namespace

LocationInput::LocationInput(Rect bounds, LatLon position, PositionDisplay display)
    : KitWidget(bounds, Frame::Thin), display_(display) {
  ShowPosition(position);
  for (std::size_t line = 0; line < fields_.size(); ++line) {
    fields_[line] = &Add<SipTextField>(LineArea(line), EntryField{}, kLineStyle);
    // Later, when the focus has settled: an edit also ends because the pen has picked another control.
    fields_[line]->onEditEnd = [this, line](bool kept) { Post([this, line, kept] { GoOnFrom(line, kept); }); };
  }
  SetEditing(false);
}

Rect LocationInput::LineArea(std::size_t line) const { return Client().Inset(1).Row(static_cast<int>(line), 2); }

void LocationInput::SetEditing(bool editing) {
  const bool hadFocus = HasFocus();
  for (SipTextField* field : fields_) field->SetVisible(editing);
  SetFocusable(!editing);
  if (editing) return;
  entry_.reset();
  if (hadFocus) TakeFocus();
}

void LocationInput::ShowPosition(LatLon position) {
  position_ = position;
  if (!entry_) system_ = ReadCoordinateSystem(display_);
}

void LocationInput::BeginEdit(std::size_t line) {
  entry_ = BuildCoordinateEntry(position_, system_);
  if (!entry_) return;
  for (std::size_t i = 0; i < fields_.size(); ++i) fields_[i]->SetText(entry_->lines[i]);
  SetEditing(true);
  fields_[line]->PlaceInputPanel();
}

void LocationInput::GoOnFrom(std::size_t line, bool kept) {
  if (!entry_) return;
  if (!kept) return SetEditing(false);
  if (fields_[1 - line]->HasFocus()) return fields_[1 - line]->PlaceInputPanel();
  if (line == 0 && HasFocus()) return fields_.back()->PlaceInputPanel();

  const std::optional<LatLon> typed = ReadEntry();
  if (IsDestroyed()) return;
  if (!typed) {
    ShowError(TextId::InvalidCoordinateEntry);
    if (!IsDestroyed()) fields_.front()->PlaceInputPanel();
    return;
  }
  position_ = *typed;
  SetEditing(false);
  if (onEntered) onEntered();
}

std::optional<LatLon> LocationInput::ReadEntry() {
  if (!fields_[0]->HasChanged() && !fields_[1]->HasChanged()) return position_;
  if (system_.format == CoordinateFormat::Utm) {
    system_.utmHemisphere = AskHemisphere(entry_->position);
    if (!HasFocus()) Post([this] { RepeatTap(); });
  }
  return entry_->Read({fields_[0]->ChangedText(), fields_[1]->ChangedText()}, system_);
}

/// The tap on another control that ended the entry has been lost to the question.
void LocationInput::RepeatTap() {
  if (Parent()->HasFocus()) TheDesktop().SendKey(Key::Enter);
}

void LocationInput::Draw(Painter& painter) {
  KitWidget::Draw(painter);
  if (entry_) return;
  TextStyle style = kLineStyle;
  if (HasFocus()) {
    painter.FillRect(Client(), theme::kFocus);
    style.colour = theme::kFocusText;
  }
  const PositionLines lines = FormatPosition(position_, system_).value_or(PositionLines{});
  for (std::size_t line = 0; line < lines.size(); ++line) painter.DrawText(LineArea(line), lines[line], style);
}

bool LocationInput::OnKey(Key key) {
  if (key == Key::Enter) BeginEdit(0);
  return key == Key::Enter;
}

bool LocationInput::OnTap(Point point) {
  if (!entry_) BeginEdit(point.y < LineArea(1).top ? 0 : 1);
  return true;
}

}  // namespace plotvista
