#include "platform/failure_log.h"

#include <iostream>

namespace plotvista {

void ReportFailure(const Failure& failure) { std::cerr << "plotvista: " + failure.message + '\n'; }

void FailureLog::ReportOnce(const Failure& failure) {
  const std::lock_guard lock(mutex_);
  if (reported_.insert(failure.message).second) ReportFailure(failure);
}

}  // namespace plotvista
