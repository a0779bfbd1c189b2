#pragma once

#include "receiver/positioning.h"
#include "tests/support/core/test_core.h"
#include "tests/support/receiver/link_spies.h"
#include "tests/support/receiver/receiver_rig.h"

namespace plotvista::test {

/// A handheld with the recorder, the vector file, the solution intake, the engine (in lock-step) and the receiver
/// link, none of them started. Hand solutions to `SolutionIntake::Instance().Accept`, or plug in the rig and start it.
struct TestPositioning : TestCore {
  ReceiverRig rig{*this};
  HostSpy host;
  std::atomic<int> fixCount = 0;
  Positioning positioning{
      {.host = host, .onFix = [this] { ++fixCount; }, .pace = {&rig, engine::Scheduling::LockStep}}};
};

/// A valid solution from eight satellites at the present GPS time; an RTK solution has its base 100 m off.
engine::SolutionRecord MakeSolution(const GeodeticPosition& antenna,
                                    engine::SolutionIndicator indicator = engine::SolutionIndicator::RtkFixed);

}  // namespace plotvista::test
