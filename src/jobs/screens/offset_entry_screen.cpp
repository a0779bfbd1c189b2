#include "jobs/screens/offset_entry_screen.h"

namespace plotvista {
namespace {

constexpr int kLeftSide = -1;
constexpr int kRightSide = 1;
constexpr double kFullTurn = 360;  ///< Degrees

constexpr Rect kFirstField{23, 50, 190, 74};
constexpr int kRowPitch = 55;
constexpr int kCaptionHeight = 20;
constexpr Rect kOkButton{69, 271, 170, 299};

}  // namespace

OffsetEntryScreen::OffsetEntryScreen()
    : JobScreen(TextId::Offset, TitleButton::Back), unit_(UnitsOf(ReadSettings(setting::DistanceUnit)).small) {
  const auto [point, line] = job_.logger.GetCurrentOffsetRecord();
  if (job_.FindTypeOf(job_.logger.GetCurrentFeature())->HasVertices()) {
    side_ = &Add<ComboBox>(AddCaption(0, TextId::Direction),
                           std::vector<ComboItem>{{TextId::Left, kLeftSide}, {TextId::Right, kRightSide}},
                           line.side == kRightSide ? kRightSide : kLeftSide);
  } else {
    bearing_ =
        &NumberField::AddTo(*this, AddCaption(0, TextId::Bearing), {.decimals = 1}, point.bearing, TextId::UnitDeg);
  }
  const std::string glyph(1, unit_.glyph);
  horizontal_ = &NumberField::AddTo(*this, AddCaption(1, TextId::HorzDistance), {.decimals = 3},
                                    (side_ ? line.horizontal : point.horizontal) * unit_.perMetre, glyph);
  vertical_ = &NumberField::AddTo(*this, AddCaption(2, TextId::VertDistance), {.decimals = 3, .sign = true},
                                  (side_ ? line.vertical : point.vertical) * unit_.perMetre, glyph);
  Add<KitTextButton>(kOkButton, TextId::Ok, [this] { Store(); });
}

Rect OffsetEntryScreen::AddCaption(int row, TextId caption) {
  const Rect field = kFirstField.Moved({0, row * kRowPitch});
  Add<KitLabel>(Rect{field.left, field.top - kCaptionHeight, Client().right, field.top - 1}, caption,
                TextStyle{.font = FontId::BArial15});
  return field;
}

void OffsetEntryScreen::Store() {
  const double horizontal = horizontal_->Value() / unit_.perMetre;
  const double vertical = vertical_->Value() / unit_.perMetre;
  if (bearing_ && bearing_->Value() > kFullTurn) return ShowError(TextId::EnterHeadingInRange);
  JobLogger::Offsets offsets = job_.logger.GetCurrentOffsetRecord();
  if (side_) {
    offsets.line = {static_cast<std::int16_t>(side_->SelectedId()), horizontal, vertical};
  } else {
    offsets.point = {bearing_->Value(), horizontal, vertical};
  }
  job_.logger.SetCurrentOffsetRecord(offsets);
  Destroy();
}

}  // namespace plotvista
