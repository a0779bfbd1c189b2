#include "jobs/screens/attribute_screens.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "forms/form_screen.h"

namespace plotvista {
namespace {

using Store = std::function<void(AttributeValue)>;

// A library may ask for more than a double holds or an entry field takes.
constexpr int kMostDecimals = 15;
constexpr double kLargestNumber = 1e15;

int DecimalsOf(const NumericAttributeDef& definition) { return std::clamp<int>(definition.decimals, 0, kMostDecimals); }

double Enterable(double number, double inPlaceOfNan) {
  return std::isnan(number) ? inPlaceOfNan : std::clamp(number, -kLargestNumber, kLargestNumber);
}

class AttributeMenuScreen : public TitledDialog {
 public:
  AttributeMenuScreen(const MenuAttributeDef& menu, MenuValue value, Store store)
      : TitledDialog(TextId::AttributeValueTitle), store_(std::move(store)) {
    constexpr int kHeadingHeight = 22;
    Rect area = Client().Inset(4, 0);
    area.CutBottom(4);
    Add<KitLabel>(area.CutTop(kHeadingHeight), menu.name, TextStyle{.font = FontId::BArial16});
    list_ = &Add<KitVerticalList>(area, Frame::Thin, TextStyle{.font = FontId::BArial15});
    for (const std::string& item : menu.items) list_->AddToEnd(item);
    if (value.item >= 0 && value.item < list_->Count()) list_->Select(value.item);
  }

  bool OnKey(Key key) override {
    if (key != Key::Enter) return TitledDialog::OnKey(key);
    Destroy();
    store_(MenuValue{static_cast<std::int16_t>(list_->SelectedIndex())});
    return true;
  }

 private:
  Store store_;
  KitVerticalList* list_;
};

void TypeNumber(const NumericAttributeDef& definition, NumericValue value, const Store& store) {
  const auto [lowest, highest] =
      std::minmax({Enterable(definition.minimum, -kLargestNumber), Enterable(definition.maximum, kLargestNumber)});
  const EntryFormat<double> format = NumberFormat(lowest, highest, DecimalsOf(definition));
  const double present = std::clamp(Enterable(value.value, 0), lowest, highest);
  const auto storeIfInRange = [=](const EntryPopup::Typed& typed) -> Refusal {
    const std::optional<double> number = format.Read(typed.front(), present);
    if (!number) return format.refusal;
    store(NumericValue{*number});
    return std::nullopt;
  };
  TheDesktop().Add<EntryPopup>(TextId::AttributeValueTitle, std::vector{format.build(present)}, storeIfInRange,
                               definition.name);
}

std::string TextOf(const MenuAttributeDef& menu, const AttributeValue& value) {
  return std::string(GetItemText(std::get<MenuValue>(value), menu));
}
std::string TextOf(const NumericAttributeDef& number, const AttributeValue& value) {
  return Format("%.*f", DecimalsOf(number), std::get<NumericValue>(value).value);
}
std::string TextOf(const TextAttributeDef&, const AttributeValue& value) { return std::get<TextValue>(value).text; }

void Edit(const MenuAttributeDef& menu, const AttributeValue& value, const Store& store) {
  TheDesktop().Add<AttributeMenuScreen>(menu, std::get<MenuValue>(value), store);
}
void Edit(const NumericAttributeDef& number, const AttributeValue& value, const Store& store) {
  TypeNumber(number, std::get<NumericValue>(value), store);
}
void Edit(const TextAttributeDef& text, const AttributeValue& value, const Store& store) {
  TheDesktop().Add<TextEntryPopup>(text.name, text.maximumLength, std::get<TextValue>(value).text,
                                   [store](const std::string& entered) { store(TextValue{entered}); });
}

}  // namespace

std::string FormatAttributeValue(const AttributeDef& definition, const AttributeValue& value) {
  return std::visit([&](const auto& alternative) { return TextOf(alternative, value); }, definition);
}

void EditAttributeValue(const AttributeDef& definition, const AttributeValue& value, Store store) {
  std::visit([&](const auto& alternative) { Edit(alternative, value, store); }, definition);
}

}  // namespace plotvista
