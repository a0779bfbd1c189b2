#pragma once

#include "base/singleton.h"
#include "kit/fonts/custom_fonts.h"

namespace plotvista {

/// Which font stands behind each FontId. Screens hold only ids, so a change shows everywhere at the next drawing.
/// Without a table, the built-in fonts are used.
class FontTable : public Singleton<FontTable> {
 public:
  void SetCustomFonts(CustomFonts fonts) { custom_ = std::move(fonts); }
  /// The custom fonts go with the custom language. A font that they lack stays built-in.
  void SelectFontTable(bool customLanguage) { useCustom_ = customLanguage; }

  bool IsDoubleByteFonts() const { return custom_.doubleByte; }

  const Font& Get(FontId font) const {
    const auto replacement = custom_.fonts.find(font);
    return useCustom_ && replacement != custom_.fonts.end() ? replacement->second : BuiltInFont(font);
  }

 private:
  CustomFonts custom_;
  bool useCustom_ = false;
};

/// In the internal memory.
inline constexpr std::string_view kCustomFontsFileName = "CustomFonts";

/// Gives the FontTable the custom fonts file, if there is one and custom strings were loaded. A malformed file is a
/// failure, and leaves the built-in fonts in use.
Result<void> LoadCustomFonts();

/// Selects the fonts for the language that Texts is set to.
void ApplyFontSettings();

}  // namespace plotvista
