#include "forms/entry_popup.h"

namespace plotvista {
namespace {

constexpr int kMargin = 12;
constexpr int kFieldHeight = 28;

}  // namespace

EntryPopup::EntryPopup(KitText title, const std::vector<EntryField>& lines, Accept accept, std::string_view heading)
    : TitledDialog(std::move(title)), accept_(std::move(accept)) {
  Rect area = Client().Inset(kMargin, 0);
  if (!heading.empty()) {
    const TextStyle style{.font = FontId::BArial15, .multiline = true};
    const int lineCount = 1 + static_cast<int>(std::ranges::count(heading, '$'));
    area.CutTop(kMargin);
    Add<KitLabel>(area.CutTop(lineCount * TextHeight(style.font)), heading, style);
  }
  for (const EntryField& line : lines) {
    area.CutTop(kMargin);
    auto& field = Add<SipTextField>(area.CutTop(kFieldHeight), line);
    field.onEditEnd = [this, index = fields_.size()](bool kept) {
      if (!kept) return Destroy();
      // An edit also ends when the pen picks another field, which then has the say.
      Post([this, index] {
        if (fields_[index]->HasFocus()) GoOnFrom(index);
      });
    };
    fields_.push_back(&field);
  }
  Post([this] { fields_.front()->PlaceInputPanel(); });
}

void EntryPopup::GoOnFrom(std::size_t line) {
  if (line + 1 < fields_.size()) return fields_[line + 1]->PlaceInputPanel();
  Typed typed;
  for (const SipTextField* field : fields_) typed.push_back(field->ChangedText());
  const Refusal refusal = accept_(typed);
  if (!refusal) return Destroy();
  ShowMessage(*refusal, TextId::Error);
  if (!IsDestroyed()) fields_.front()->PlaceInputPanel();
}

}  // namespace plotvista
