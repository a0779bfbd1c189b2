#include "receiver/stores/utc_model_block.h"

#include "core/store/memory_file.h"
#include "core/store/word_check.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

constexpr std::size_t kBlockSize = 32;
constexpr std::size_t kCheckOffset = 30;

std::optional<UtcModelBlock> Decode(ByteSpan block) {
  ByteReader in(block, ByteOrder::Little);
  const auto readWeek = [&in] { return static_cast<std::int16_t>(in.I32()); };
  UtcModelBlock model;
  model.a0 = in.F32();
  model.a1 = in.F32();
  model.leapSecondsBefore = in.I16();
  model.leapSecondsAfter = in.I16();
  model.reference.seconds = in.I32();
  model.reference.week = readWeek();
  model.leapEvent.week = readWeek();
  model.leapEvent.seconds = in.I32();
  const bool valid = in.U16() != 0;
  return valid ? std::optional(model) : std::nullopt;
}

}  // namespace

void LoadUtcModelBlock() {
  Bytes block = ReadStoredRegion(Region::UtcModelBlock);
  if (!HasValidWordCheck(block, kCheckOffset)) {
    block.assign(kCheckOffset, 0);
    AppendWordCheck(block, kBlockSize);
    WriteStoredRegion(Region::UtcModelBlock, block);
  }
  GpsTimeBase::Instance().SetUtcModel(Decode(block));
}

}  // namespace plotvista
