#include "receiver/ports/data_port.h"

#include "core/store/settings.h"
#include "platform/failure_log.h"

namespace plotvista {

int ReadLinkBaudCode() {
  constexpr int kCodeOf9600 = 2;
  return ReadSettings(setting::LinkBaudChosen) ? ReadSettings(setting::LinkBaudCode) : kCodeOf9600;
}

void WriteLinkBaudCode(int code) {
  WriteSettings(setting::LinkBaudCode, code);
  WriteSettings(setting::LinkBaudChosen, true);
}

DataPort::DataPort(std::string name, PortKind kind, EngineConnection& engine)
    : name_(std::move(name)), input_(port_, kind, ring_, engine) {
  if (const Result<void> opened = port_.OpenOrAwait(name_)) {
    thread_.emplace("input " + name_, input_);
  } else {
    ReportFailureOnce(opened.Error());
  }
}

void DataPort::Close() {
  closing_.request_stop();
  thread_.reset();
  // A write holds on to the device, and would keep the next owner from opening it.
  const std::lock_guard lock(writing_);
  port_.Close();
}

std::optional<std::uint8_t> DataPort::WaitDataPortByte(Duration timeout, const std::stop_token& stop) {
  return packets_.WaitFor(TheClock(), timeout, stop) ? packets_.Get() : std::nullopt;
}

void DataPort::DiscardDataPortAll() {
  port_.Purge(PortQueues::Input);
  lines_.Discard();
  packets_.Discard();
}

bool DataPort::WriteDataPort(ByteSpan bytes, const std::stop_token& stop) {
  std::stop_source either;
  const std::stop_callback onStop(stop, [&either] { either.request_stop(); });
  const std::stop_callback onClose(closing_.get_token(), [&either] { either.request_stop(); });
  const std::lock_guard lock(writing_);
  return port_.Write(bytes, either.get_token());
}

bool DataPort::WriteDataPortIfIdle(ByteSpan bytes) {
  const std::unique_lock lock(writing_, std::try_to_lock);
  return lock && !carriesFile_ && port_.WriteIfIdle(bytes);
}

void DataPort::SetCarriesFile(bool carries) {
  const std::lock_guard lock(writing_);
  carriesFile_ = carries;
}

bool DataPort::SetDataPortBaudCode(int code, const std::stop_token& stop) {
  if (code < 0 || code >= std::ssize(kDataPortBaudRates)) return false;
  port_.AwaitSent(stop);
  return port_.SetBaudRate(kDataPortBaudRates[code]);
}

}  // namespace plotvista
