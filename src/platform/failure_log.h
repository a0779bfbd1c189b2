#pragma once

#include <mutex>
#include <set>
#include <string>

#include "base/result.h"
#include "base/singleton.h"

namespace plotvista {

/// One line on standard error.
void ReportFailure(const Failure& failure);

/// The failures that have been reported of what is tried again and again, such as the opening of a port.
class FailureLog : public Singleton<FailureLog> {
 public:
  void ReportOnce(const Failure& failure);

 private:
  std::mutex mutex_;
  std::set<std::string> reported_;
};

/// Reports each distinct failure once in a run. Any thread may call it.
inline void ReportFailureOnce(const Failure& failure) { FailureLog::Instance().ReportOnce(failure); }

}  // namespace plotvista
