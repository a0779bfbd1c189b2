#include "texts/format_text.h"

#include <algorithm>
#include <optional>
#include <span>

#include "base/text.h"

namespace plotvista {
namespace {

constexpr std::int64_t kWidestField = 255;

/// The parts of "%-10.3lf". Width and precision are digits, "*" or empty.
struct Conversion {
  std::string_view whole;
  std::string_view flags;
  std::string_view width;
  std::string_view precision;
  char type = 0;

  bool HasFlag(char flag) const { return flags.find(flag) != std::string_view::npos; }
};

std::string_view TakeRun(std::string_view& text, std::string_view characters, std::size_t longest = SIZE_MAX) {
  const std::string_view run = text.substr(0, std::min(text.find_first_not_of(characters), longest));
  text.remove_prefix(run.size());
  return run;
}

std::string_view TakeCount(std::string_view& text) {
  return text.starts_with('*') ? TakeRun(text, "*", 1) : TakeRun(text, "0123456789");
}

std::optional<Conversion> ParseConversion(std::string_view text) {
  std::string_view rest = text;
  if (TakeRun(rest, "%", 1).empty()) return std::nullopt;
  Conversion conversion;
  conversion.flags = TakeRun(rest, "-+0");
  conversion.width = TakeCount(rest);
  if (!TakeRun(rest, ".", 1).empty()) {
    conversion.precision = TakeCount(rest);
    if (conversion.precision.empty()) return std::nullopt;
  }
  TakeRun(rest, "l", 1);
  const std::string_view type = TakeRun(rest, "cdfsuxX", 1);
  if (type.empty()) return std::nullopt;
  conversion.type = type.front();
  conversion.whole = text.substr(0, text.size() - rest.size());
  return conversion;
}

template <typename OnCharacter, typename OnConversion>
void WalkPattern(std::string_view pattern, OnCharacter onCharacter, OnConversion onConversion) {
  while (!pattern.empty()) {
    if (const std::optional<Conversion> conversion = ParseConversion(pattern)) {
      onConversion(*conversion);
      pattern.remove_prefix(conversion->whole.size());
    } else {
      onCharacter(pattern.front());
      pattern.remove_prefix(pattern.starts_with("%%") ? 2 : 1);
    }
  }
}

/// Fills conversions from the arguments, one after the other.
class Converter {
 public:
  explicit Converter(std::span<const FormatArgument> arguments) : arguments_(arguments) {}

  std::string Convert(const Conversion& conversion) {
    const int width = Count(conversion.width).value_or(0);
    const int precision = Count(conversion.precision).value_or(-1);  // To printf, a negative precision is none.
    const bool isText = conversion.type == 's' || conversion.type == 'c';
    return (isText ? ConvertText(conversion, width, precision) : ConvertNumber(conversion, width, precision))
        .value_or("?");
  }

 private:
  template <typename T>
  std::optional<T> Next() {
    if (arguments_.empty()) return std::nullopt;
    const FormatArgument::Value& value = arguments_.front().Get();
    arguments_ = arguments_.subspan(1);
    if (const T* const exact = std::get_if<T>(&value)) return *exact;
    if constexpr (std::is_same_v<T, double>) {
      if (const auto* const whole = std::get_if<std::int64_t>(&value)) return static_cast<double>(*whole);
    }
    return std::nullopt;
  }

  std::optional<int> Count(std::string_view field) {
    const std::optional<std::int64_t> count = field == "*" ? Next<std::int64_t>() : ParseNumber<std::int64_t>(field);
    if (!count || *count < 0) return std::nullopt;
    return static_cast<int>(std::min(*count, kWidestField));
  }

  std::optional<std::string> ConvertText(const Conversion& conversion, int width, int precision) {
    std::optional<std::string> text;
    if (conversion.type == 'c') {
      if (const auto code = Next<std::int64_t>()) text = std::string(1, static_cast<char>(*code));
    } else if (const auto view = Next<std::string_view>()) {
      text = precision < 0 ? *view : view->substr(0, precision);
    }
    if (!text || std::ssize(*text) >= width) return text;
    const std::size_t padding = width - text->size();
    if (conversion.HasFlag('-')) return text->append(padding, ' ');
    return text->insert(0, padding, conversion.HasFlag('0') ? '0' : ' ');
  }

  std::optional<std::string> ConvertNumber(const Conversion& conversion, int width, int precision) {
    // Only checked flags and a checked type get into the pattern that printf sees.
    const std::string start = "%" + std::string(conversion.flags) + "*.*";
    if (conversion.type == 'f') {
      if (const auto number = Next<double>()) return Format((start + 'f').c_str(), width, precision, *number);
    } else if (const auto number = Next<std::int64_t>()) {
      return Format((start + "ll" + conversion.type).c_str(), width, precision, static_cast<long long>(*number));
    }
    return std::nullopt;
  }

  std::span<const FormatArgument> arguments_;
};

}  // namespace

std::string FormatPattern(std::string_view pattern, std::initializer_list<FormatArgument> arguments) {
  Converter converter(arguments);
  std::string text;
  WalkPattern(
      pattern, [&](char c) { text += c; }, [&](const Conversion& found) { text += converter.Convert(found); });
  return text;
}

std::vector<std::string_view> ListConversions(std::string_view pattern) {
  std::vector<std::string_view> conversions;
  WalkPattern(
      pattern, [](char) {}, [&](const Conversion& found) { conversions.push_back(found.whole); });
  return conversions;
}

}  // namespace plotvista
