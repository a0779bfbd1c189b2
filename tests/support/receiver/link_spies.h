#pragma once

#include <atomic>
#include <map>
#include <string>
#include <vector>

#include "receiver/engine_connection.h"
#include "receiver/internal/raw_data_sink.h"
#include "receiver/ports/port_poller_task.h"
#include "tests/support/receiver/guarded.h"

// Clients of the receiver link that only note what they are given.

namespace plotvista::test {

struct EngineSpy : EngineConnection {
  void FeedEngineRoverData(ByteSpan bytes) override {
    rover.Update([&](std::string& all) { all += AsText(bytes); });
  }
  void FeedEngineBaseData(ByteSpan bytes) override {
    base.Update([&](std::string& all) { all += AsText(bytes); });
  }
  void ResetPositionEngine() override { ++resetCount; }
  SolutionQuality LatestSolutionQuality() const override { return quality.Get(); }

  Guarded<std::string> rover;
  Guarded<std::string> base;
  std::atomic<int> resetCount = 0;
  Guarded<SolutionQuality> quality;
};

struct RecorderSpy : RawDataSink {
  struct Cycle {
    MeasurementEpoch epoch;
    bool due = false;
  };
  struct Record {
    std::string tag;  ///< of an ephemeris, its identifier
    std::string payload;
    int week = 0;

    bool operator==(const Record&) const = default;
  };

  bool IsRecording() const override { return recording; }
  void RunRecordingCycle(const MeasurementEpoch& epoch, bool due) override {
    cycles.Update([&](auto& all) { all.push_back({epoch, due}); });
    ++cycleCount;
  }
  void RecordReceiverEphemeris(std::uint8_t identifier, const EphemerisFileBlock& block) override {
    WriteRawReceiverRecord(AsText({&identifier, 1}), block, ByteReader(block, ByteOrder::Little).U16());
  }
  void WriteRawReceiverRecord(std::string_view tag, ByteSpan payload, int week) override {
    records.Update([&](auto& all) { all.push_back({std::string(tag), std::string(AsText(payload)), week}); });
  }

  std::atomic<bool> recording = false;
  std::atomic<int> cycleCount = 0;
  Guarded<std::vector<Cycle>> cycles;
  Guarded<std::vector<Record>> records;
};

struct HostSpy : PortService {
  void AttachPorts(const DataPorts& ports) override { portCount = static_cast<int>(ports.size()); }
  void ServeDataPort(DataPort& port, const std::stop_token&) override {
    while (const std::optional<std::uint8_t> byte = port.Lines().Get()) {
      input.Update([&](auto& all) { all[port.Name()] += static_cast<char>(*byte); });
    }
  }

  std::atomic<int> portCount = 0;
  Guarded<std::map<std::string, std::string>> input;  ///< by port
};

}  // namespace plotvista::test
