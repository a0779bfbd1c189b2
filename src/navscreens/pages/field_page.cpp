#include "navscreens/pages/field_page.h"

#include <algorithm>

#include "base/text.h"
#include "core/fields/nav_fields.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/values/units.h"
#include "kit/desktop.h"
#include "shell/command_id.h"
#include "shell/menu/customize_popup.h"

namespace plotvista {
namespace {

constexpr int kTitleHeight = 32;
constexpr Rect kTopLeftField{2, 34, 117, 86};
constexpr Rect kTopRightField{121, 34, 237, 86};
constexpr int kRowPitch = 54;

std::string FormatTripOdometer() {
  constexpr double kHighestReading = 9999.9;
  const LengthUnit& unit = UnitsOf(ReadSettings(setting::DistanceUnit)).large;
  const double reading = GetTripStatistics().tripOdometer * unit.perMetre;
  return Format("%07.2f%c", std::clamp(reading, 0.0, kHighestReading), unit.glyph);
}

/// Numbers come right-aligned in blanks, which would push them off the middle of their field.
std::string FormatFieldValue(NavFieldKind kind) { return std::string(TrimLeft(FormatNavField(kind).value_or(""))); }

}  // namespace

FieldPage::FieldPage() : NavigationPage(ScreenKind::DataFieldPage) { SetFill(kPageBackground); }

void FieldPage::AddDestinationTitle() {
  KitTitleBar& title = AddPageTitle();
  title.Resize(Bounds().CutTop(kTitleHeight));
  title.SetFont(FontId::BArial19);
}

PageHeader& FieldPage::AddField(Setting<NavFieldKind> kind, Rect bounds) {
  PageHeader& header = Add<PageHeader>(bounds, [kind] { return FormatFieldValue(ReadSettings(kind)); });
  header.SetFieldByCode(ReadSettings(kind));
  fields_.push_back({kind, &header});
  return header;
}

void FieldPage::AddFieldColumns(std::span<const Setting<NavFieldKind>> kinds) {
  const int rows = static_cast<int>(kinds.size()) / 2;
  for (int row = 0; row < rows; ++row) {
    AddField(kinds[row], kTopLeftField.Moved({0, row * kRowPitch}));
    AddField(kinds[rows + row], kTopRightField.Moved({0, row * kRowPitch}));
  }
}

void FieldPage::AddTripOdometer(Rect bounds) {
  Add<PageHeader>(bounds, FormatTripOdometer).Caption().SetText(TextId::TripOdometer);
}

bool FieldPage::OnKey(Key key) {
  if (customizing_ && key == Key::Enter) {
    ChooseKindOfFocusedField();
  } else if (customizing_ && key == Key::Escape) {
    SetCustomizeMode(false);
  } else {
    return NavigationPage::OnKey(key);
  }
  return true;
}

bool FieldPage::OnNotice(const KitNotice& notice) {
  const CommandId* const command = notice.As<CommandId>();
  if (!command || *command != CommandId::Customize) return NavigationPage::OnNotice(notice);
  SetCustomizeMode(true);
  return true;
}

void FieldPage::ReloadFieldKinds() {
  for (const Field& field : fields_) field.header->SetFieldByCode(ReadSettings(field.kind));
}

void FieldPage::SetCustomizeMode(bool on) {
  customizing_ = on;
  for (const Field& field : fields_) field.header->SetFocusMode(on);
  if (on) fields_.front().header->Caption().TakeFocus();
}

void FieldPage::ChooseKindOfFocusedField() {
  const auto focused = std::ranges::find_if(fields_, [](const Field& field) { return field.header->HasFocus(); });
  if (focused == fields_.end()) return;
  MoveFocus(1);
  TheDesktop().Add<CustomizePopup>(focused->kind);
}

}  // namespace plotvista
