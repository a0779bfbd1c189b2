#pragma once

#include <atomic>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>

#include "platform/device.h"
#include "platform/serial/pseudo_terminal.h"
#include "tests/support/temp_folder.h"

namespace plotvista::test {

/// A handheld for one test: an empty device folder without a card, external power, and time that stands still until it
/// is advanced. Make it the first member of a fixture.
class TestDevice {
 public:
  /// The GPS time base starts here, and the device clock at the same instant: 2026-12-26 11:59:42 UTC.
  static constexpr WeekTime kStartTime{2450, 561600};

  TestDevice();

  ManualClock& Time() { return clock_; }
  void Advance(Duration duration) { clock_.Advance(duration); }
  /// For code on other threads: advances time by `step` each real millisecond until `done`. False if it never is.
  [[nodiscard]] bool AdvanceUntil(const std::function<bool()>& done, Duration step = Milliseconds(50));

  const std::filesystem::path& Root() const { return folder_.Path(); }
  /// Where a file of a volume is on this machine, for `WriteText`, `ReadBytes` and the like.
  std::filesystem::path PathOf(std::string_view name, Volume volume = Volume::Internal) const;

  void InsertCard();
  /// The files go with the card, and come back with `InsertCard`.
  void RemoveCard();
  /// Leaves the volume with `freeBytes` of space.
  void FillVolume(Volume volume, std::uint64_t freeBytes = 0);

  /// The far end of a cable plugged into "GPS2:" or "COMn:". Plug it in again and an open port finds it.
  PseudoTerminal PlugIn(std::string_view port);
  /// The same, and lists the port as an active driver, which makes it a data port.
  PseudoTerminal PlugInDataPort(std::string_view port);

  int BeepCount() const { return beepCount_; }

 private:
  std::atomic<int> beepCount_ = 0;
  TempFolder folder_;
  ManualClock clock_;
  Device device_;
};

/// Waits in real time for another thread to make `done` true. False after half a minute.
[[nodiscard]] bool Eventually(const std::function<bool()>& done);

/// What arrives up to and including `end`; all that has arrived if that does not come within half a minute.
std::string ReadUntil(PseudoTerminal& terminal, std::string_view end = "\n");

}  // namespace plotvista::test
