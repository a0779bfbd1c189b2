#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// The survey's lists are text files in the internal memory, so that they stay when the card is changed and can be
// prepared in the office: one entry a line, with tabs between its fields.

namespace plotvista {

/// To which the unit adds rows. A file from the office may have more.
inline constexpr std::size_t kSurveyTableCapacity = 100;

/// In UTF-8, so that what the office wrote stays, whatever letters it has.
using TextRow = std::vector<std::string>;

// All or nothing, both ways. A failure's message is for a message box.

/// The lines that are not blank; none when there is no file.
Result<std::vector<TextRow>> ReadTextTable(std::string_view fileName);
Result<void> WriteTextTable(std::string_view fileName, const std::vector<TextRow>& rows);

}  // namespace plotvista
