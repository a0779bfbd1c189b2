#pragma once

#include <bitset>
#include <mutex>
#include <type_traits>

#include "base/singleton.h"
#include "core/store/settings_block.h"

namespace plotvista {

/// The user's settings, for any thread. They start with their factory values.
class Settings : public Singleton<Settings> {
 public:
  static constexpr std::size_t kStoredSize = 1272;

  template <typename T>
  T Read(const Setting<T>& field) const {
    const std::lock_guard lock(mutex_);
    return current_.Get(field);
  }

  template <typename T>
  void Write(const Setting<T>& field, const T& value) {
    const std::lock_guard lock(mutex_);
    current_.Set(field, value);
  }

  template <typename T>
  void Override(const Setting<T>& field, const T& value) {
    const std::lock_guard lock(mutex_);
    KeepStoredValue(field.offset, field.width);
    current_.Set(field, value);
  }

  void ResetToFactory();

  /// Takes over a stored block, or the factory values when it is missing or damaged.
  void CheckSettingsBlock(ByteSpan stored);
  Bytes Encode() const;

 private:
  void KeepStoredValue(std::size_t offset, std::size_t width);

  mutable std::mutex mutex_;
  SettingsBlock current_ = SettingsBlock::Factory();
  SettingsBlock beforeOverride_;
  std::bitset<SettingsBlock::kSize> overridden_;
};

/// `ReadSettings(setting::DistanceUnit)`
template <typename T>
T ReadSettings(const Setting<T>& field) {
  return Settings::Instance().Read(field);
}

/// A text is cut to fit its field.
template <typename T>
void WriteSettings(const Setting<T>& field, const std::type_identity_t<T>& value) {
  Settings::Instance().Write(field, value);
}

/// Sets a value for this run only: whatever is written to the field from now on, a save keeps the value it had.
template <typename T>
void OverrideSetting(const Setting<T>& field, const std::type_identity_t<T>& value) {
  Settings::Instance().Override(field, value);
}

inline void ResetSettingsToFactory() { Settings::Instance().ResetToFactory(); }

}  // namespace plotvista
