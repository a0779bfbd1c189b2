#include <algorithm>

#include "base/text.h"
#include "platform/serial/nmea_com_port.h"
#include "platform/serial/refused_ports.h"
#include "receiver/nmea/nmea_output.h"
#include "setup/setup_pages.h"

namespace plotvista {
namespace {

constexpr int kBaudRates[] = {1200, 2400, 4800, 9600, 19200, 38400, 57600, 115200};
constexpr int kDataBits[] = {7, 8};
constexpr int kLinkPortNumber = 1;

int PortNumber() {
  constexpr std::size_t kDigitOfName = std::string_view("COM").size();
  const std::string name = ReadSettings(setting::NmeaPortName);
  return name.size() > kDigitOfName && IsDigit(name[kDigitOfName]) ? name[kDigitOfName] - '0' : 0;
}

/// The port in use cannot be opened a second time, so it is not among the free ones.
Options PortOptions() {
  std::vector<int> numbers = ListFreeComPorts();
  numbers.insert(numbers.end(), {kLinkPortNumber, std::max(PortNumber(), kLinkPortNumber)});
  std::ranges::sort(numbers);
  numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
  Options options;
  for (const int number : numbers) options.emplace_back(ComPortName(number), number);
  return options;
}

void ChoosePort(int number) {
  WriteSettings(setting::NmeaPortName, ComPortName(number));
  ApplyNmeaSettings();
}

}  // namespace

void ApplyNmeaSettings() {
  const bool wanted = ReadSettings(setting::NmeaOutputOn);
  TheNmeaOutput().ApplySettings();
  const bool refused = !ReadSettings(setting::NmeaOutputOn) || TheNmeaOutput().IsWaitingForPort();
  if (wanted && refused) ShowError(TextId::CannotOpenComPort, RefusalOfPort(ReadSettings(setting::NmeaPortName)));
}

void OpenNmeaSetup() {
  FormScreen& form = OpenForm(TextId::NmeaOutput);
  form.AddSwitch(TextId::NmeaOutput, Bind(setting::NmeaOutputOn, ApplyNmeaSettings));
  form.AddChoice<int>(TextId::Port, {PortNumber, ChoosePort}, PortOptions());
  form.AddChoice(TextId::BitsPerSecond, Bind(setting::NmeaPortBaud, ApplyNmeaSettings), Numbers(kBaudRates));
  form.AddChoice(TextId::DataBits, Bind(setting::NmeaPortDataBits, ApplyNmeaSettings), Numbers(kDataBits));
  form.AddChoice(TextId::Parity, Bind(setting::NmeaPortParity, ApplyNmeaSettings),
                 {{TextId::ParityNone, Parity::None},
                  {TextId::ParityOdd, Parity::Odd},
                  {TextId::ParityEven, Parity::Even},
                  {TextId::ParitySpace, Parity::Space}});
  // The speed for a host computer, from the next start on.
  form.AddChoice<int>(std::string(Text(TextId::BaudRate)) + " (PC)", {ReadLinkBaudCode, WriteLinkBaudCode},
                      {{TextId::Baud1200, 0},
                       {TextId::Baud4800, 1},
                       {TextId::Baud9600, 2},
                       {TextId::Baud19200, 3},
                       {TextId::Baud57600, 4},
                       {TextId::Baud115200, 5}});
}

}  // namespace plotvista
