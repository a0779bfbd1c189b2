#include "jobs/screens/whole_number_popup.h"

namespace plotvista {
namespace {

constexpr int kMargin = 6;
constexpr int kLineHeight = 20;
constexpr int kFieldHeight = 28;
constexpr int kFieldWidth = 60;

}  // namespace

WholeNumberPopup::WholeNumberPopup(Rect bounds, Question question, int value, std::function<void(int)> store)
    : ListPopup(bounds, question.title),
      question_(std::move(question)),
      format_(NumberFormat(question_.lowest, question_.highest, 0)),
      store_(std::move(store)) {
  Rect area = Client().Inset(kMargin);
  Add<KitLabel>(area.CutTop(kLineHeight),
                FormatPattern("%s (%d - %d)", {Text(TextId::Range), question_.lowest, question_.highest}));
  if (question_.note) Add<KitLabel>(area.CutTop(kLineHeight), *question_.note);

  Rect row = area.CutBottom(kFieldHeight);
  field_ = &Add<SipTextField>(row.CutLeft(kFieldWidth), format_.build(value));
  row.CutLeft(kMargin);
  Add<KitLabel>(row, question_.unit);
  field_->onEditEnd = [this](bool kept) {
    if (!kept) return Destroy();
    Post([this] { Accept(); });
  };
  Post([this] { field_->PlaceInputPanel(); });
}

void WholeNumberPopup::Accept() {
  if (const std::optional<double> number = format_.parse(field_->GetText())) {
    store_(static_cast<int>(*number));
    return Destroy();
  }
  ShowMessage(FormatPattern("%s$(%d - %d)", {Text(TextId::EnterNumberInRange), question_.lowest, question_.highest}),
              question_.refusalTitle);
  if (!IsDestroyed()) field_->PlaceInputPanel();
}

}  // namespace plotvista
