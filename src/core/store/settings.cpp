#include "core/store/settings.h"

#include <algorithm>

#include "core/store/word_check.h"

namespace plotvista {

void Settings::ResetToFactory() { CheckSettingsBlock({}); }

void Settings::CheckSettingsBlock(ByteSpan stored) {
  const std::lock_guard lock(mutex_);
  current_ = SettingsBlock::Factory();
  overridden_.reset();
  if (HasValidWordCheck(stored, SettingsBlock::kSize)) {
    std::ranges::copy(stored.first(SettingsBlock::kSize), current_.Field(0, SettingsBlock::kSize).begin());
  }
}

Bytes Settings::Encode() const {
  const std::lock_guard lock(mutex_);
  Bytes stored;
  for (std::size_t i = 0; i < SettingsBlock::kSize; ++i) {
    stored.push_back((overridden_[i] ? beforeOverride_ : current_).Field(i, 1).front());
  }
  AppendWordCheck(stored, kStoredSize);
  return stored;
}

void Settings::KeepStoredValue(std::size_t offset, std::size_t width) {
  const ByteSpan field = current_.Field(offset, width);
  if (field.empty() || overridden_[offset]) return;
  std::ranges::copy(field, beforeOverride_.Field(offset, width).begin());
  for (std::size_t i = 0; i < width; ++i) overridden_.set(offset + i);
}

}  // namespace plotvista
