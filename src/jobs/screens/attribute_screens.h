#pragma once

#include <functional>
#include <string>

#include "jobs/format/attributes.h"

namespace plotvista {

// In both, `value` is of its definition's kind.

std::string FormatAttributeValue(const AttributeDef& definition, const AttributeValue& value);

/// Opens the list, the number field or the text field that the attribute needs. `store` gets a value that the
/// definition allows, unless the user cancels.
void EditAttributeValue(const AttributeDef& definition, const AttributeValue& value,
                        std::function<void(AttributeValue)> store);

}  // namespace plotvista
