#pragma once

#include <cstddef>

#include "texts/text_id.h"

namespace plotvista {

inline constexpr std::size_t kBuiltInLanguageCount = 9;

/// By message number and language. The build makes it from data/texts.
extern const char* const kMessageTextTable[kTextCount][kBuiltInLanguageCount];

}  // namespace plotvista
