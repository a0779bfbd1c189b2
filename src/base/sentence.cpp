#include "base/sentence.h"

#include "base/checksums.h"
#include "base/text.h"

namespace plotvista {

std::uint8_t ComputeNmeaChecksum(std::string_view sentence) {
  if (sentence.starts_with('$')) sentence.remove_prefix(1);
  return XorBytes(AsBytes(sentence.substr(0, sentence.find('*'))));
}

void AppendNmeaChecksum(std::string& sentence) { sentence += Format("*%02X\r\n", ComputeNmeaChecksum(sentence)); }

bool HasValidNmeaChecksum(std::string_view sentence) {
  const std::size_t star = sentence.find('*');
  return star != std::string_view::npos &&
         EqualsIgnoringCase(sentence.substr(star + 1, 2), Format("%02X", ComputeNmeaChecksum(sentence)));
}

SentenceFields::SentenceFields(std::string_view text) {
  using namespace std::string_view_literals;
  rest_ = text.substr(0, text.find_first_of("*\r\n\0"sv));
}

std::string_view SentenceFields::NextNmeaField() {
  const std::size_t comma = rest_.find(',');
  const std::string_view field = rest_.substr(0, comma);
  atEnd_ = comma == std::string_view::npos;
  rest_.remove_prefix(atEnd_ ? rest_.size() : comma + 1);
  return field;
}

}  // namespace plotvista
