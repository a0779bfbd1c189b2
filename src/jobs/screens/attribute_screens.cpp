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

}  // namespace

std::string FormatAttributeValue(const AttributeDef& definition, const AttributeValue& value) {
  if (const auto* menu = std::get_if<MenuAttributeDef>(&definition)) {
    return std::string(GetItemText(std::get<MenuValue>(value), *menu));
  }
  if (const auto* numeric = std::get_if<NumericAttributeDef>(&definition)) {
    return Format("%.*f", DecimalsOf(*numeric), std::get<NumericValue>(value).value);
  }
  return std::get<TextValue>(value).text;
}

void EditAttributeValue(const AttributeDef& definition, const AttributeValue& value, Store store) {
  if (const auto* menu = std::get_if<MenuAttributeDef>(&definition)) {
    TheDesktop().Add<AttributeMenuScreen>(*menu, std::get<MenuValue>(value), std::move(store));
  } else if (const auto* numeric = std::get_if<NumericAttributeDef>(&definition)) {
    TypeNumber(*numeric, std::get<NumericValue>(value), store);
  } else {
    const auto& text = std::get<TextAttributeDef>(definition);
    TheDesktop().Add<TextEntryPopup>(text.name, text.maximumLength, std::get<TextValue>(value).text,
                                     [store](const std::string& entered) { store(TextValue{entered}); });
  }
}

}  // namespace plotvista
