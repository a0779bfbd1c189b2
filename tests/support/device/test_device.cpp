#include "tests/support/device/test_device.h"

#include <gtest/gtest.h>

#include <thread>

namespace plotvista::test {
namespace {

constexpr std::string_view kRemovedCard = "removed card";

}  // namespace

TestDevice::TestDevice() : clock_(ToUtcInstant(kStartTime - kDefaultLeapSeconds)), device_(folder_.Path(), clock_) {
  if (const Result<void> prepared = device_.Prepare(); !prepared) ADD_FAILURE() << prepared.Error().message;
  SetGpsTimeBase(kStartTime);
}

bool TestDevice::AdvanceUntil(const std::function<bool()>& done, Duration step) {
  return Eventually([&] {
    if (done()) return true;
    Advance(step);
    return false;
  });
}

std::filesystem::path TestDevice::PathOf(std::string_view name, Volume volume) const {
  return VolumeFolder(volume).Path() / name;
}

void TestDevice::InsertCard() {
  const std::filesystem::path& card = VolumeFolder(Volume::Card).Path();
  if (std::filesystem::exists(folder_ / kRemovedCard)) std::filesystem::rename(folder_ / kRemovedCard, card);
  std::filesystem::create_directory(card);
}

void TestDevice::RemoveCard() { std::filesystem::rename(VolumeFolder(Volume::Card).Path(), folder_ / kRemovedCard); }

void TestDevice::FillVolume(Volume volume, std::uint64_t freeBytes) { VolumeFolder(volume).LimitFreeSpace(freeBytes); }

bool Eventually(const std::function<bool()>& done) {
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(30);
  while (!done()) {
    if (std::chrono::steady_clock::now() > deadline) return false;
    std::this_thread::sleep_for(Milliseconds(1));
  }
  return true;
}

}  // namespace plotvista::test
