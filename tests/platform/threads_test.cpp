#include <gtest/gtest.h>

#include "platform/threads/event.h"
#include "platform/threads/locks.h"
#include "platform/threads/thread.h"
#include "tests/support/device/test_device.h"

namespace plotvista {
namespace {

using namespace std::chrono_literals;

TEST(PlatformThreads, StopEndsALongSleepAndGivesTheExitCode) {
  struct Sleeper : Runnable {
    int Run(std::stop_token stop) override { return SystemClock().Sleep(1h, stop) ? 0 : 666; }
  } task;
  Thread thread("sleeper", task, ThreadPriority::High);
  EXPECT_FALSE(thread.Wait(5ms));
  EXPECT_EQ(thread.ExitCode(), std::nullopt);
  thread.Stop();
  ASSERT_TRUE(thread.Wait(30s));
  EXPECT_EQ(thread.ExitCode(), 666);
}

TEST(PlatformThreads, SleepFollowsADrivenClock) {
  test::TestDevice device;
  Duration slept{};
  Thread thread("sleeper", [&](const std::stop_token& stop) {
    const Duration start = TheClock().Now();
    TheClock().Sleep(1h, stop);
    slept = TheClock().Now() - start;
  });
  EXPECT_FALSE(thread.Wait(5ms));
  ASSERT_TRUE(device.AdvanceUntil([&] { return thread.Wait(0s); }, 20min));
  EXPECT_GE(slept, 1h);
}

TEST(PlatformThreads, EventIsTakenOnceAndLosesNoSignal) {
  const SystemClock clock;
  Event ping;
  Event pong;
  ping.Set();
  ping.Set();
  EXPECT_TRUE(ping.WaitFor(clock, 0s));
  EXPECT_FALSE(ping.WaitFor(clock, 1ms));

  const Thread echo("echo", [&](const std::stop_token& stop) {
    while (ping.Wait(stop)) pong.Set();
  });
  for (int i = 0; i < 100; ++i) {
    ping.Set();
    ASSERT_TRUE(pong.WaitFor(clock, 30s));
  }
}

TEST(PlatformThreads, GlobalLockIsRecursiveAndKeepsOthersOut) {
  Lock outer = LockGlobalData();
  { const Lock inner = LockGlobalData(); }
  const Thread other("other", [](const std::stop_token&) { const Lock lock = LockGlobalData(); });
  EXPECT_FALSE(other.Wait(5ms));
  outer.unlock();
  EXPECT_TRUE(other.Wait(30s));
}

}  // namespace
}  // namespace plotvista
