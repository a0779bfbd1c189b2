#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "base/singleton.h"

namespace plotvista {

struct ReceiverRequest {
  enum class Kind {
    ObiReset,
    SbasCommand,
    Reinitialise,  ///< a restart of the receiver, which leaves the unit without a position for a minute
  };

  Kind kind;
  std::string engineSbasCommand{};  ///< with its CR LF; sent as it stands
};

/// How other threads reach the receiver. Its own thread looks here before it reads each message.
class ReceiverRequests : public Singleton<ReceiverRequests> {
 public:
  /// Replaces a request that is still waiting.
  void Post(ReceiverRequest request) {
    const std::lock_guard lock(mutex_);
    pending_ = std::move(request);
  }

  std::optional<ReceiverRequest> Take() {
    const std::lock_guard lock(mutex_);
    return std::exchange(pending_, std::nullopt);
  }

  /// For trials of how long RTK takes to fix: resets the engine, with a beep, every so many epochs. 0 is never.
  std::atomic<int> engineResetInterval = 0;

 private:
  std::mutex mutex_;
  std::optional<ReceiverRequest> pending_;
};

inline void PostReceiverRequest(ReceiverRequest request) { ReceiverRequests::Instance().Post(std::move(request)); }

/// Starts the `ObiRecord` from zero, as at the start of a survey.
inline void RequestReceiverObiReset() { PostReceiverRequest({ReceiverRequest::Kind::ObiReset}); }

}  // namespace plotvista
