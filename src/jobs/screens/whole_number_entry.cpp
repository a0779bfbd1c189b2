#include "jobs/screens/whole_number_entry.h"

namespace plotvista {

EntryPopup& AskForWholeNumber(KitText title, int value, int lowest, int highest, std::string_view note,
                              std::function<void(int)> store) {
  const EntryFormat<double> format = NumberFormat(lowest, highest, 0);
  const auto accept = [=](const std::vector<std::string>& texts) -> Refusal {
    const std::optional<double> number = format.parse(texts.front());
    if (!number) return FormatPattern("%s$(%d - %d)", {Text(TextId::EnterNumberInRange), lowest, highest});
    store(static_cast<int>(*number));
    return std::nullopt;
  };
  return TheDesktop().Add<EntryPopup>(std::move(title), std::vector{format.build(value)}, accept,
                                      FormatPattern("%s (%d - %d)%s", {Text(TextId::Range), lowest, highest, note}));
}

}  // namespace plotvista
