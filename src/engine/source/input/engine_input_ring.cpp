#include "engine/source/input/engine_input_ring.h"

namespace plotvista::engine {
namespace {

constexpr std::uint64_t kWritesToTakeOver = 31;
constexpr std::uint64_t kBytesToTakeOver = 1001;

}  // namespace

void EngineInputRing::Write(Source source, ByteSpan bytes) {
  if (bytes.empty()) return;
  const std::lock_guard lock(writeMutex_);
  if (source != active_ && !TakesOver(source, bytes.size())) return;
  active_ = source;
  challenge_ = {};
  log_.EngineLogBytes(channel_, bytes);
  ring_.Put(bytes);
}

bool EngineInputRing::TakesOver(Source source, std::size_t size) {
  ++challenge_.writes;
  challenge_.bytes += size;
  if (challenge_.writes < kWritesToTakeOver || challenge_.bytes < kBytesToTakeOver) return false;
  log_.EngineLogRtcm("Switch rtcm source from %s\n",
                     source == Source::Primary ? "Secondary to Primary" : "Primary to Secondary");
  return true;
}

}  // namespace plotvista::engine
