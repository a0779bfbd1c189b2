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

using TextRow = std::vector<std::string>;

/// The lines that are not blank; none when there is no file, and when it cannot be read, of which the user is told.
std::vector<TextRow> ReadTextTable(std::string_view fileName);

/// All or nothing; a file that cannot be read is not replaced. The failure's message is for a message box.
Result<void> WriteTextTable(std::string_view fileName, const std::vector<TextRow>& rows);

}  // namespace plotvista
