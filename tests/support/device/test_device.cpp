#include "tests/support/device/test_device.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <thread>

namespace plotvista::test {
namespace {

constexpr std::string_view kRemovedCard = "removed card";
constexpr std::chrono::seconds kPatience{30};

void ExpectSuccess(const Result<void>& result) { EXPECT_TRUE(result) << result.Error().message; }

}  // namespace

TestDevice::TestDevice() : clock_(ToUtcInstant(kStartTime - kDefaultLeapSeconds)), device_(folder_.Path(), clock_) {
  ExpectSuccess(device_.Prepare());
  ExpectSuccess(Registry::Instance().Load());
  Power::Instance().Simulate({});
  Beeper::Instance().SetSound([this] { ++beepCount_; });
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

void TestDevice::RemoveCard() {
  const std::filesystem::path& card = VolumeFolder(Volume::Card).Path();
  // Copies, as what goes into its open files from now on does not reach it.
  std::filesystem::copy(card, folder_ / kRemovedCard, std::filesystem::copy_options::recursive);
  for (const auto& entry : std::filesystem::recursive_directory_iterator(card)) {
    const auto copy = folder_ / kRemovedCard / std::filesystem::relative(entry.path(), card);
    std::filesystem::last_write_time(copy, entry.last_write_time());
  }
  std::filesystem::remove_all(card);
}

void TestDevice::FillVolume(Volume volume, std::uint64_t freeBytes) { VolumeFolder(volume).LimitFreeSpace(freeBytes); }

PseudoTerminal TestDevice::PlugIn(std::string_view port) {
  Result<PseudoTerminal> terminal = PseudoTerminal::Create(folder_ / port.substr(0, port.find(':')));
  if (!terminal) throw std::runtime_error(terminal.Error().message);
  ExpectSuccess(Registry::Instance().MapPort(port, terminal->Path()));
  return std::move(*terminal);
}

PseudoTerminal TestDevice::PlugInDataPort(std::string_view port) {
  ExpectSuccess(Registry::Instance().AddActiveDriver(port));
  return PlugIn(port);
}

std::string ReadUntil(PseudoTerminal& terminal, std::string_view end) {
  std::string text;
  std::uint8_t byte[1];
  while (!text.ends_with(end) && terminal.Read(byte, kPatience) == 1) text += AsText(byte);
  return text;
}

bool Eventually(const std::function<bool()>& done) {
  const auto deadline = std::chrono::steady_clock::now() + kPatience;
  while (!done()) {
    if (std::chrono::steady_clock::now() > deadline) return false;
    std::this_thread::sleep_for(Milliseconds(1));
  }
  return true;
}

}  // namespace plotvista::test
