#include "shell/controls/masked_text.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/text.h"
#include "core/text/unit_glyphs.h"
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

/// The two that a toggle steps between, the positive one first.
std::optional<std::pair<std::string_view, std::string_view>> OppositesOf(std::string_view unit) {
  const auto initial = [](TextId id) { return Text(id).substr(0, 1); };
  const std::pair<std::string_view, std::string_view> opposites[] = {
      {"+", "-"},
      {" ", "-"},
      {"AM", "PM"},
      {initial(TextId::NorthLetter), initial(TextId::SouthLetter)},
      {initial(TextId::EastLetter), initial(TextId::WestLetter)},
  };
  for (const auto& pair : opposites) {
    if (unit == pair.first || unit == pair.second) return pair;
  }
  return std::nullopt;
}

std::string Toggle(const std::string& unit) {
  const auto pair = OppositesOf(unit);
  return pair ? std::string(unit == pair->first ? pair->second : pair->first) : unit;
}

/// The texts hold signs of their own for degrees. A blank, too, parts degrees, minutes and seconds, or a time.
constexpr bool IsTypedFor(char shown, char character) {
  constexpr char kTypedDegrees = '\xB0';
  const bool isDegrees = shown == glyph::kDegrees || shown == glyph::kDegreesTrue || shown == glyph::kDegreesMagnetic;
  if (character == kTypedDegrees) return isDegrees;
  return character == shown || (character == ' ' && (isDegrees || shown == '\'' || shown == ':'));
}

constexpr bool IsSign(char character) { return character == '+' || character == '-'; }
constexpr bool IsSignOrBlank(char character) { return IsSign(character) || character == ' '; }

}  // namespace

MaskedText::MaskedText(const EntryField& entry)
    : mask_(entry.entryMask),
      mayBeNegative_(entry.mayBeNegative),
      now_{.text = entry.text.substr(0, kLongest)},
      beforeTyping_(now_) {
  mask_.resize(now_.text.size(), 's');
  for (int position = 0; position < std::ssize(mask_);) {
    const int length = UnitLength(mask_[position]);
    if (length > 0 && position + length <= std::ssize(mask_)) units_.push_back({position, length, mask_[position]});
    position += std::max(length, 1);
  }
}

MaskedText::Range MaskedText::Mark() const {
  const Unit unit = Cursor();
  const int end = unit.start + unit.length;
  if (now_.atEnd) {
    // The number may also come behind the letter, as in "S33 52".
    const bool letterFirst = EndsInHemisphere() && !now_.inPlace && std::ranges::none_of(typed_, IsDigit);
    return letterFirst ? Range{units_.front().start, EndOfNumber(units_.front().start)} : Range{end, end};
  }
  if (now_.typedCharacters > 0) return {unit.mask == kMonth ? unit.start + now_.typedCharacters : end, end};
  const bool onSign = unit.mask == kToggle && IsSignOrBlank(now_.text[unit.start]);
  const int number = onSign ? end : unit.start;
  if (now_.inPlace || !IsDigitPosition(number)) return {unit.start, end};
  return {now_.signChosen ? number : unit.start, EndOfNumber(number)};
}

void MaskedText::SetCursor(int position) {
  GoTo(position);
  EditByHand();
}

void MaskedText::MoveCursor(int steps) {
  EditByHand();
  if (!units_.empty()) now_.cursor = std::clamp(now_.cursor + steps, 0, static_cast<int>(units_.size()) - 1);
}

void MaskedText::Cycle(int direction) {
  EditByHand();
  const Unit unit = Cursor();
  if (const CharacterMask* const mask = FindMask(unit.mask)) {
    now_.text[unit.start] = CycleCharacter(now_.text[unit.start], *mask, direction);
    return;
  }
  const std::string before = now_.text.substr(unit.start, unit.length);
  const std::string after = unit.mask == kMonth ? CycleMonth(before, direction) : Toggle(before);
  if (after.size() == before.size()) now_.text.replace(unit.start, unit.length, after);
}

/// On the sign before a number the arrows only prepare for typing it.
void MaskedText::EditByHand() {
  const Unit unit = Cursor();
  const bool onSign = unit.mask == kToggle && IsSignOrBlank(now_.text[unit.start]);
  hasTyped_ = HasTyped();
  typed_.clear();
  now_ = {.text = now_.text, .cursor = now_.cursor, .signChosen = onSign, .inPlace = now_.inPlace || !onSign};
}

void MaskedText::Type(char character) {
  if (typed_.empty()) beforeTyping_ = now_;
  typed_ += ToUpper(character);
  Retype();
}

void MaskedText::Erase() {
  if (!typed_.empty()) {
    typed_.pop_back();
    Retype();
  } else if (now_.cursor > 0) {
    MoveCursor(-1);
  }
}

/// What does not fit as it stands may be another way of writing what does.
void MaskedText::Retype() {
  TakeAll(typed_);
  const std::string_view text = Trim(typed_);
  if (IsAsTyped() || now_.inPlace || text.empty() || units_.empty()) return;
  const State asWritten = now_;
  for (const std::string& spelling : {std::string(text), WithoutFixedStart(text), WithHemisphereBehind(text)}) {
    TakeAll(spelling);
    if (IsAsTyped() || (now_.fits && !asWritten.fits)) return;
  }
  now_ = asWritten;
}

/// "390117" for "3390117" where the grid's "3" stands before the field.
std::string MaskedText::WithoutFixedStart(std::string_view text) const {
  const std::string_view fixed = Trim(std::string_view(now_.text).substr(0, units_.front().start));
  return std::string(text.starts_with(fixed) ? TrimLeft(text.substr(fixed.size())) : text);
}

/// "33 52S" for "S33 52" and "-33 52".
std::string MaskedText::WithHemisphereBehind(std::string_view text) const {
  const auto letters = OppositesOf(std::string_view(now_.text).substr(units_.back().start, units_.back().length));
  if (!EndsInHemisphere() || !letters || IsDigit(text.front())) return std::string(text);
  std::string behind(TrimLeft(text.substr(1)));
  if (!IsSign(text.front())) return behind + text.front();
  return behind.append(text.front() == '-' ? letters->second : letters->first);
}

void MaskedText::TakeAll(std::string_view typed) {
  now_ = beforeTyping_;
  now_.fits = std::ranges::all_of(typed, [this](char character) { return Take(character); });
}

void MaskedText::GoTo(int position) {
  const auto isBefore = [position](const Unit& unit) { return unit.start + unit.length <= position; };
  const auto index = static_cast<int>(std::ranges::count_if(units_, isBefore));
  now_.cursor = std::clamp(index, 0, std::max(static_cast<int>(units_.size()) - 1, 0));
  now_.typedCharacters = 0;
}

void MaskedText::GoOn() {
  const Unit unit = Cursor();
  const int end = unit.start + unit.length;
  now_.atEnd = now_.cursor + 1 == std::ssize(units_);
  GoTo(end);
  if (Cursor().start != end) now_.markTyped = false;
}

bool MaskedText::Take(char character) {
  const Unit unit = Cursor();
  if (unit.length == 0) return false;
  if (now_.atEnd) {
    return IsSeparator(unit.start + unit.length, character) || (unit.mask == kHalfOfDay && character == 'M');
  }
  if (now_.typedCharacters == 0 && !IsDigit(character) && IsSeparator(unit.start - 1, character)) {
    now_.markTyped = true;
    return true;  // All before it has been typed, so the cursor has passed it.
  }
  if (unit.mask == kToggle) return TakeOnToggle(character);
  if (unit.mask == kHalfOfDay) return TakeHalfOfDay(character);
  if (unit.mask == kMonth) return TakeInMonth(character);
  if (IsDigitPosition(unit.start)) return IsDigit(character) ? TakeDigit(character) : TakeBesideDigits(character);
  const CharacterMask* const mask = FindMask(unit.mask);
  if (!mask || mask->typed.find(character) == std::string_view::npos) return false;
  now_.text[unit.start] = character;
  GoOn();
  return true;
}

bool MaskedText::TakeDigit(char digit) {
  const int position = Cursor().start;
  const bool overMinus = now_.text[position] == '-';
  if (overMinus) now_.text[position] = '0';
  const Digits digits = DigitsAround(position);
  if (now_.inPlace || digits.areDecimals) {
    if (!Allows(position, digit)) return false;
    now_.unfinished = !now_.inPlace && !now_.markTyped && IsDigitPosition(position + 1);
    now_.text[position] = digit;
    GoOn();
    return true;
  }

  if (now_.typedCharacters == 0) {
    ClearNumber(digits.start);
    now_.unfinished = !now_.markTyped && IsDigitPosition(digits.start - 2);
  }
  const std::string shifted = now_.text.substr(digits.start + 1, digits.length - 1) + digit;
  for (int i = 0; i < digits.length; ++i) {
    if (!Allows(digits.start + i, shifted[i])) return false;
  }
  now_.text.replace(digits.start, digits.length, shifted);
  const int typed = now_.typedCharacters + 1;
  GoTo(digits.End() - 1);
  now_.typedCharacters = typed;
  if (typed == digits.length) {
    now_.unfinished = false;
    GoOn();
  }
  return true;
}

int MaskedText::EndOfNumber(int start) const {
  constexpr std::string_view kWithinNumbers{".:'\f"};
  static_assert(kWithinNumbers.back() == glyph::kDegrees);
  const auto goesOn = [&](int position) {
    return std::ranges::any_of(kWithinNumbers, [&](char mark) { return IsSeparator(position, mark); });
  };
  int end = start;
  for (int position = start; IsDigitPosition(position) || goesOn(position); ++position) {
    if (IsDigitPosition(position)) end = position + 1;
  }
  return end;
}

void MaskedText::ClearNumber(int start) {
  const int end = EndOfNumber(start);
  for (int position = start; position < end; ++position) {
    if (IsDigitPosition(position)) now_.text[position] = '0';
  }
}

bool MaskedText::TakeBesideDigits(char character) {
  if (IsSign(character)) return TakeSign(character);
  const int position = Cursor().start;
  const Digits digits = DigitsAround(position);
  const bool isPoint = character == '.';
  const bool isLeadingBlank = character == ' ' && now_.typedCharacters == 0 && now_.cursor == beforeTyping_.cursor;
  if (now_.inPlace || isLeadingBlank) return false;
  if (IsSeparator(digits.End(), character) && digits.End() < units_.back().start) {
    // In "954.5" a zero of the degrees may have been left out: they are not 95.
    if (now_.typedCharacters != 0 && now_.unfinished) return false;
    // The digits of a grid reference count from the left: "123 456" is not "0123 0456".
    const bool isReference = now_.text[digits.End()] == ' ' && DigitsAround(digits.End() + 1).length == digits.length;
    if (isReference && !digits.areDecimals) return false;
    if (now_.typedCharacters == 0 && !digits.areDecimals) {
      // In "4912.5" the minutes have a fraction, for which the seconds are no place. "49'12" names no minutes.
      if (!(isPoint && now_.markTyped) && IsDigitPosition(digits.start - 2)) return false;
      if (isPoint) ClearNumber(digits.start);
      now_.unfinished = isPoint;
    }
    GoTo(digits.End());
    now_.markTyped = true;
    return true;
  }

  return TakeBehindNumbers(character, now_.typedCharacters == 0 && !digits.areDecimals ? digits.start : digits.End());
}

/// "177W" and "5PM", and the fixed "E" behind an easting
bool MaskedText::TakeBehindNumbers(char character, int position) {
  const State before = now_;
  while (position < std::ssize(mask_) && (UnitLength(mask_[position]) == 0 || IsDigitPosition(position))) ++position;
  GoTo(position);
  now_.atEnd = position == std::ssize(mask_);
  if (Take(character)) return true;
  now_ = before;
  return false;
}

bool MaskedText::TakeSign(char sign) {
  const bool isAtStart = now_.cursor == 0 && now_.typedCharacters == 0;
  if (!isAtStart || EndsInHemisphere() || (sign == '-' && !mayBeNegative_)) return false;
  char& first = now_.text[Cursor().start];
  if (sign == '+') {
    if (first == '-') first = '0';
    return true;
  }
  if (IsDigit(first) && first != '0') ClearNumber(Cursor().start);
  first = '-';
  GoOn();
  return true;
}

bool MaskedText::TakeOnToggle(char character) {
  char& shown = now_.text[Cursor().start];
  if (IsSignOrBlank(shown) && (IsDigit(character) || character == '.')) {
    if (shown == '-' && !now_.signChosen && !now_.inPlace) shown = '+';
    GoOn();
    return Take(character);
  }
  if (character == ' ' && !IsSignOrBlank(shown)) return true;  // "33 52 S"
  const bool fits =
      IsSignOrBlank(shown) ? IsSign(character) : character == shown || Toggle({shown}) == std::string{character};
  if (!fits) return false;
  shown = character;
  GoOn();
  return true;
}

bool MaskedText::TakeHalfOfDay(char character) {
  if (character == ' ') return true;  // "4:39 PM"
  if (character != 'A' && character != 'P') return false;
  now_.text[Cursor().start] = character;
  GoOn();
  return true;
}

/// The first month whose name begins with the letters typed so far.
bool MaskedText::TakeInMonth(char character) {
  const Unit unit = Cursor();
  const std::string typed = now_.text.substr(unit.start, now_.typedCharacters) + character;
  for (int month = 1; month <= kMonthsPerYear; ++month) {
    const std::string name = MonthName(month);
    if (!name.starts_with(typed)) continue;
    now_.text.replace(unit.start, unit.length, name);
    if (++now_.typedCharacters == unit.length) GoOn();
    return true;
  }
  return false;
}

bool MaskedText::EndsInHemisphere() const { return units_.back().mask == kToggle; }

bool MaskedText::IsDigitPosition(std::size_t position) const {
  const CharacterMask* const mask = position < mask_.size() ? FindMask(mask_[position]) : nullptr;
  return mask && mask->cycled.front() == '0';
}

bool MaskedText::IsSeparator(std::size_t position, char character) const {
  return position < mask_.size() && UnitLength(mask_[position]) == 0 && IsTypedFor(now_.text[position], character);
}

bool MaskedText::Allows(int position, char digit) const {
  return FindMask(mask_[position])->typed.find(digit) != std::string_view::npos;
}

MaskedText::Digits MaskedText::DigitsAround(int position) const {
  const auto isDigit = [this](int at) { return at >= 0 && IsDigitPosition(at) && now_.text[at] != '-'; };
  int start = position, end = position;
  while (isDigit(start - 1)) --start;
  while (isDigit(end)) ++end;
  return {start, end - start, start >= 2 && IsSeparator(start - 1, '.') && IsDigitPosition(start - 2)};
}

int MaskedText::LeadingNumber() const {
  const int first = Cursor().length > 0 ? units_.front().start : 0;
  return IsDigitPosition(first) && (first == 0 || mayBeNegative_) ? first : -1;
}

void MaskedText::ShowLeadingZeros() {
  const int first = LeadingNumber();
  if (first < 0) return;
  std::size_t i = first;
  for (; IsDigitPosition(i) && now_.text[i] == ' '; ++i) now_.text[i] = '0';
  if (now_.text[i] == '-') std::swap(now_.text[first], now_.text[i]);
}

void MaskedText::HideLeadingZeros() {
  const int first = LeadingNumber();
  if (first < 0) return;
  const bool negative = now_.text[first] == '-';
  if (negative) now_.text[first] = '0';
  std::size_t i = first;
  for (; IsDigitPosition(i) && IsDigitPosition(i + 1) && now_.text[i] == '0'; ++i) now_.text[i] = ' ';
  if (negative) now_.text[i - 1] = '-';
}

}  // namespace plotvista
