#include "navscreens/pages/position_pages.h"

#include <utility>

#include "core/store/settings.h"
#include "shell/screens/message_boxes.h"
#include "shell/shell.h"

namespace plotvista {

/// Centred lines that share the height of a white box.
class TextPanel : public KitWidget {
 public:
  struct Line {
    std::string text;
    FontId font = FontId::BArial16;
  };

  explicit TextPanel(Rect bounds) : KitWidget(bounds, Frame::Thin) { SetFill(theme::kWindow); }

  void SetLines(std::vector<Line> lines) { lines_ = std::move(lines); }

  void Draw(Painter& painter) override {
    KitWidget::Draw(painter);
    const Rect room = Client().Inset(1, 3);
    const int count = static_cast<int>(lines_.size());
    for (int row = 0; row < count; ++row) {
      const Line& line = lines_[row];
      // In a full panel the rows are lower than the font, whose empty top and bottom may then overlap.
      const Rect box = room.Row(row, count).Centred(room.Width(), TextHeight(line.font));
      painter.DrawText(box, line.text, {line.font, Align::Centre, colour::Blue});
    }
  }

 private:
  std::vector<Line> lines_;
};

namespace {

using Lines = std::vector<TextPanel::Line>;

constexpr Rect kPositionArea{2, 2, 237, 82};
constexpr Rect kStatusArea{2, 84, 237, 206};
constexpr Rect kLeftField{2, 208, 117, 261};
constexpr Rect kRightField{121, 208, 237, 261};
constexpr Rect kOdometerArea{2, 263, 237, 317};

constexpr Rect kPrimaryArea{2, 2, 237, 226};
constexpr Rect kSecondaryArea{2, 230, 237, 317};

Lines CoordinatesAbove(const ShownPosition& position, const std::string& third) {
  return {{position.lines[0], FontId::BArial19}, {position.lines[1], FontId::BArial19}, {third}};
}

Lines WithStatusLines(Lines lines) {
  for (std::string& text : FormatStatusLines()) lines.push_back({std::move(text)});
  return lines;
}

bool IsSideways(Key key) { return key == Key::Left || key == Key::Right; }

/// Puts the twin in the place of `page`, on the screen and in the page cycle.
void SwitchToTwin(NavigationPage& page, PageId twin, PageBit twinBit) {
  Flags<PageBit> mask = ReadSettings(setting::PageMask);
  mask.Clear({PageBit::Position, PageBit::SecondaryPosition});
  mask.Set(twinBit);
  WriteSettings(setting::PageMask, mask);
  WriteSettings(setting::CurrentPage, twin);
  page.Destroy();
  TheShell().OpenPage(twin);
}

}  // namespace

void PositionTip::ShowPositionTip() {
  if (!std::exchange(positionTipPending_, false) || !ReadSettings(setting::ShowMapTips)) return;
  const int choice = ShowMultiLinePopup(TextId::SecondaryCoordHint, TextId::Tips, {TextId::Ok, TextId::DontShowAgain});
  WriteSettings(setting::ShowMapTips, choice == 0);
}

PositionPage::PositionPage(std::shared_ptr<PositionTip> tip)
    : tip_(std::move(tip)), positionPanel_(Add<TextPanel>(kPositionArea)), statusPanel_(Add<TextPanel>(kStatusArea)) {
  AddField(setting::PositionPageFields[0], kLeftField);
  AddField(setting::PositionPageFields[1], kRightField);
  AddTripOdometer(kOdometerArea);
  ReadStores();
}

bool PositionPage::OnKey(Key key) {
  if (!IsSideways(key) || IsCustomizing()) return FieldPage::OnKey(key);
  SwitchToTwin(*this, PageId::SecondaryPosition, PageBit::SecondaryPosition);
  return true;
}

void PositionPage::OnFocusGained() {
  FieldPage::OnFocusGained();
  ReadStores();
}

void PositionPage::ReadStores() {
  EndStaleAveraging();
  position_.Update(PositionDisplay::Primary);
  positionPanel_.SetLines(CoordinatesAbove(position_, position_.altitude));
  statusPanel_.SetLines(WithStatusLines({}));
}

SecondaryPositionPage::SecondaryPositionPage()
    : NavigationPage(ScreenKind::SecondaryPositionPage),
      primaryPanel_(Add<TextPanel>(kPrimaryArea)),
      secondaryPanel_(Add<TextPanel>(kSecondaryArea)) {
  SetFill(kPageBackground);
  ReadStores();
}

bool SecondaryPositionPage::OnKey(Key key) {
  if (!IsSideways(key)) return NavigationPage::OnKey(key);
  SwitchToTwin(*this, PageId::Position, PageBit::Position);
  return true;
}

void SecondaryPositionPage::ReadStores() {
  EndStaleAveraging();
  primary_.Update(PositionDisplay::Primary);
  Lines lines = WithStatusLines(CoordinatesAbove(primary_, primary_.altitude));
  lines.push_back({primary_.system});
  primaryPanel_.SetLines(std::move(lines));

  secondary_.Update(PositionDisplay::Secondary);
  secondaryPanel_.SetLines(CoordinatesAbove(secondary_, secondary_.system));
}

}  // namespace plotvista
