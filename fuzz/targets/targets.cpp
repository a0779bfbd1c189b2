#include "fuzz/targets/targets.h"

#include "tests/support/test_paths.h"

namespace plotvista::fuzz {

std::span<const Target> AllTargets() {
  static const std::array targets{kReceiver,
                                  kReceiverEngine,
                                  kRtcm2,
                                  kRtcm2Engine,
                                  kRtcm3,
                                  kRtcm3Engine,
                                  kSbas,
                                  kHostLink,
                                  kMemoryFile,
                                  kJob,
                                  kJobFiles,
                                  kMapContainer,
                                  kMapMember,
                                  kRelief,
                                  kRasterMap,
                                  kEngineConfiguration,
                                  kDeviceConfiguration,
                                  kCustomStrings,
                                  kCustomFonts};
  return targets;
}

std::vector<std::filesystem::path> CaseFiles(const Target& target) {
  std::error_code noFolder;
  std::vector<std::filesystem::path> files(
      std::filesystem::directory_iterator(test::SourcePath("fuzz/cases") / target.name, noFolder), {});
  std::ranges::sort(files);
  return files;
}

}  // namespace plotvista::fuzz
