#include "surveydata/text_table.h"

#include <algorithm>

#include "base/plain_text.h"
#include "base/text.h"
#include "platform/files/unreadable_files.h"
#include "platform/files/volumes.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

constexpr char kSeparator = '\t';

/// Done in both directions, so that an entry that has been read is the same after it has been saved.
std::string BlankControlCharacters(std::string_view field) {
  std::string text(field);
  std::ranges::replace_if(
      text, [](unsigned char character) { return character < ' '; }, ' ');
  return text;
}

std::string FormatLine(const TextRow& row) {
  std::string line;
  for (const std::string& field : row) line += BlankControlCharacters(field) + kSeparator;
  return std::string(TrimRight(line)) + "\r\n";
}

}  // namespace

Result<std::vector<TextRow>> ReadTextTable(std::string_view fileName) {
  const Folder& folder = VolumeFolder(Volume::Internal);
  const std::optional<std::string> text = ReadTextIfPresent(folder, fileName, PlainUtf8);
  std::vector<TextRow> rows;
  if (!text && folder.Has(fileName)) return Failure{FormatText(TextId::CannotOpenFile, fileName)};
  if (!text) return rows;
  for (const std::string_view line : Split(*text, '\n')) {
    if (Trim(BlankControlCharacters(line)).empty()) continue;
    TextRow& row = rows.emplace_back();
    for (const std::string_view field : Split(line, kSeparator)) row.emplace_back(Trim(BlankControlCharacters(field)));
  }
  return rows;
}

Result<void> WriteTextTable(std::string_view fileName, const std::vector<TextRow>& rows) {
  std::string lines;
  for (const TextRow& row : rows) lines += FormatLine(row);
  const std::string text = EncodeFile(lines);
  const Folder& folder = VolumeFolder(Volume::Internal);
  if (folder.Replace(fileName, AsBytes(text))) return {};

  const std::optional<VolumeSpace> space = folder.Space();
  const bool full = space && space->freeBytes < text.size();
  return Failure{std::string(Text(full ? TextId::WriteErrorNoSpace : TextId::WriteErrorGeneral))};
}

}  // namespace plotvista
