#pragma once

#include <algorithm>
#include <filesystem>
#include <span>
#include <string_view>
#include <vector>

#include "base/bytes.h"

namespace plotvista::fuzz {

/// One reader of bytes that come from outside.
struct Target {
  std::string_view name;
  /// Gives any input to a fresh reader and uses what that makes of it, on the caller's thread. True when the input
  /// got all the way in, as every seed must.
  bool (*read)(ByteSpan input);
  /// Sound inputs, from our own encoders.
  std::vector<Bytes> (*makeSeeds)();
  /// How many mutations CI tries: a few seconds' worth.
  int checkRuns;
};

extern const Target kReceiver, kReceiverEngine;
extern const Target kRtcm2, kRtcm2Engine, kRtcm3, kRtcm3Engine, kSbas;
extern const Target kHostLink, kMemoryFile, kJob, kJobFiles;
extern const Target kMapContainer, kMapMember, kRelief, kRasterMap;
extern const Target kEngineConfiguration, kDeviceConfiguration, kCustomStrings, kCustomFonts;

std::span<const Target> AllTargets();

/// The inputs that once showed a fault: the files of fuzz/cases/<name>/, sorted.
std::vector<std::filesystem::path> CaseFiles(const Target& target);

}  // namespace plotvista::fuzz
