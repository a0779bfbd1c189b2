#include "forms/choice_list.h"

namespace plotvista {

Options InOrder(std::initializer_list<KitText> texts) {
  Options options;
  for (const KitText& text : texts) options.emplace_back(text, options.size());
  return options;
}

Options Numbers(std::span<const int> values) {
  Options options;
  for (const int value : values) options.emplace_back(std::to_string(value), value);
  return options;
}

ChoiceList::ChoiceList(KitText title, const Options& options, int currentId, std::function<void(int)> onChoose)
    : TitledDialog(std::move(title)) {
  auto& list = Add<KitVerticalList>(Client(), Frame::None, TextStyle{.font = FontId::BArial15});
  for (const Option& option : options) list.AddToEnd(option.text, option.id);
  if (!list.SelectId(currentId)) list.Select(KitVerticalList::kNone);
  list.onChoose = [this, onChoose = std::move(onChoose)](const KitListItem& item) {
    Destroy();
    onChoose(item.id);
  };
}

}  // namespace plotvista
