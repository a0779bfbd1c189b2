#include "jobs/format/attributes.h"

namespace plotvista {
namespace {

AttributeValue DefaultOf(const MenuAttributeDef& menu) { return MenuValue{menu.defaultItem}; }
AttributeValue DefaultOf(const NumericAttributeDef& number) { return NumericValue{number.defaultValue}; }
AttributeValue DefaultOf(const TextAttributeDef& text) { return TextValue{text.defaultText}; }

}  // namespace

std::string_view NameOf(const AttributeDef& definition) {
  return std::visit([](const AttributeDefBase& base) { return base.name.View(); }, definition);
}

AttributeValues DefaultValues(std::span<const AttributeDef> definitions) {
  AttributeValues values;
  for (const AttributeDef& definition : definitions) {
    values.push_back(std::visit([](const auto& alternative) { return DefaultOf(alternative); }, definition));
  }
  return values;
}

std::string_view GetItemText(MenuValue value, const MenuAttributeDef& menu) {
  return value.item >= 0 && value.item < std::ssize(menu.items) ? menu.items[value.item] : std::string_view();
}

}  // namespace plotvista
