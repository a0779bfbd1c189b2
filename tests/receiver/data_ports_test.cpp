#include <gmock/gmock.h>

#include "tests/support/receiver/test_link.h"

namespace plotvista {
namespace {

using namespace std::chrono_literals;
using test::Eventually;
using test::ReadUntil;
using testing::ElementsAre;

struct DataPortThreads : testing::Test, test::TestLink {
  static void Configure(std::string_view name, std::string_view value) {
    ASSERT_TRUE(Registry::Instance().Write(kDgpsConfigurationKey, name, value));
  }

  /// True once the host link has been given `text` on that port.
  bool Deliver(PseudoTerminal& terminal, const std::string& port, const std::string& text) {
    terminal.Write(AsBytes(text));
    return AdvanceUntil([&] { return host.input.Get()[port].ends_with(text); });
  }
};

using PortDiscovery = DataPortThreads;

TEST_F(PortDiscovery, TakesAllComPortsOrOnlyThoseInUse) {
  const std::pair<std::string_view, std::string_view> drivers[] = {
      {"COM4:", kSerialDriver},      {"GPS2:", kSerialDriver}, {"COM5:", kVirtualSerialDriver},
      {"COM6:", kUsbFunctionDriver}, {"COM1:", kSerialDriver}, {"IRD3:", kSerialDriver}};
  for (const auto& [name, driver] : drivers) ASSERT_TRUE(Registry::Instance().AddActiveDriver(name, driver));
  const DiscoveredPort com1{"COM1:"}, com4{"COM4:"}, usb{"COM6:", PortKind::UsbFunction};

  Configure("ComPort", "COM4:");
  EXPECT_THAT(DiscoverComPorts(""), ElementsAre(com4, usb, com1));
  EXPECT_THAT(DiscoverComPorts("GPS2:"), ElementsAre(com1));
  EXPECT_THAT(DiscoverComPorts("COM5:"), ElementsAre(com1));
  Configure("ModeIndex", "1");
  EXPECT_THAT(DiscoverComPorts("IRD3:"), ElementsAre(com4, com1, DiscoveredPort{"IRD3:"}));
}

TEST_F(DataPortThreads, CorrectionsReachTheEngineOnlyFromTheirPortInASurveyMode) {
  PseudoTerminal com1 = PlugInDataPort("COM1:");
  PseudoTerminal com3 = PlugInDataPort("COM3:");
  Configure("ComPort", "com3:");
  Configure("Baud", "38400");
  SetStatus(Status::SurveyModeFlag);
  link.Start();
  ASSERT_TRUE(Deliver(com3, "COM3:", "mode index 0 "));
  EXPECT_EQ(com3.BaudRate(), 9600);

  Configure("ModeIndex", "2");
  link.OpenDataPorts();
  EXPECT_EQ(com3.BaudRate(), 38400);
  ASSERT_TRUE(Deliver(com3, "COM3:", "first "));
  ASSERT_TRUE(Deliver(com1, "COM1:", "other port "));
  ClearStatus(Status::SurveyModeFlag);
  ASSERT_TRUE(Deliver(com3, "COM3:", "navigating "));

  SetStatus(Status::SurveyModeFlag);
  Configure("ComPort", "COM1:");
  EXPECT_TRUE(TheDataPorts().ConfigureCorrectionsPort() && TheDataPorts().SelectCorrectionsPortTask());
  EXPECT_EQ(com1.BaudRate(), 38400);
  ASSERT_TRUE(Deliver(com3, "COM3:", "no longer "));
  ASSERT_TRUE(Deliver(com1, "COM1:", "second"));
  EXPECT_EQ(engine.base.Get(), "first second");

  Configure("ComPort", "COM7:");
  EXPECT_FALSE(TheDataPorts().ConfigureCorrectionsPort() || TheDataPorts().SelectCorrectionsPortTask());
}

TEST_F(DataPortThreads, PacketsAreReadApartFromLines) {
  PseudoTerminal com3 = PlugInDataPort("COM3:");
  ASSERT_TRUE(Registry::Instance().AddActiveDriver("COM4:"));
  link.Start();
  const auto port = TheDataPorts().LinkPort();
  ASSERT_EQ(port->Name(), "COM3:");
  ASSERT_TRUE(Deliver(com3, "COM3:", "ab"));
  EXPECT_EQ(port->WaitDataPortByte(0ms, {}), 'a');
  port->DiscardDataPortAll();
  EXPECT_FALSE(port->WaitDataPortByte(0ms, {}));

  EXPECT_TRUE(port->SetDataPortBaudCode(5));
  EXPECT_FALSE(port->SetDataPortBaudCode(6) || port->SetDataPortBaudCode(-1));
  EXPECT_EQ(com3.BaudRate(), 115200);
  EXPECT_FALSE(TheDataPorts().Find("COM4:")->WriteDataPort(AsBytes("no device")));
}

TEST_F(DataPortThreads, TheHostFindsTheFactorySpeedAtEachStartAndKeepsItsOwnUntilTheEnd) {
  PseudoTerminal com1 = PlugInDataPort("COM1:");
  {
    SerialPort anEarlierRun;
    ASSERT_TRUE(anEarlierRun.Open("COM1:") && anEarlierRun.SetBaudRate(57600));
  }
  link.Start();
  EXPECT_EQ(com1.BaudRate(), 9600);
  EXPECT_TRUE(TheDataPorts().LinkPort()->SetDataPortBaudCode(5));
  link.OpenDataPorts();
  EXPECT_EQ(com1.BaudRate(), 115200);
}

TEST_F(DataPortThreads, EachFailureOfAPortIsToldOnce) {
  const std::string com2 = "[Ports]\nCOM2: = " + PlugIn("COM2:").Path().native() + "\n";
  const std::string active = "[Drivers\\Active]\nCOM2: = Drivers\\BuiltIn\\Serial\n";
  const std::string corrections = "[Software\\Korvane\\DGPSConfiguration]\nModeIndex = 1\n";
  const std::pair<std::string, std::string> cases[] = {
      {"[Ports]", "registry.ini names no device for GPS2:"},
      {"[Port]\nGPS2: = /dev/ttyS0", "registry.ini:2: there is no section [Port]"},
      {"[Ports]\nGPS: = /dev/ttyS0", "registry.ini:2: GPS: is neither GPS2: nor"},
      {"[Ports]\nGPS2: = /dev/absent", "cannot open GPS2: (/dev/absent): No such file"},
      {"[Ports]\nGPS2: = \"/dev/ttyS0\"", "/\"/dev/ttyS0\"): No such file"},
      {"[Ports]\nGPS2: = /dev/null", "cannot open GPS2: (/dev/null): it is not a serial port"},
      {active, "registry.ini names no device for COM2:"},
      {"[Ports]\nCOM2: = /dev/absent\n" + active, "cannot open COM2: (/dev/absent): No such file"},
      {com2 + active + corrections + "ComPort = COM2:\nBaud = 11520", ") to 11520 baud"},
      {com2 + active + corrections + "ComPort = COM2", "registry.ini has no data port COM2 under"},
  };
  for (const auto& [registry, message] : cases) {
    test::WriteText(Root() / "registry.ini", "\xEF\xBB\xBF" + registry);
    testing::internal::CaptureStderr();
    EXPECT_TRUE(Registry::Instance().Load());
    Registry::Instance().ReportSlips({});
    link.Start();
    EXPECT_TRUE(rig.RunFor(5s));
    link.Stop();
    const std::string errors = testing::internal::GetCapturedStderr();
    const std::size_t at = errors.find(message);
    EXPECT_TRUE(at != std::string::npos && errors.find(message, at + 1) == std::string::npos) << message << "\n"
                                                                                              << errors;
  }
}

TEST_F(DataPortThreads, DataFlowsAgainAfterUnplugging) {
  ASSERT_TRUE(Registry::Instance().AddActiveDriver("COM3:"));
  ASSERT_TRUE(Registry::Instance().AddActiveDriver("COM6:", kUsbFunctionDriver));
  std::map<std::string, PseudoTerminal> cables;
  for (const char* name : {"COM3:", "COM6:"}) cables.emplace(name, PlugIn(name));
  link.Start();

  for (const std::string name : {"COM3:", "COM6:"}) {
    ASSERT_TRUE(Deliver(cables.at(name), name, "before"));
    cables.erase(name);
    EXPECT_FALSE(TheDataPorts().Find(name)->WriteDataPort(AsBytes("lost")));
    PseudoTerminal cable = PlugIn(name);
    ASSERT_TRUE(AdvanceUntil([&] {
      cable.Write(AsBytes("x"));
      return host.input.Get()[name].ends_with('x');
    }));
    EXPECT_TRUE(TheDataPorts().Find(name)->WriteDataPort(AsBytes("after\n")));
    EXPECT_THAT(ReadUntil(cable), testing::EndsWith("after\n"));
  }
}

TEST_F(DataPortThreads, CorrectionsFlowFromADeviceThatIsPluggedInAfterTheStart) {
  PlugInDataPort("COM3:");  // And out again: the registry keeps its path.
  Configure("ModeIndex", "1");
  Configure("ComPort", "COM3:");
  Configure("Baud", "38400");
  SetStatus(Status::SurveyModeFlag);
  link.Start();
  EXPECT_FALSE(TheDataPorts().Find("COM3:")->WriteDataPort(AsBytes("lost")));

  PseudoTerminal radio = PlugIn("COM3:");
  ASSERT_TRUE(AdvanceUntil([&] {
    radio.Write(AsBytes("x"));
    return engine.base.Get().ends_with('x');
  }));
  EXPECT_EQ(radio.BaudRate(), 38400);
}

TEST_F(DataPortThreads, APortThatIsRefusedAtTheStartIsTakenUpLater) {
  PseudoTerminal com3 = PlugInDataPort("COM3:");
  std::optional<SerialPort> otherProgram(std::in_place);
  ASSERT_TRUE(otherProgram->Open("COM3:"));
  link.Start();
  EXPECT_FALSE(TheDataPorts().Find("COM3:")->WriteDataPort(AsBytes("refused")));
  otherProgram.reset();
  ASSERT_TRUE(AdvanceUntil([&] { return TheDataPorts().Find("COM3:")->WriteDataPort(AsBytes("taken up\n")); }));
  EXPECT_EQ(ReadUntil(com3), "taken up\n");
  EXPECT_TRUE(Deliver(com3, "COM3:", "heard"));
}

TEST_F(DataPortThreads, ReleasedPortsAreFreeEvenWithAWriterStuckOnOne) {
  PseudoTerminal com1 = PlugInDataPort("COM1:");
  link.Start();
  const Thread writer("writer", [port = TheDataPorts().LinkPort()](std::stop_token) {
    EXPECT_FALSE(port->WriteDataPort(Bytes(1'000'000, '\n')));
  });
  ReadUntil(com1);
  link.ReleaseDataPorts();
  EXPECT_EQ(TheDataPorts().LinkPort(), nullptr);
  EXPECT_TRUE(SerialPort().Open("COM1:"));

  link.OpenDataPorts();
  EXPECT_TRUE(Deliver(com1, "COM1:", "served again"));
}

TEST_F(DataPortThreads, AServiceThatRebuildsTheTableGetsANewRound) {
  struct Rebuilder : PortService {
    void AttachPorts(const DataPorts&) override { Note("attach"); }
    void ServeDataPort(DataPort& port, const std::stop_token&) override {
      Note(port.IsOpen() ? port.Name() : "closed");
      if (calls.Get().size() == 2) TheDataPorts().StartDataPortTasks();
    }
    void Note(const std::string& call) {
      calls.Update([&](auto& all) { all.push_back(call); });
    }

    test::Guarded<std::vector<std::string>> calls;
  } service;

  const PseudoTerminal cables[] = {PlugInDataPort("COM1:"), PlugInDataPort("COM3:")};
  TheDataPorts().StartDataPortTasks();
  PortPollerTask poller(TheDataPorts(), service);
  const Thread thread("poller", poller);
  ASSERT_TRUE(Eventually([&] { return service.calls.Get().size() >= 5; }));
  EXPECT_THAT(service.calls.Get(), ElementsAre("attach", "COM1:", "attach", "COM1:", "COM3:"));
}

}  // namespace
}  // namespace plotvista
