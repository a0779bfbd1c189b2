#include "jobs/screens/grid_setup_screen.h"

#include "core/text/unit_glyphs.h"
#include "jobs/screens/feature_logging_screen.h"
#include "jobs/screens/please_wait.h"

namespace plotvista {
namespace {

constexpr int kMostPointsInLine = 100;
constexpr double kFullTurn = 360;

constexpr Rect kTypeName{4, 24, 235, 50};
constexpr Rect kFirstField{116, 66, 185, 96};
constexpr int kRowPitch = 50;
constexpr Rect kOkButton{59, 279, 179, 309};

}  // namespace

GridSetupScreen::GridSetupScreen(int typeIndex)
    : JobScreen(TextId::GridSetup, TitleButton::None),
      typeIndex_(typeIndex),
      layout_(job_.container.types[typeIndex].grid),
      unit_(UnitsOf(ReadSettings(setting::DistanceUnit)).small),
      spacing_(AddRow(0, TextId::Spacing, 4, layout_.spacing * unit_.perMetre, std::string(1, unit_.glyph))),
      columns_(AddRow(1, TextId::Columns, 3, layout_.columns)),
      rows_(AddRow(2, TextId::Rows, 3, layout_.rows)),
      heading_(AddRow(3, TextId::HeadingLabel, 3, layout_.heading, std::string(1, glyph::kDegreesTrue))) {
  Add<KitLabel>(kTypeName, job_.container.types[typeIndex].name, TextStyle{.font = FontId::BArial16});
  Add<KitTextButton>(kOkButton, TextId::Ok, [this] { CreateGrid(); });
}

NumberField& GridSetupScreen::AddRow(int row, TextId caption, int digits, double value, KitText unit) {
  const Rect field = kFirstField.Moved({0, row * kRowPitch});
  Add<KitLabel>(Rect{kTypeName.left, field.top, field.left - 1, field.bottom}, caption,
                TextStyle{.font = FontId::BArial15});
  return NumberField::AddTo(*this, field, {.whole = digits}, value, std::move(unit));
}

std::optional<TextId> GridSetupScreen::StoreLayout() {
  layout_ = {.columns = static_cast<std::int16_t>(columns_.Value()),
             .rows = static_cast<std::int16_t>(rows_.Value()),
             .spacing = spacing_.Value() / unit_.perMetre,
             .heading = heading_.Value()};
  if (layout_.columns < 1 || layout_.columns > kMostPointsInLine) return TextId::EnterColumnsInRange;
  if (layout_.rows < 1 || layout_.rows > kMostPointsInLine) return TextId::EnterRowsInRange;
  if (layout_.heading > kFullTurn) return TextId::EnterHeadingInRange;
  if (!job_.grid.CanCreateGrid(typeIndex_)) return TextId::GridIsTooBig;
  return std::nullopt;
}

void GridSetupScreen::CreateGrid() {
  if (const std::optional<TextId> refusal = StoreLayout()) return ShowError(*refusal);
  if (!RequirePosition()) return;
  if (ShowPleaseWait([this] { return job_.grid.CreateGrid(typeIndex_); })) job_.logger.StartLogging();
  if (!CloseJobIfFull()) ShowCurrentFeature();
}

}  // namespace plotvista
