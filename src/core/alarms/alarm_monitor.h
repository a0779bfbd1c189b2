#pragma once

#include <atomic>
#include <optional>

#include "base/singleton.h"
#include "core/store/fix_record.h"
#include "platform/time/clock.h"

namespace plotvista {

/// Watches for the conditions that no single event announces: no antenna or too few satellites during data
/// collection, stale fixes, lost power, a low battery and a high PDOP.
class AlarmMonitorState : public Singleton<AlarmMonitorState> {
 public:
  /// On the main thread, at every screen refresh.
  void Check();

  void SetDataCollectionActive(bool active) { dataCollectionActive_ = active; }
  bool IsDataCollectionActive() const { return dataCollectionActive_; }

 private:
  void CheckDataCollection() const;
  void CheckCoverage(const std::optional<FixRecord>& newest);
  void CheckPower();

  std::atomic<bool> dataCollectionActive_ = false;
  int coverageGraceSteps_ = 0;
  Duration timeAsleep_{};  ///< at the last check
  int stepsOnBattery_ = 0;
  bool hadExternalPower_ = false;
};

inline void MonitorAlarmConditions() { AlarmMonitorState::Instance().Check(); }

/// Set in the survey modes and while raw data are collected: an external antenna and four satellites are then needed.
inline void SetDataCollectionActive(bool active) { AlarmMonitorState::Instance().SetDataCollectionActive(active); }
inline bool IsDataCollectionActive() { return AlarmMonitorState::Instance().IsDataCollectionActive(); }

/// For each recording of the receiver mode, and each site or feature that lives on raw data: the user may have
/// acknowledged long ago that there can be none.
void RenewDataCollectionAlarms();

}  // namespace plotvista
