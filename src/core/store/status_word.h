#pragma once

#include <atomic>
#include <cstdint>

#include "base/flags.h"
#include "base/singleton.h"

namespace plotvista {

enum class Status : std::uint32_t {
  FixStored = 0x1,
  GpsTimeKnown = 0x2,  ///< From a solution
  PositionAvailable = 0x4,
  SystemClockSet = 0x400,  ///< From GPS time
  NoValidFix = 0x4000,     ///< Until a fix other than a two-dimensional one is stored
  SimulatorRunning = 0x10000,
  /// The receiver mode is a survey mode, or there is no screen: the survey menus show and corrections are used.
  SurveyModeFlag = 0x20000,
};

/// Run-time status that every thread may read and change. It is not saved.
struct StatusWord : Singleton<StatusWord> {
  std::atomic<std::uint32_t> bits = 0;
};

inline Flags<Status> GetStatus() { return Flags<Status>::FromBits(StatusWord::Instance().bits); }
inline bool HasStatus(Flags<Status> all) { return GetStatus().Has(all); }
inline void SetStatus(Flags<Status> flags) { StatusWord::Instance().bits |= flags.ToBits(); }
inline void ClearStatus(Flags<Status> flags) { StatusWord::Instance().bits &= ~flags.ToBits(); }

}  // namespace plotvista
