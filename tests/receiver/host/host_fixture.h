#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "mapstore/container/map_containers.h"
#include "receiver/host/host_link.h"
#include "receiver/positioning.h"
#include "tests/support/core/test_core.h"

namespace plotvista::test {

using Lines = std::vector<std::string>;

inline const std::string kEnd = "$PQVWCMD,END";
inline const std::string kUnable = "$PQVWCMD,UNABLE";

inline std::string WithChecksum(std::string sentence) {
  AppendNmeaChecksum(sentence);
  return sentence;
}

/// A unit with a host on "COM1:" and a second cable on "COM4:". The ports are served without a pause, so time need
/// not pass and nothing times out unless the test lets it.
class HostFixture : public testing::Test, protected TestCore {
 protected:
  HostFixture() {
    TheDataPorts().StartDataPortTasks();
    StartServing();
  }

  void StartServing() {
    poller_.emplace("host", [this](const std::stop_token& stop) {
      while (!stop.stop_requested()) {
        for (const auto& port : TheDataPorts().Ports()) link_.ServeDataPort(*port, stop);
        std::this_thread::sleep_for(std::chrono::microseconds(200));
      }
    });
  }

  void Write(std::string_view bytes) {
    // The thread sanitizer cannot see that a terminal orders what the test has set up before what the unit then reads.
    // Passing through the lock of each port's ring shows it the same order.
    for (const auto& port : TheDataPorts().Ports()) port->SimulateInput({});
    ASSERT_TRUE(cable_->Write(AsBytes(bytes), std::chrono::seconds(30)));
  }
  void Say(const std::string& sentence) { Write(WithChecksum(sentence)); }

  /// The next sentence, without its checksum, which must be right.
  std::string Hear() {
    const std::string line = ReadUntil(*cable_);
    EXPECT_TRUE(HasValidNmeaChecksum(line) && line.ends_with("\r\n")) << line;
    return line.substr(0, line.find('*'));
  }

  /// All that the unit has still to say. A query that it answers afterwards marks the end.
  Lines HearAll() {
    Say("$PQZXQ,A2D");
    Lines lines;
    for (std::string line = Hear(); !line.empty() && !line.starts_with("$DUROV,A2D"); line = Hear())
      lines.push_back(line);
    return lines;
  }

  Lines Ask(const std::string& sentence) {
    Say(sentence);
    return HearAll();
  }

  std::optional<PseudoTerminal> cable_ = PlugInDataPort("COM1:");
  PseudoTerminal otherCable_ = PlugInDataPort("COM4:");
  MapContainers maps_;
  std::vector<MapGroupName> mapGroups_;
  std::atomic<int> exits_ = 0;
  std::atomic<int> restarts_ = 0;
  HostLink link_{{[this] { ++exits_; }, [this] { ++restarts_; }, [this] { return mapGroups_; }}};
  Positioning positioning_{{.host = link_}};
  std::optional<Thread> poller_;
};

}  // namespace plotvista::test
