#pragma once

#include <concepts>
#include <functional>
#include <string>
#include <string_view>

#include "texts/texts.h"

namespace plotvista {

/// The text of a control: a fixed one, a message in the current language, or a live one that a function gives anew at
/// each drawing.
class KitText {
 public:
  KitText() = default;
  KitText(TextId id) : live_([id] { return std::string(Text(id)); }) {}
  template <std::convertible_to<std::string_view> Fixed>
  KitText(const Fixed& text) : fixed_(std::string_view(text)) {}
  template <std::invocable Source>
  KitText(Source source) : live_([source = std::move(source)] { return std::string(std::string_view(source())); }) {}

  std::string Get() const { return live_ ? live_() : fixed_; }

 private:
  std::string fixed_;
  std::function<std::string()> live_;
};

}  // namespace plotvista
