#include "platform/beeper.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/support/device/test_device.h"

namespace plotvista::test {
namespace {

/// What SDL's "disk" driver would have sent to a loudspeaker.
std::vector<double> HeardIn(const std::filesystem::path& file) {
  const Bytes bytes = ReadBytes(file);
  std::vector<double> samples;
  for (ByteReader reader(bytes, ByteOrder::Little); reader.Remaining() > 1;) samples.push_back(reader.I16() / 32768.0);
  return samples;
}

TEST(Beeper, SoundsLoudAndShortAndHoldsUpNobody) {
  constexpr int kSamplesPerSecond = 48000;
  setenv("SDL_AUDIODRIVER", "none", 1);
  {
    const Beeper withoutLoudspeaker;
    Beep();
  }
  const TempFolder folder;
  const std::filesystem::path file = folder / "heard";
  setenv("SDL_AUDIODRIVER", "disk", 1);
  setenv("SDL_DISKAUDIOFILE", file.c_str(), 1);
  const Beeper beeper;
  const auto start = std::chrono::steady_clock::now();
  Beep();
  EXPECT_LT(std::chrono::steady_clock::now() - start, Milliseconds(300));
  constexpr std::uintmax_t kEnough = kSamplesPerSecond * sizeof(std::int16_t) * 4 / 10;
  std::error_code notThereYet;
  ASSERT_TRUE(Eventually([&] {
    const std::uintmax_t size = std::filesystem::file_size(file, notThereYet);
    return !notThereYet && size >= kEnough;
  }));

  const std::vector<double> heard = HeardIn(file);
  const auto sounds = [](double sample) { return std::abs(sample) > 0.5; };
  const auto first = std::ranges::find_if(heard, sounds);
  const auto last = std::find_if(heard.rbegin(), heard.rend(), sounds).base();
  const double length = static_cast<double>(last - first) / kSamplesPerSecond;
  EXPECT_NEAR(length, 0.3, 0.05);
  double energy = 0;
  int crossings = 0;
  for (auto sample = first + 1; sample < last; ++sample) {
    energy += *sample * *sample;
    crossings += sample[0] * sample[-1] < 0;
  }
  EXPECT_GT(std::sqrt(energy / static_cast<double>(last - first)), 0.7)
      << "of full scale, the pause between the pulses included";
  const double pitch = crossings / 2 / length;
  EXPECT_TRUE(pitch > 2000 && pitch < 4000) << pitch;
  EXPECT_LT(std::abs(*std::ranges::find_if(heard, [](double sample) { return sample != 0; })), 0.01) << "it clicks";
}

}  // namespace
}  // namespace plotvista::test
