#include "receiver/host/receiver_commands.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/text.h"
#include "core/geodesy/ellipsoid.h"
#include "core/store/memory_file.h"
#include "core/store/settings.h"
#include "core/text/number_parse.h"
#include "receiver/host/command_fields.h"
#include "receiver/ports/data_port_table.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/solution/base_output.h"
#include "receiver/solution/engine_interface.h"
#include "surveydata/antenna.h"
#include "surveydata/site_id.h"

namespace plotvista {
namespace {

/// `run` is false when it refuses, and has then changed nothing.
struct Command {
  std::string_view word;
  bool (*run)(CommandFields&);
};

/// Nothing for a word that the table lacks.
std::optional<bool> Run(std::span<const Command> table, std::string_view word, CommandFields& fields) {
  const auto command = std::ranges::find(table, word, &Command::word);
  if (command == table.end()) return std::nullopt;
  return command->run(fields);
}

void SendAckNak(HostChannel& channel, bool accepted) {
  std::string reply = accepted ? "$DUROV,ACK" : "$DUROV,NAK";
  AppendNmeaChecksum(reply);
  channel.WriteHostLink(reply);
}

// Antenna and recording. Lengths are metres.

bool SetAntennaHeight(CommandFields& fields) {
  constexpr double kGreatestHeight = 99;
  const std::optional<double> height = fields.Number(0, kGreatestHeight);
  if (!height) return false;
  WriteSettings(setting::AntennaHeight, *height);
  TheEngine().ChangeHeigth(*height);
  return true;
}

bool SetSlantAntenna(CommandFields& fields) {
  constexpr double kGreatestLength = 6.4;
  constexpr double kGreatestOffset = 10.24;
  const std::optional<double> slant = fields.Number(0, kGreatestLength, 0);
  const std::optional<double> radius = fields.Number(0, kGreatestLength, 0);
  const std::optional<double> offset = fields.Number(0, kGreatestOffset, 0);
  if (!slant || !radius || !offset) return false;
  WriteSettings(setting::AntennaHeightType, AntennaHeightType::Slant);
  WriteSettings(setting::AntennaHeight, *slant);
  WriteSettings(setting::AntennaRadius, *radius);
  WriteSettings(setting::AntennaPhaseCenterOffset, *offset);
  WriteSettings(setting::AntennaShmpOffset, 0.0);  // The host's offset begins where the slant height ends.
  return true;
}

bool SwitchRecording(CommandFields& fields) {
  const std::string_view wanted = fields.Word();
  if (wanted == "Y") return TheRawDataRecorder().StartRawDataSession();
  if (wanted == "N") TheRawDataRecorder().StopRawDataSession();
  return wanted == "N";
}

bool SetRecordingInterval(CommandFields& fields) {
  constexpr int kLongestSeconds = 255;
  constexpr int kDefaultSeconds = 20;
  const std::optional<int> seconds = fields.Integer(1, kLongestSeconds, kDefaultSeconds);
  if (seconds) WriteSettings(setting::RawDataInterval, *seconds);
  return seconds.has_value();
}

bool SetDataVolume(CommandFields& fields) {
  const std::optional<int> card = fields.Integer(0, 1, 0);
  if (!card || (*card == 1 && !IsVolumePresent(Volume::Card))) return false;
  WriteSettings(setting::DataVolume, *card == 1 ? DataVolume::Card : DataVolume::Internal);
  return true;
}

bool SetReceiverId(CommandFields& fields) {
  const std::string id = ToUpper(fields.Word());
  const auto isAllowed = [](char c) { return IsDigit(c) || IsUpper(c); };
  if (id.empty() || id.size() > kReceiverIdLength || !std::ranges::all_of(id, isAllowed)) return false;
  WriteSettings(setting::ReceiverId, id);
  return true;
}

void SetSiteName(std::string_view name) {
  if (!name.empty()) WriteSettings(setting::PointName, ToFourCharacters(name));
}

// The engine

constexpr int kZenithDegrees = 90;
constexpr double kDefaultSigma = 0.01;

bool SetEngineElevationMask(CommandFields& fields) {
  constexpr int kDefaultDegrees = 5;
  const std::optional<int> degrees = fields.Integer(0, kZenithDegrees, kDefaultDegrees);
  if (degrees) TheEngine().SetPem(*degrees);
  return degrees.has_value();
}

bool SetEngineKnownPoint(CommandFields& fields) {
  constexpr double kGreatestHeight = 9999.9999;
  constexpr double kGreatestSigma = 99.999;
  const std::optional<LatLon> position = fields.Position();
  const std::optional<double> height = fields.Number(-kGreatestHeight, kGreatestHeight);
  const std::optional<double> latitudeSigma = fields.Number(0, kGreatestSigma, kDefaultSigma);
  const std::optional<double> longitudeSigma = fields.Number(0, kGreatestSigma, kDefaultSigma);
  const std::optional<double> heightSigma = fields.Number(0, kGreatestSigma, kDefaultSigma);
  if (!position || !height || !latitudeSigma || !longitudeSigma || !heightSigma) return false;
  TheEngine().SetKpi(
      {position->latitude, position->longitude, *height, {*latitudeSigma, *longitudeSigma, *heightSigma}});
  return true;
}

bool SetEngineFastMode(CommandFields& fields) {
  const std::string_view mode = fields.Word();
  if (!mode.empty() && mode != "ON" && mode != "OFF") return false;
  TheEngine().SetTtFstMode(mode != "OFF");
  return true;
}

bool SetEngineFixConfidence(CommandFields& fields) {
  constexpr double kLevels[] = {0, 95, 99, 99.9};
  constexpr double kDefaultPercent = 99;
  const std::optional<double> percent = fields.Number(0, 100, kDefaultPercent);
  if (!percent || std::ranges::count(kLevels, *percent) == 0) return false;
  TheEngine().SetAfp(*percent);
  return true;
}

bool ResetEngine(CommandFields&) {
  TheEngine().RequestReset();
  return true;
}

/// The receiver's models for vehicles, 3 to 5, all become the engine's adaptive one.
bool SetEngineDynamics(CommandFields& fields) {
  constexpr int kWalking = static_cast<int>(engine::DynamicsModel::Walking);
  constexpr int kLastReceiverModel = 5;
  constexpr int kAdaptive = static_cast<int>(engine::DynamicsModel::Adaptive);
  const std::optional<int> model = fields.Integer(0, kLastReceiverModel, kWalking);
  if (model) TheEngine().SetDynamic(*model > kWalking ? kAdaptive : *model);
  return model.has_value();
}

/// "OFF" too needs a length.
bool SetEngineArrowBaseline(CommandFields& fields) {
  constexpr double kGreatestLength = 9.999;
  constexpr double kDefaultDegrees = 5;
  const std::string_view mode = fields.Word();
  const std::optional<double> length = fields.Number(0, kGreatestLength);
  const std::optional<double> tilt = fields.Number(0, kZenithDegrees, kDefaultDegrees);
  const std::optional<double> sigma = fields.Number(0, 1, kDefaultSigma);
  if (!length || !tilt || !sigma) return false;
  if (mode == "ON") TheEngine().SetBar(*length, *sigma, static_cast<int>(std::lround(*tilt)));
  if (mode == "OFF") TheEngine().SetBarOff();
  return mode == "ON" || mode == "OFF";
}

// The base station

bool StartBase(CommandFields&) {
  TheBaseOutput().StartBaseCorrectionOutput();
  return true;
}

bool StopBase(CommandFields&) {
  TheBaseOutput().StopBaseCorrectionOutput();
  return true;
}

bool SetBaseAntennaName(CommandFields& fields) {
  const std::string_view name = fields.Word();
  if (!name.empty() && !FindAntennaTypeByName(name)) return false;
  TheEngine().ChangeAntName(name);
  TheRawDataRecorder().WriteRawDataEvent(FormatAntennaNote(name));  // A base station need not be recording.
  return true;
}

bool SetBasePosition(CommandFields& fields) {
  constexpr double kGreatestHeight = 99999.9999;
  const std::optional<LatLon> position = fields.Position();
  const std::optional<double> height = fields.Number(-kGreatestHeight, kGreatestHeight);
  if (!position || !height) return false;
  const Ecef antenna = GeodeticToEcef({*position, static_cast<float>(*height)});
  TheEngine().ChangePos({antenna.x, antenna.y, antenna.z});
  return true;
}

bool SetBaseStationId(CommandFields& fields) {
  const std::optional<int> id = fields.Integer(1, setting::BaseStationId.last);
  if (id) TheEngine().ChangeID(*id);
  return id.has_value();
}

bool RunBaseCommand(CommandFields& fields) {
  static constexpr Command kBaseCommands[] = {
      {"BAS", StartBase},       {"OFF", StopBase},         {"BAN", SetBaseAntennaName},
      {"POS", SetBasePosition}, {"STI", SetBaseStationId},
  };
  return Run(kBaseCommands, fields.Word(), fields).value_or(false);
}

/// A corrections port that the table lacks takes a rebuild, which closes this port too: so the answer goes first.
void UpdateCorrectionsPort(HostChannel& channel) {
  const bool known = TheDataPorts().ConfigureCorrectionsPort();
  if (known) TheDataPorts().SelectCorrectionsPortTask();
  SendAckNak(channel, true);
  if (!known) TheDataPorts().StartDataPortTasks();
}

// The receiver's "ELM", "FIL", "CPD,MTP" and "CPD,MOD" mean nothing here, and go unanswered like any unknown word.
constexpr Command kSetCommands[] = {
    {"ANH", SetAntennaHeight},       {"ANT", SetSlantAntenna},     {"REC", SwitchRecording},
    {"RCI", SetRecordingInterval},   {"MEM", SetDataVolume},       {"UID", SetReceiverId},
    {"PEM", SetEngineElevationMask}, {"KPI", SetEngineKnownPoint}, {"RT3", RunBaseCommand},
};
constexpr Command kRtkCommands[] = {
    {"FST", SetEngineFastMode}, {"AFP", SetEngineFixConfidence}, {"RST", ResetEngine},
    {"DYN", SetEngineDynamics}, {"BAR", SetEngineArrowBaseline},
};

}  // namespace

void HandleReceiverSetCommand(HostChannel& channel, std::string_view fields, const std::function<void()>& requestExit) {
  CommandFields command(fields);
  const std::string_view word = command.Word();
  if (word == "EXIT") {
    const bool saved = static_cast<bool>(SaveMemoryFile());  // The host can still make room for what would be lost.
    SendAckNak(channel, saved);
    if (saved) requestExit();
  } else if (word == "DGPS") {
    command.Word() == "UPDATE" ? UpdateCorrectionsPort(channel) : SendAckNak(channel, false);
  } else if (word == "SIT") {
    SetSiteName(command.Word());
  } else {
    const auto accepted = word == "CPD" ? Run(kRtkCommands, command.Word(), command) : Run(kSetCommands, word, command);
    if (accepted) SendAckNak(channel, *accepted);
  }
}

void HandleReceiverBinaryCommand(HostChannel& channel, std::string_view fields) {
  const std::string_view word = SentenceFields(fields).NextNmeaField();
  if (word != "DSE") return;
  const std::string note(TextField(fields, word.size() + 1));
  SendAckNak(channel, note.starts_with('%') && TheRawDataRecorder().WriteRawDataEvent(note + "\r\n"));
}

}  // namespace plotvista
