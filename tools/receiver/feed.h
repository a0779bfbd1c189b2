#pragma once

#include <optional>
#include <span>

#include "tools/sky/recording.h"
#include "tools/sky/rtcm3.h"
#include "tools/sky/simulated_sky.h"

namespace plotvista::standin {

/// Where the stand-in's measurements come from.
class Feed {
 public:
  struct Step {
    sky::Epoch epoch;
    Bytes corrections;  ///< what a base station has sent since the epoch before
  };

  virtual ~Feed() = default;

  /// Nothing at the end.
  virtual std::optional<sky::Instant> NextTime() const = 0;
  /// Only while there is a next time.
  virtual Step Take() = 0;
  /// Good for the epoch last taken, and at first for the first.
  virtual const sky::Navigation& Broadcast() const = 0;
  virtual std::span<const sky::SbasMessage> SbasMessages() const { return {}; }
};

/// How often a base station sends, and how late that arrives.
struct BaseLink {
  std::chrono::seconds interval{1};
  std::chrono::seconds delay{0};
};

/// One epoch a second from the simulated sky.
class SimulatedFeed final : public Feed {
 public:
  struct Settings {
    sky::SimulatedSky sky;
    sky::Station rover;
    std::optional<sky::Station> base;  ///< it announces the place where its track begins
    BaseLink link;
    int stationId = sky::BaseStationEncoder::kDefaultStationId;
    std::optional<int> epochCount;  ///< without it the feed never ends
  };

  explicit SimulatedFeed(Settings settings);

  std::optional<sky::Instant> NextTime() const override;
  Step Take() override;
  const sky::Navigation& Broadcast() const override { return navigation_; }

 private:
  Settings settings_;
  std::optional<sky::BaseStationEncoder> baseEncoder_;
  sky::Navigation navigation_;
  int taken_ = 0;
};

/// A recording, with the RTCM 3 stream of a base station that ran at the same time.
class RecordedFeed final : public Feed {
 public:
  explicit RecordedFeed(sky::Recording recording, Bytes corrections = {})
      : recording_(std::move(recording)), corrections_(std::move(corrections)) {}

  std::optional<sky::Instant> NextTime() const override;
  Step Take() override;
  const sky::Navigation& Broadcast() const override { return recording_.navigation; }
  std::span<const sky::SbasMessage> SbasMessages() const override { return recording_.sbasMessages; }

 private:
  sky::Recording recording_;
  sky::Rtcm3Replay corrections_;
  std::size_t taken_ = 0;
};

}  // namespace plotvista::standin
