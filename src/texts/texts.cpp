#include "texts/texts.h"

#include "platform/files/unreadable_files.h"
#include "platform/files/volumes.h"
#include "texts/message_table.h"

namespace plotvista {
namespace {

static_assert(static_cast<std::size_t>(Language::Custom) == kBuiltInLanguageCount);

bool IsBuiltIn(Language language) { return static_cast<std::size_t>(language) < kBuiltInLanguageCount; }

}  // namespace

void Texts::LoadCustomStrings() {
  const std::optional<std::string> file = ReadTextIfPresent(VolumeFolder(Volume::Internal), kCustomStringsFileName);
  custom_ = file ? ParseCustomStrings(*file) : std::nullopt;
  if (file && !custom_) ReportUnreadableFile(kCustomStringsFileName);
  LoadLanguageTexts(language_);
}

std::string_view Texts::GetCustomLanguageName() const { return custom_ ? custom_->languageName : std::string_view(); }

Language Texts::LoadLanguageTexts(Language language) {
  const bool exists = IsBuiltIn(language) || (language == Language::Custom && HasCustomStrings());
  language_ = exists ? language : Language::English;
  return language_;
}

std::string_view Texts::Get(TextId id) const {
  const Language language = language_;
  const auto number = static_cast<std::size_t>(id);
  if (language == Language::Custom && number < kTextCount) return custom_->texts[number];
  return BuiltInText(id, language);
}

std::string_view Text(TextId id) {
  return Texts::Exists() ? Texts::Instance().Get(id) : BuiltInText(id, Language::English);
}

std::string_view BuiltInText(TextId id, Language language) {
  const auto number = static_cast<std::size_t>(id);
  if (number >= kTextCount) return "";
  return kMessageTextTable[number][static_cast<std::size_t>(IsBuiltIn(language) ? language : Language::English)];
}

}  // namespace plotvista
