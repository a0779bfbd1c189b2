#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <variant>
#include <vector>

#include "jobs/format/job_records.h"

namespace plotvista {

/// A value has the same alternative as its definition.
using AttributeDef = std::variant<MenuAttributeDef, NumericAttributeDef, TextAttributeDef>;
using AttributeValue = std::variant<MenuValue, NumericValue, TextValue>;
using AttributeValues = std::vector<AttributeValue>;

std::string_view NameOf(const AttributeDef& definition);

/// One value for each definition.
AttributeValues DefaultValues(std::span<const AttributeDef> definitions);

/// Empty when no item is chosen, or one that the menu does not have.
std::string_view GetItemText(MenuValue value, const MenuAttributeDef& menu);

/// A definition or value as a record.
template <typename... Alternatives>
JobRecord ToRecord(const std::variant<Alternatives...>& attribute) {
  return std::visit([](const auto& alternative) { return JobRecord(alternative); }, attribute);
}

/// The record as an `AttributeDef` or an `AttributeValue`, if it is one.
template <typename Attribute>
std::optional<Attribute> FromRecord(const JobRecord& record) {
  return std::visit(
      []<typename Record>(const Record& alternative) -> std::optional<Attribute> {
        if constexpr (std::is_constructible_v<Attribute, Record>) {
          return alternative;
        } else {
          return std::nullopt;
        }
      },
      record);
}

}  // namespace plotvista
