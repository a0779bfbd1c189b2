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

/// The ports that do not open though their device is there, or as registry.ini names none, for a message that names
/// each of them once. Any thread may use it.
class RefusedPorts : public Singleton<RefusedPorts> {
 public:
  /// For each failed attempt. `refusal` names the port and the reason.
  void Report(std::string_view port, std::string_view refusal);
  /// From then on the port may come and go without a message.
  void ReportOpened(std::string_view port);
  /// The refusal of the next port that is wanted and that the user has not been told of.
  std::optional<std::string> TakeUntold(const std::function<bool(std::string_view port)>& isWanted);

 private:
  struct Port {
    Duration refusedSince{};
    std::string refusal{};  ///< once it has lasted
    bool isSettled = false;
  };

  std::mutex mutex_;
  std::map<std::string, Port, std::less<>> ports_;
};

/// These do nothing in a program without that object.
void ReportRefusedPort(std::string_view port, std::string_view refusal);
void ReportOpenedPort(std::string_view port);

}  // namespace plotvista
