#include "shell/controls/masked_text.h"

#include <algorithm>

#include "base/text.h"
#include "core/values/date_time.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

constexpr char kSignOrDigit = 'b';
constexpr char kAnyCharacter = 'c';
constexpr char kToggle = 't';
constexpr char kHalfOfDay = 'u';
constexpr char kMonth = 'M';

struct CharacterMask {
  char letter;
  std::string_view cycled;
  std::string_view typed = cycled;
};

constexpr std::string_view kDigits = "0123456789";
constexpr CharacterMask kCharacterMasks[] = {
    {'a', "ABCDEFGHIJKLMNOPQRSTUVWXYZ '-.", "ABCDEFGHIJKLMNOPQRSTUVWXYZ \\"},
    {kSignOrDigit, "-0123456789", kDigits},
    {kAnyCharacter, "ABCDEFGHIJKLMNOPQRSTUVWXYZ '-.0123456789", "ABCDEFGHIJKLMNOPQRSTUVWXYZ \\0123456789"},
    {'f', "01234"},
    {'g', "0123456"},
    {'h', "01"},
    {'i', "012"},
    {'j', "0123"},
    {'k', "012345"},
    {'l', "01234567"},
    {'m', "012345678"},
    {'n', kDigits},
    {'o', "0123456789ABCDEF", kDigits},
};

const CharacterMask* FindMask(char letter) {
  const auto found = std::ranges::find(kCharacterMasks, letter, &CharacterMask::letter);
  return found != std::end(kCharacterMasks) ? found : nullptr;
}

/// 0 for a separator.
int UnitLength(char mask) {
  if (mask == kMonth) return kMonthNameLength;
  if (mask == kHalfOfDay) return 2;
  return mask == kToggle || FindMask(mask) ? 1 : 0;
}

/// The nearest character of the alphabet, by code, to one that is not in it.
char EnterAlphabet(char character, int direction) {
  constexpr std::string_view kByCode = " '-.0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
  const auto above = std::ranges::upper_bound(kByCode, character);
  if (above == kByCode.begin() || above == kByCode.end()) return direction > 0 ? kByCode.front() : kByCode.back();
  return direction > 0 ? *above : *(above - 1);
}

char CycleCharacter(char character, const CharacterMask& mask, int direction) {
  if (const std::size_t index = mask.cycled.find(character); index != std::string_view::npos) {
    return mask.cycled[(index + mask.cycled.size() + direction) % mask.cycled.size()];
  }
  if (mask.letter == kSignOrDigit && character == '.') return direction > 0 ? '0' : '-';
  return mask.letter == kAnyCharacter ? EnterAlphabet(character, direction) : character;
}

std::string CycleMonth(const std::string& month, int direction) {
  for (int index = 0; index < kMonthsPerYear; ++index) {
    if (MonthName(1 + index) == month) return MonthName(1 + (index + direction + kMonthsPerYear) % kMonthsPerYear);
  }
  return month;
}

std::string Toggle(const std::string& unit) {
  const auto initial = [](TextId id) { return Text(id).substr(0, 1); };
  const std::pair<std::string_view, std::string_view> opposites[] = {
      {"+", "-"},
      {" ", "-"},
      {"AM", "PM"},
      {initial(TextId::NorthLetter), initial(TextId::SouthLetter)},
      {initial(TextId::EastLetter), initial(TextId::WestLetter)},
  };
  for (const auto& [one, other] : opposites) {
    if (unit == one || unit == other) return std::string(unit == one ? other : one);
  }
  return unit;
}

constexpr bool IsSign(char character) { return character == '+' || character == '-'; }

}  // namespace

MaskedText::MaskedText(const EntryField& entry) : text_(entry.text.substr(0, kLongest)), mask_(entry.entryMask) {
  mask_.resize(text_.size(), 's');
  for (int position = 0; position < std::ssize(text_);) {
    const int length = UnitLength(mask_[position]);
    if (length > 0 && position + length <= std::ssize(text_)) units_.push_back({position, length, mask_[position]});
    position += std::max(length, 1);
  }
}

void MaskedText::SetCursor(int position) {
  cursor_ = 0;
  MoveCursor(static_cast<int>(
      std::ranges::count_if(units_, [position](const Unit& unit) { return unit.start + unit.length <= position; })));
}

void MaskedText::MoveCursor(int steps) {
  if (!units_.empty()) cursor_ = std::clamp(cursor_ + steps, 0, static_cast<int>(units_.size()) - 1);
}

void MaskedText::Cycle(int direction) {
  const Unit unit = Cursor();
  if (const CharacterMask* const mask = FindMask(unit.mask)) {
    text_[unit.start] = CycleCharacter(text_[unit.start], *mask, direction);
    return;
  }
  const std::string before = text_.substr(unit.start, unit.length);
  const std::string after = unit.mask == kMonth ? CycleMonth(before, direction) : Toggle(before);
  if (after.size() == before.size()) text_.replace(unit.start, unit.length, after);
}

bool MaskedText::Type(char character) {
  const Unit unit = Cursor();
  if (unit.mask == kToggle && IsSign(character)) {
    if (IsSign(text_[unit.start]) || text_[unit.start] == ' ') text_[unit.start] = character;
    MoveCursor(1);
    return true;
  }
  const CharacterMask* const mask = FindMask(unit.mask);
  if (!mask || mask->typed.find(ToUpper(character)) == std::string_view::npos) return false;
  text_[unit.start] = ToUpper(character);
  MoveCursor(1);
  return true;
}

bool MaskedText::IsDigitPosition(std::size_t position) const {
  const CharacterMask* const mask = position < mask_.size() ? FindMask(mask_[position]) : nullptr;
  return mask && mask->cycled.front() == '0';
}

void MaskedText::ShowLeadingZeros() {
  for (std::size_t i = 0; IsDigitPosition(i) && text_[i] == ' '; ++i) text_[i] = '0';
}

void MaskedText::HideLeadingZeros() {
  for (std::size_t i = 0; IsDigitPosition(i) && IsDigitPosition(i + 1) && text_[i] == '0'; ++i) text_[i] = ' ';
}

}  // namespace plotvista
