#include "kit/fonts/font_table.h"

#include "platform/files/unreadable_files.h"
#include "platform/files/volumes.h"
#include "texts/texts.h"

namespace plotvista {

Result<void> LoadCustomFonts() {
  if (!Texts::Instance().HasCustomStrings()) return {};
  const std::optional<std::string> file = ReadTextIfPresent(VolumeFolder(Volume::Internal), kCustomFontsFileName);
  if (!file) return {};
  Result<CustomFonts> fonts = ParseCustomFonts(*file);
  if (!fonts) {
    ReportUnreadableFile(kCustomFontsFileName);
    return Failure{std::string(kCustomFontsFileName) + ", " + fonts.Error().message};
  }
  FontTable::Instance().SetCustomFonts(std::move(*fonts));
  return {};
}

void ApplyFontSettings() {
  FontTable::Instance().SelectFontTable(Texts::Instance().CurrentLanguage() == Language::Custom);
}

}  // namespace plotvista
