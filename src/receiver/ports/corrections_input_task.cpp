#include "receiver/ports/corrections_input_task.h"

#include <array>

#include "core/store/status_word.h"

namespace plotvista {
namespace {

constexpr std::size_t kChunkSize = 1200;
constexpr Milliseconds kCarrierPollInterval{1000};

}  // namespace

int CorrectionsInputTask::Run(std::stop_token stop) {
  std::array<std::uint8_t, kChunkSize> buffer;
  while (!stop.stop_requested()) {
    if (kind_ == PortKind::UsbFunction && !port_.IsCarrierDetected()) AwaitCarrier(stop);
    const std::optional<std::size_t> count = port_.Read(buffer, kCarrierPollInterval, stop);
    if (!count) break;
    if (*count == 0) continue;
    const ByteSpan bytes = ByteSpan(buffer).first(*count);
    if (carriesCorrections_ && HasStatus(Status::SurveyModeFlag)) engine_.FeedEngineBaseData(bytes);
    ring_.Put(bytes);
  }
  return 0;
}

void CorrectionsInputTask::AwaitCarrier(const std::stop_token& stop) {
  while (TheClock().Sleep(kCarrierPollInterval, stop)) {
    if (port_.IsCarrierDetected()) {
      port_.Purge(PortQueues::Both);  // A new host starts with a clean line.
      return;
    }
  }
}

}  // namespace plotvista
