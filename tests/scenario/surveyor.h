#pragma once

#include "survey/survey_session_screen.h"
#include "tests/scenario/unit.h"

namespace plotvista::test {

constexpr std::uint64_t kPlenty = 1 << 30;
const sky::Ecef kMark = sky::PlaceAt(43.735, 7.42, 58);

inline sky::Station Standing() {
  sky::Station station;
  station.track = sky::StandAt(AntennaOver(kMark));
  return station;
}

struct KindOfSurvey {
  const char* name;
  ReceiverMode mode;
  const char* kind;
  const char* alarm;
};

/// A unit that shows metres and records each epoch.
struct SurveyUnit : Unit {
  SurveyUnit() {
    WithStoredData([] {
      WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
      WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
      WriteSettings(setting::RawDataInterval, 1);
    });
  }

  /// Before the start.
  void RecordOnCard() {
    InsertCard();
    WithStoredData([] { WriteSettings(setting::DataVolume, DataVolume::Card); });
  }

  void StartIn(ReceiverMode mode) {
    WithStoredData([mode] { WriteSettings(setting::ReceiverMode, mode); });
    StartAtPage();
    ASSERT_TRUE(WaitForPosition());
  }

  void StartSurvey(std::string_view kind) {
    Screen().Press(Key::Survey);
    Choose({"Survey mode", kind, "Start"});
    ASSERT_TRUE(Screen().Front<SurveySessionScreen>());
  }

  void EndSurvey() {
    Screen().Press(Key::Escape);
    AnswerYes();
  }

  /// What stands below or beside the caption.
  std::string Value(std::string_view caption) {
    const std::vector<std::string> texts = Screen().Texts();
    const auto found = std::ranges::find(texts, caption);
    return texts.end() - found < 2 ? "no " + std::string(caption) : found[1];
  }
};

class Surveyor : public testing::Test, protected SurveyUnit {};

}  // namespace plotvista::test
