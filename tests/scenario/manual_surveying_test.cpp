// docs/surveying.md

#include "platform/serial/serial_port.h"
#include "tests/scenario/manual.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

TEST_F(Manual, ANationalGridIsShownBesideLatitudeAndLongitude) {
  StartInTown();
  OpenFromMenu("Setup");
  Choose({"Coord System", "Secondary", "Format", "German", "Zone", "3"});
  Screen().Press(Key::Escape, 2);
  Choose({"Nav Screens", "Position 2"});
  Screen().Press(Key::Escape, 2);
  Screen().Press(Key::NextPage, 4);
  Screen().ExpectTexts({"WGS84  Lat/Lon", "3 56566", "545182", "GERMA  German"});
  Screen().ExpectTidy("national-grid");
}

TEST_F(Manual, AGridOfOnesOwnTakesThePositionsOfMaps) {
  StartInTown();
  OpenFromMenu("Setup");
  Choose({"Coord System", "Primary", "Format", "User Grid", "User Grid", "Projection", "Trans Merc"});
  Enter("Longitude of origin", {"173E"});
  Enter("Scale factor", {"0.9996"});
  Enter("False east at origin", {"1600000"});
  Enter("False north at origin", {"10000000"});
  Screen().ExpectTidy("user-grid");
  Choose({"Save"});
  Screen().Press(Key::Escape, 3);

  EnterControlPoint("PIL1", {"1748735.5", "5427916.25"});
  Enter("Ellipsoidal Elevation", {"20"});
  Screen().Press(Key::Escape, 3);
  OpenFromMenu("Setup");
  Choose({"Coord System", "Primary", "Format", "Lat/Lon"});
  Screen().Press(Key::Escape, 3);
  Screen().Press(Key::Survey);
  Choose({"Control Points", "PIL1"});
  Screen().ExpectTexts({"41°17'11.407", "174°46'34.317"});  // As PROJ has it for EPSG:2193
}

TEST_F(Manual, APointOfANationalGridGetsItsHeightOnWgs84) {
  StartInTown();
  OpenFromMenu("Setup");
  Choose({"Coord System", "Primary", "Format", "German", "Zone", "3"});
  EnterControlPoint("PIL1", {"3565563.25", "5450079"});
  Screen().Press(Key::Escape);
  AnswerYes();

  OpenFromMenu("Setup");
  Choose({"Coord System", "Primary", "Format", "Lat/Lon"});
  Screen().ExpectTexts({"WGS84"});
  Screen().Press(Key::Survey);
  Choose({"Control Points", "PIL1"});
  Enter("Ellipsoidal Elevation", {"449.95"});
  Screen().Press(Key::Escape);

  OpenFromMenu("Base Station");
  Choose({"Control Point", "PIL1"});
  Screen().ExpectTexts({"49°11'03.6", "009°53'53.9", "+449.950m"});  // The position as PROJ has it for EPSG:31467
}

TEST_F(Manual, ABaseIsSetUpOverAPoint) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  StartInTown();
  OpenFromMenu("Setup");
  Choose({"Coord System", "Primary", "Format", "UTM"});
  Screen().Press(Key::Escape, 3);

  Screen().Press(Key::Survey);
  Choose({"Control Points"});
  Enter("New", {"PIL1"});
  Choose({"Enter Coordinates", "Position"});
  Screen().ExpectTexts({"North"});
  Enter("North", {"32565560.1", "5450083.2"});
  Enter("Ellipsoidal Elevation", {"449.95"});

  OpenFromMenu("Base Station");
  Choose({"Control Point", "PIL1"});
  Enter("Antenna Height", {"2"});
  Choose({"Height Type", "Vertical"});
  Screen().ExpectTidy("base-form");
  Choose({"Start"});
  RunFor(2s);
  Screen().ExpectTexts({"Base Station Status", "PIL1", "32 565560.100E  5450083.200N", "449.950", "COM1:"});

  Choose({"Stop"});
  AnswerYes();
  OpenFromMenu("Base Station");
  Screen().ExpectTexts({"32 565560.100E  5450083.200N", "+449.950"});
}

TEST_F(Manual, APointIsMeasuredAndItsFixChecked) {
  StartInTown();
  Screen().Press(Key::Survey);
  Choose({"Survey mode", "Logging Point"});
  Enter("Antenna Height", {"2"});
  Choose({"Height Type", "Vertical"});
  Enter("Time on site (sec)", {"5"});
  Screen().ExpectTidy("survey-form");
  Choose({"Start"});
  Screen().ExpectTexts({"Fixed"});
  WalkTo(30, 20);
  Screen().Press(Key::Survey);
  ASSERT_TRUE(WaitForText("0001 Fixed", 8s));
  Screen().ExpectTidy("measured-point");

  Screen().Press(Key::NextPage);
  OpenFromMenu("Initialize RTK");
  Choose({"On the Fly"});
  ASSERT_TRUE(WaitForText("Initialization completed.", 120s));
  Screen().Press({Key::Enter, Key::Survey});
  Choose({"Done"});
  AnswerYes();
}

TEST_F(Manual, APointIsStakedOut) {
  StartInTown();
  Screen().Press({Key::Mark, Key::Up, Key::Up, Key::Up, Key::Enter});
  for (const std::string_view line : {"491200.5N", "0095401E"}) {
    Screen().Type(line);
    Screen().Press(Key::Enter);
  }
  Screen().Press(Key::Enter);
  Screen().Type("450.2");
  Screen().Press(Key::Enter);
  Screen().TapText("Save");

  Screen().Press(Key::Survey);
  Choose({"Survey mode", "Stakeout"});
  Enter("Time on site (sec)", {"5"});
  Choose({"Start"});
  Screen().ExpectTexts({"Fixed"});
  Choose({"Stakeout to", "WPT001"});
  WalkTo(5, 8);
  Screen().ExpectTidy("stakeout-compass");
  WalkTo(15.2, 19.9);
  Screen().ExpectTexts({"Fill", "Store"});
  Screen().ExpectTidy("stakeout");
  Choose({"Store"});
  ASSERT_TRUE(WaitForText("0001 Fixed", 8s));
  Choose({"Done"});
  AnswerYes();
}

}  // namespace
}  // namespace plotvista::test
