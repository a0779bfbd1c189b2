#include "engine/common/log/engine_log.h"

#include <cstdio>

namespace plotvista::engine {
namespace {

struct ObservationTexts {
  const char* name;
  const char* event;
};

/// In the order of `ObservationType`.
constexpr ObservationTexts kObservationTexts[] = {
    {"TT code1 ", "outlier"},       {"TT carr1 ", "cycle slip"},  {"TT code2 ", " outlier"},
    {"TT carr2 ", "cycle slip"},    {"TT sbf ", "cycle slip"},    {"TT iono-free ", "cycle slip"},
    {"TT gen comb ", "cycle slip"}, {"FST code1 ", "outlier"},    {"FST carr1 ", "cycle slip"},
    {"FST code2 ", " outlier"},     {"FST carr2 ", "cycle slip"},
};

const ObservationTexts& TextsOf(ObservationType type) { return kObservationTexts[static_cast<int>(type)]; }

}  // namespace

void EngineLog::Print(const char* format, ...) const {
  std::va_list arguments;
  va_start(arguments, format);
  EngineLogWrite(LogChannel::General, format, arguments);
  va_end(arguments);
}

void EngineLog::EngineLogRtcm(const char* format, ...) const {
  std::va_list arguments;
  va_start(arguments, format);
  EngineLogWrite(LogChannel::Rtcm, format, arguments);
  va_end(arguments);
}

void EngineLog::EngineLogDyn(const char* format, ...) const {
  std::va_list arguments;
  va_start(arguments, format);
  EngineLogWrite(LogChannel::Dynamics, format, arguments);
  va_end(arguments);
}

void EngineLog::EngineLogBytes(LogChannel channel, ByteSpan bytes) const {
  if (!bytes.empty() && Enabled(channel)) sink_->Write(channel, bytes);
}

void EngineLog::LogFilterEvent(ObservationType type, SvIndex sv) const {
  Print("[%s%s : %2d]\n", TextsOf(type).name, TextsOf(type).event, sv.DisplayNumber());
}

void EngineLog::LogUpdateFailure(ObservationType type) const {
  Print("[%s : unable to inverse update matrix]\n", TextsOf(type).name);
}

void EngineLog::EngineLogWrite(LogChannel channel, const char* format, std::va_list arguments) const {
  if (!Enabled(channel)) return;
  char line[kMaxLineLength + 1];
  const int length = std::vsnprintf(line, sizeof line, format, arguments);
  if (length > 0 && length <= kMaxLineLength) sink_->Write(channel, AsBytes(std::string_view(line, length)));
}

}  // namespace plotvista::engine
