#pragma once

#include <array>

namespace plotvista::engine {

/// What has been learnt of the carrier bias of one GLONASS frequency channel, in cycles of its own wavelength.
struct GloChannelBias {
  static constexpr int kMaxSamplesSinceJump = 3600;

  double previousMean = 0;  ///< Before the last sample.
  double mean = 0;
  double meanSquare = 0;
  double meanChange = 0;  ///< Of the samples' distance from the mean.
  int samplesSinceJump = kMaxSamplesSinceJump;
  int count = 0;
  bool valid = false;
};

/// The channels of one band.
class GloChannelBiasTable {
 public:
  static constexpr int kFirstChannel = -7;
  static constexpr int kLastChannel = 12;
  static constexpr int kChannelCount = kLastChannel - kFirstChannel + 1;

  static constexpr bool Covers(int channel) { return channel >= kFirstChannel && channel <= kLastChannel; }

  GloChannelBias& operator[](int channel) { return records_[channel - kFirstChannel]; }
  const GloChannelBias& operator[](int channel) const { return records_[channel - kFirstChannel]; }

  /// 0 for a channel of which nothing is known.
  double Bias(int channel) const { return Covers(channel) && (*this)[channel].valid ? (*this)[channel].mean : 0; }

 private:
  std::array<GloChannelBias, kChannelCount> records_{};
};

}  // namespace plotvista::engine
