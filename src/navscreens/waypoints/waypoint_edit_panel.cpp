#include "navscreens/waypoints/waypoint_edit_panel.h"

#include "base/text.h"
#include "core/coords/coordinate_system.h"
#include "core/store/waypoint_store.h"
#include "core/values/lengths.h"
#include "navscreens/waypoints/edit_text_field.h"
#include "navscreens/waypoints/icon_picker.h"
#include "navscreens/waypoints/location_input.h"

namespace plotvista {
namespace {

constexpr Rect kIconArea{9, 44, 62, 74};
constexpr Rect kNameArea{72, 44, 230, 74};
constexpr Rect kLocationArea{9, 98, 230, 152};
constexpr Rect kElevationArea{9, 176, 230, 206};
constexpr Rect kMessageArea{9, 230, 230, 274};
constexpr Rect kLeftButton{9, 284, 115, 314};
constexpr Rect kRightButton{123, 284, 230, 314};
constexpr TextStyle kValueStyle{.font = FontId::BArial16, .align = Align::Centre};

}  // namespace

WaypointEditPanel::WaypointEditPanel(KitText title, const PendingWaypoint& waypoint, TextId secondButton)
    : TitledDialog(std::move(title)), waypoint_(waypoint), opened_(waypoint) {
  AddCaption(TextId::Icon, kIconArea);
  AddCaption(TextId::Name, kNameArea);
  AddCaption(TextId::Location, kLocationArea);
  AddCaption(TextId::Elevation, kElevationArea);
  AddCaption(TextId::Message, kMessageArea);
  AddFields();
  save_ = &Add<KitTextButton>(kLeftButton, TextId::Save, [this] { SaveWaypoint(); });
  second_ = &Add<KitTextButton>(kRightButton, secondButton, [this] { OnSecondButton(); });
  save_->TakeFocus();
}

void WaypointEditPanel::AddCaption(TextId text, Rect field) {
  Add<KitLabel>(Rect{field.left - 2, field.top - 18, field.right, field.top - 1}, text,
                TextStyle{.font = theme::kBodyFont});
}

void WaypointEditPanel::AddFields() {
  icon_ = &Add<WaypointIconButton>(kIconArea, waypoint_.icon, [this] {
    TheDesktop().Add<WaypointIconPicker>(waypoint_.icon, [this](int icon) {
      waypoint_.icon = icon;
      icon_->SetIcon(icon);
      name_->TakeFocus();
    });
  });

  name_ = &Add<KitLabel>(
      kNameArea, [this] { return waypoint_.name; }, kValueStyle);
  name_->SetFrame(Frame::Thin);
  name_->SetFocusable(true);

  location_ = &Add<LocationInput>(kLocationArea, LatLon(), PositionDisplay::Primary);
  location_->onEntered = [this] {
    MoveTo({location_->Position(), ShownPosition().height});
    if (location_->HasFocus()) elevation_->TakeFocus();
  };

  elevation_ = &Add<SipTextField>(kElevationArea, EntryField{}, kValueStyle);
  elevation_->onEditEnd = [this](bool kept) {
    if (kept) TakeElevation();
  };

  message_ = &Add<EditTextField>(kMessageArea, [this] {
    return waypoint_.message.empty() ? Text(TextId::CreateMessage) : waypoint_.message.View();
  });
  message_->SetFocusable(true);
}

std::optional<int> WaypointEditPanel::StoreWaypoint() {
  // Written anew, a found place would lose its long name, and what a host has corrected meanwhile would be undone.
  const bool isStored = waypoint_.slot && GetWaypointName(*waypoint_.slot) == std::optional(waypoint_.storedName);
  if (isStored && !HasChanged()) return waypoint_.slot;
  const std::optional<int> slot = waypoint_.Store();
  if (slot) waypoint_ = opened_ = PendingWaypoint::FromSlot(*slot).value_or(waypoint_);
  return slot;
}

std::optional<int> WaypointEditPanel::SaveWaypoint() {
  const std::optional<int> slot = StoreWaypoint();
  if (slot) Destroy();
  return slot;
}

bool WaypointEditPanel::OnKey(Key key) {
  if (key == Key::Enter && name_->HasFocus()) {
    EditName();
  } else if (key == Key::Enter && message_->HasFocus()) {
    EditMessage();
  } else {
    return MoveFocusByArrow(key) || TitledDialog::OnKey(key);
  }
  return true;
}

/// Up and Down go through the fields, where the buttons count as one. Left and Right stay within a line.
bool WaypointEditPanel::MoveFocusByArrow(Key key) {
  const bool onButton = save_->HasFocus() || second_->HasFocus();
  KitWidget* next = nullptr;
  if (key == Key::Left || key == Key::Right) {
    if (icon_->HasFocus()) next = name_;
    if (name_->HasFocus()) next = icon_;
    if (onButton) next = save_->HasFocus() ? second_ : save_;
  } else if (key == Key::Down && onButton) {
    next = icon_;
  } else if (key == Key::Up && onButton) {
    next = message_;
  } else if (key == Key::Up && icon_->HasFocus()) {
    next = save_;
  } else {
    return false;
  }
  if (next) next->TakeFocus();
  return true;
}

void WaypointEditPanel::EditName() {
  TheDesktop().Add<TextEntryPopup>(TextId::Name, WaypointName::kCapacity, waypoint_.name,
                                   [this](const std::string& text) {
                                     if (!Trim(text).empty()) waypoint_.name = TrimRight(text);
                                     location_->TakeFocus();
                                   });
}

void WaypointEditPanel::EditMessage() {
  TheDesktop().Add<TextEntryPopup>(TextId::Message, WaypointLongName::kCapacity, waypoint_.message,
                                   [this](const std::string& text) {
                                     waypoint_.message = TrimRight(text);
                                     save_->TakeFocus();
                                   });
}

void WaypointEditPanel::TakeElevation() {
  const GeodeticPosition shown = ShownPosition();
  const std::optional<float> height =
      elevation_->HasChanged() ? ParseAltitudeEntry(elevation_->GetText()) : shown.height;
  if (height) MoveTo({shown.latLon, *height});
  elevation_->SetText(BuildAltitudeEntry(height.value_or(shown.height)));
  if (!height) return Post([] { ShowError(TextId::InvalidElevationEntry); });
  if (elevation_->HasFocus()) message_->TakeFocus();
}

/// On the display's datum. A height that is not known stays 0 there, and back.
GeodeticPosition WaypointEditPanel::ShownPosition() const {
  GeodeticPosition shown = ToDisplayDatum(waypoint_.position);
  if (!IsKnownAltitude(waypoint_.position.height)) shown.height = 0;
  return shown;
}

/// What was not edited stays as it is: the way to the display's datum and back would round it.
void WaypointEditPanel::MoveTo(const GeodeticPosition& shown) {
  if (shown == ShownPosition()) return;
  waypoint_.position = FromDisplayDatum(shown);
  if (!IsKnownAltitude(shown.height)) waypoint_.position.height = 0;
}

/// The way through "View" also leads to the choice of other units, formats and datums.
void WaypointEditPanel::OnFocusGained() {
  const GeodeticPosition shown = ShownPosition();
  location_->ShowPosition(shown.latLon);
  if (!elevation_->IsEditing()) elevation_->SetText(BuildAltitudeEntry(shown.height));
}

}  // namespace plotvista
