#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/singleton.h"
#include "texts/custom_strings.h"
#include "texts/format_text.h"
#include "texts/text_id.h"  // Generated from data/texts/english.txt, which lists every number, name and text.

namespace plotvista {

/// The values are those of the Language setting.
enum class Language : std::int16_t {
  English,
  French,
  German,
  Dutch,
  Finnish,
  Spanish,
  Italian,
  Portuguese,
  Swedish,
  Custom,
};

/// The language of the user interface. While there is no such object, all texts are English.
class Texts : public Singleton<Texts> {
 public:
  /// Reads the custom strings file, if there is a good one. For the start, before any other thread runs.
  void LoadCustomStrings();
  bool HasCustomStrings() const { return custom_.has_value(); }
  /// Empty without custom strings.
  std::string_view GetCustomLanguageName() const;

  /// Returns the language now in use, which belongs in the setting: English when the one asked for does not exist.
  Language LoadLanguageTexts(Language language);
  Language CurrentLanguage() const { return language_; }

  std::string_view Get(TextId id) const;

 private:
  std::optional<CustomStrings> custom_;
  std::atomic<Language> language_ = Language::English;
};

/// A message in the current language, in Windows-1252; "$" in it is a line break of message boxes. The view ends with
/// a NUL and stays valid when the language changes. Any thread may ask.
std::string_view Text(TextId id);

/// Empty for a number that is no message; English for a language that is not built in.
std::string_view BuiltInText(TextId id, Language language);

/// A message with its conversions filled: `FormatText(TextId::CannotOpenFile, name)`.
template <typename... Arguments>
std::string FormatText(TextId id, const Arguments&... arguments) {
  return FormatPattern(Text(id), {FormatArgument(arguments)...});
}

/// For messages that form a run: `TextId::MonthJan + (month - 1)`.
constexpr TextId operator+(TextId first, int offset) { return static_cast<TextId>(static_cast<int>(first) + offset); }

}  // namespace plotvista
