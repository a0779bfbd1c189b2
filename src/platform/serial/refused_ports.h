#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "base/singleton.h"
#include "platform/time/clock.h"

namespace plotvista {

/// Why ports do not open, for messages that name each of them once. Any thread may use it.
class RefusedPorts : public Singleton<RefusedPorts> {
 public:
  /// For each failed attempt. `refusal` names the port and the reason.
  void Report(std::string_view port, std::string_view refusal);
  /// From then on the port may come and go without a message.
  void ReportOpened(std::string_view port);
  /// The next refused port that is wanted and that the user has not been told of.
  std::optional<std::string> TakeUntold(const std::function<bool(std::string_view port)>& isWanted);
  /// For a message that comes at once: what the latest attempt has met; just the port's name after none, or a good one.
  std::string RefusalOf(std::string_view port);
  /// What the latest attempt has met.
  bool IsRefused(std::string_view port);

 private:
  struct Port {
    std::string refusal{};
    std::optional<Duration> refusedSince{};
    bool isSettled = false;
  };

  std::mutex mutex_;
  std::map<std::string, Port, std::less<>> ports_;
};

// A program without that object keeps nothing of these.
void ReportRefusedPort(std::string_view port, std::string_view refusal);
void ReportOpenedPort(std::string_view port);
std::string RefusalOfPort(std::string_view port);

}  // namespace plotvista
