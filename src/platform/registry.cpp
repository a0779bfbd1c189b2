#include "platform/registry.h"

#include <algorithm>

#include "base/plain_text.h"
#include "base/text.h"
#include "platform/failure_log.h"
#include "platform/files/file.h"
#include "platform/files/unreadable_files.h"

namespace plotvista {
namespace {

constexpr std::string_view kPortsKey = "Ports";
constexpr std::string_view kActiveDriversKey = R"(Drivers\Active)";

constexpr std::string_view kNumberNames[] = {"ModeIndex", "Baud",        "Parity",       "DataBits",    "StopBits",
                                             "RadioBaud", "RadioParity", "RadioDataBit", "RadioStopBit"};

constexpr std::string_view kFirstText =
    R"(# The ports and port settings of Plotvista Pro. Lines that start with # are comments.
# Parity: 0 none, 1 odd, 2 even, 3 mark, 4 space. Stop bits: 0 one, 1 one and a half, 2 two.

[Ports]
# The serial device or pseudo-terminal behind each port; a relative path starts at this folder.
# GPS2: is the receiver, COM1: the link to a host or a base station's radio. For example:
#   GPS2: = /dev/ttyUSB0

[Drivers\Active]
# The data ports, which are opened at the start for commands and corrections. Leave out a port that is meant for
# NMEA output only. The driver of a USB function port is Drivers\BuiltIn\USBF_Serial. For example:
#   COM1: = Drivers\BuiltIn\Serial

[Software\Korvane\DGPSConfiguration]
# The input of corrections. Unless ModeIndex is 0, they are taken from ComPort, which must be a data port.
ModeIndex = 0
ComPort = COM1:
Baud = 9600
Parity = 0
DataBits = 8
StopBits = 0

[Software\Korvane\RadioConfiguration]
# The settings of COM1: while a base station sends corrections.
RadioBaud = 9600
RadioParity = 0
RadioDataBit = 8
RadioStopBit = 0
)";

bool SameKey(std::string_view a, std::string_view b) {
  if (a.starts_with('\\')) a.remove_prefix(1);
  if (b.starts_with('\\')) b.remove_prefix(1);
  return EqualsIgnoringCase(a, b);
}

/// What a power cut leaves of a file, or of its end. A value that breaks off there may be half a number.
bool IsLost(std::string_view line) { return line.find('\0') != std::string_view::npos; }

/// One line of the file. Only a line that holds a value has a name.
struct Line {
  std::string_view text;
  std::string_view key;
  std::string_view name;
  std::string_view value;

  bool Holds(std::string_view otherKey, std::string_view otherName) const {
    return !name.empty() && SameKey(key, otherKey) && EqualsIgnoringCase(name, otherName);
  }
};

std::optional<std::string> FaultOfValue(const Line& line, const std::vector<Line>& earlier) {
  const std::string name(line.name);
  if (name.empty()) return "expected [key] or name = value";
  if (line.key.empty()) return name + " comes before the first [key]";
  if (std::ranges::any_of(earlier, [&](const Line& other) { return other.Holds(line.key, name); })) {
    return name + " is given twice";
  }
  if (SameKey(line.key, kPortsKey) || SameKey(line.key, kActiveDriversKey)) {
    if (!name.ends_with(':')) return "the name of a port ends with a colon";
    if (line.value.empty()) return name + " needs a value";
  }
  const bool isNumber = std::ranges::any_of(kNumberNames, [&](auto other) { return EqualsIgnoringCase(name, other); });
  if (isNumber && !ParseNumber<std::uint32_t>(line.value)) return name + " must be a whole number";
  return std::nullopt;
}

Result<std::vector<Line>> Parse(std::string_view text) {
  std::vector<Line> lines;
  std::string_view key;
  if (text.ends_with('\n')) text.remove_suffix(1);
  for (const std::string_view raw : Split(text, '\n')) {
    const std::string_view content = Trim(raw);
    Line line{.text = raw, .key = key};
    if (content.starts_with('[') && content.ends_with(']')) {
      line.key = key = Trim(content.substr(1, content.size() - 2));
    } else if (!content.empty() && !content.starts_with('#') && !content.starts_with(';') && !IsLost(content)) {
      if (const std::size_t equals = content.find('='); equals != std::string_view::npos) {
        line.name = Trim(content.substr(0, equals));
        line.value = Trim(content.substr(equals + 1));
      }
      if (const std::optional<std::string> fault = FaultOfValue(line, lines)) {
        return Failure{Format("registry.ini:%zu: %s", lines.size() + 1, fault->c_str())};
      }
    }
    lines.push_back(line);
  }
  return lines;
}

/// Why nothing will ever ask for what the line holds. That is no fault, as other programs may, but most likely a slip.
std::optional<std::string> SlipIn(const Line& line, std::span<const std::string_view> otherKeys) {
  if (IsLost(line.text)) return "what was here is lost, as after a power cut";
  if (line.name.empty()) return std::nullopt;
  constexpr std::string_view kKeys[] = {kPortsKey, kActiveDriversKey, kDgpsConfigurationKey, kRadioConfigurationKey};
  const auto isOfLine = [&](std::string_view key) { return SameKey(line.key, key); };
  if (std::ranges::none_of(kKeys, isOfLine) && std::ranges::none_of(otherKeys, isOfLine)) {
    return "there is no section [" + std::string(line.key) + "]";
  }
  const bool namesPort = SameKey(line.key, kPortsKey) || SameKey(line.key, kActiveDriversKey);
  const std::string port = ToUpper(line.name);
  if (!namesPort || port == "GPS2:" || (port.starts_with("COM") && port.size() == 5)) return std::nullopt;
  return std::string(line.name) + " is neither GPS2: nor one of COM1: to COM9:";
}

Result<std::string> ReadChecked(const std::filesystem::path& file) {
  const Result<Bytes> bytes = ReadWholeFile(file);
  if (!bytes) return bytes.Error();
  // Earlier versions have added texts of the unit in Windows-1252.
  std::string text = LinesInUtf8(PlainText(AsText(*bytes)));
  if (const auto lines = Parse(text); !lines) return lines.Error();
  return text;
}

std::string JoinLines(const std::vector<Line>& lines) {
  std::string text;
  for (const Line& line : lines) {
    if (!IsLost(line.text)) text.append(line.text).push_back('\n');
  }
  return text;
}

std::string WithValue(std::vector<Line> lines, std::string_view key, std::string_view name, std::string_view value) {
  const std::string assignment = std::string(name) + " = " + std::string(value);
  const std::string heading = "\n[" + std::string(key) + "]";
  const auto same = std::ranges::find_if(lines, [&](const Line& line) { return line.Holds(key, name); });
  const auto lastOfKey = std::find_if(lines.rbegin(), lines.rend(), [&](const Line& line) {
    return SameKey(line.key, key) && !Trim(line.text).empty();
  });
  if (same != lines.end()) {
    same->text = assignment;
  } else if (lastOfKey != lines.rend()) {
    lines.insert(lastOfKey.base(), {.text = assignment});
  } else {
    lines.insert(lines.end(), {Line{.text = heading}, Line{.text = assignment}});
  }
  return JoinLines(lines);
}

}  // namespace

Result<void> Registry::Load() {
  const std::lock_guard lock(mutex_);
  lastGoodText_.clear();
  DeleteAbandonedDrafts(file_.parent_path());
  std::error_code error;
  // A link to a medium that is away is no missing file.
  if (std::filesystem::symlink_status(file_, error).type() == std::filesystem::file_type::not_found) {
    if (Result<void> written = ReplaceFile(file_, AsBytes(kFirstText)); !written) return written;
  }
  const Result<std::string> text = ReadChecked(file_);
  if (!text) return text.Error();
  lastGoodText_ = *text;
  return {};
}

void Registry::ReportSlips(std::span<const std::string_view> otherKeys) const {
  const std::string text = GoodText();
  const Result<std::vector<Line>> lines = Parse(text);
  int number = 0;
  for (const Line& line : *lines) {
    ++number;
    const std::optional<std::string> slip = SlipIn(line, otherKeys);
    if (slip) ReportFailureOnce({Format("registry.ini:%d: %s", number, slip->c_str())});
  }
}

std::string Registry::GoodText() const {
  const std::lock_guard lock(mutex_);
  if (const Result<std::string> text = ReadChecked(file_)) {
    lastGoodText_ = *text;
    IsLost(*text) ? ReportUnreadableFile(FileNameOf(file_)) : ReportReadableFile(FileNameOf(file_));
  } else {
    ReportFailureOnce(text.Error());
    ReportUnreadableFile(FileNameOf(file_));
  }
  return lastGoodText_;
}

std::optional<std::string> Registry::Read(std::string_view key, std::string_view name) const {
  const std::string text = GoodText();
  const Result<std::vector<Line>> lines = Parse(text);
  for (const Line& line : *lines) {
    if (line.Holds(key, name)) return std::string(line.value);
  }
  return std::nullopt;
}

Result<void> Registry::Write(std::string_view key, std::string_view name, std::string_view value) {
  for (const std::string_view part : {key, name, value}) {
    if (part.find('\n') != std::string_view::npos) return Failure{file_.native() + " cannot hold a line feed"};
    if (IsLost(part)) return Failure{file_.native() + " cannot hold a zero byte"};
  }
  const std::lock_guard lock(mutex_);
  const Result<std::string> text = ReadChecked(file_);
  if (!text) return text.Error();
  const std::string changed = WithValue(*Parse(*text), key, name, value);
  if (const auto lines = Parse(changed); !lines) return lines.Error();
  return ReplaceFile(file_, AsBytes(changed));
}

Result<void> Registry::Clear(std::string_view key) {
  const std::lock_guard lock(mutex_);
  const Result<std::string> text = ReadChecked(file_);
  if (!text) return text.Error();
  std::vector<Line> lines = *Parse(*text);
  const auto isValue = [key](const Line& line) { return !line.name.empty() && SameKey(line.key, key); };
  if (std::erase_if(lines, isValue) == 0) return {};
  return ReplaceFile(file_, AsBytes(JoinLines(lines)));
}

Result<std::filesystem::path> Registry::PortDevice(std::string_view port) const {
  if (const std::optional<std::string> device = Read(kPortsKey, port)) return file_.parent_path() / *device;
  if (const Result<std::string> text = ReadChecked(file_); !text) return text.Error();
  return Failure{"registry.ini names no device for " + std::string(port)};
}

Result<void> Registry::MapPort(std::string_view port, const std::filesystem::path& device) {
  return Write(kPortsKey, port, device.native());
}

std::vector<ActiveDriver> Registry::ActiveDrivers() const {
  const std::string text = GoodText();
  const Result<std::vector<Line>> lines = Parse(text);
  std::vector<ActiveDriver> drivers;
  for (const Line& line : *lines) {
    if (!line.name.empty() && SameKey(line.key, kActiveDriversKey)) {
      drivers.push_back({ToUpper(line.name), std::string(line.value)});
    }
  }
  return drivers;
}

Result<void> Registry::AddActiveDriver(std::string_view port, std::string_view driver) {
  return Write(kActiveDriversKey, port, driver);
}

std::uint32_t ReadRegistryDword(std::string_view key, std::string_view name, std::uint32_t fallback) {
  return ParseNumber<std::uint32_t>(ReadRegistryString(key, name, "")).value_or(fallback);
}

std::string ReadRegistryString(std::string_view key, std::string_view name, std::string_view fallback) {
  return Registry::Instance().Read(key, name).value_or(std::string(fallback));
}

}  // namespace plotvista
