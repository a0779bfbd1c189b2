#pragma once

#include <mutex>

#include "base/bounded_vector.h"
#include "engine/host/monitors/sbas_command.h"
#include "engine/streams/intake/base_sbas.h"

namespace plotvista::engine {

/// Proposes the commands that make the receiver track the base station's SBAS satellites, or else choose its own. It
/// counts time in solutions: a change is proposed at every 60th, and the command is repeated at every 600th.
/// Any thread may call it.
class SbasMonitor final : public BaseSbasMonitor {
 public:
  explicit SbasMonitor(EngineLog log = {}) : log_(log) {}

  /// True while a command waits; until it is taken, time stands still.
  bool Tick();
  SbasCommand TakeCommand();
  void SetMode(SbasMode mode);
  SbasMode Mode() const;

  std::array<Usage, 2> GetSbasUsage() const override;
  void SetBaseDataSbas(std::optional<SvIndex> first, std::optional<SvIndex> second) override;

 private:
  static constexpr std::uint32_t kOldestAge = 3600;
  using Satellites = BoundedVector<SvIndex, 2>;

  /// What a command asks for: these satellites or, without any, the receiver's own choice.
  struct Selection {
    Satellites satellites;
    bool byEphemerides = false;

    bool operator==(const Selection&) const = default;
  };

  Satellites SelectSbasPrns();
  SbasCommand Compose(const Selection& selection) const;

  EngineLog log_;
  mutable std::mutex mutex_;
  std::array<Usage, 2> usage_ = {{{.age = kOldestAge}, {.age = kOldestAge}}};
  SbasMode mode_ = SbasMode::ByCorrections;
  std::uint32_t ticks_ = 0;
  Selection lastSent_;
  SbasCommand pending_;
};

}  // namespace plotvista::engine
