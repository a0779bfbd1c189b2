#include <gtest/gtest.h>

#include "base/text.h"
#include "engine/common/settings/settings_keys.h"

// The parameter files as they would be if they spelt out every default.

namespace plotvista::engine {
namespace {

constexpr std::string_view kDataInFile = R"file(
Base b-file : \\Temp\bbase.000
Rover b-file : \\Temp\brover.000
SP3 Precise orbits : \\Temp\path_to_sp3_orbits
Antenna info file : \\Temp\antinfo.par
Base antenna name : unknown
Rover antenna name : unknown
FKP f-file : \\Temp\ffkp.000
MAC n-file : \\Temp\nmac.000
WAAS corrections w-file : \\Temp\none
WAAS corrections SV number (0 means auto) : 0
Process start time, sec : -1.0
Process end time, sec : -1.0
Epoch interval, sec : 0.0
Forbidden SV's, example 1,30,48 :
Elevation cut off angle [deg] : 0
Static Base : Y
Use P1 slot : N
Allow Debug Output : Y
Use supplementary data : Y
Ionosphere params file name : \\Temp\iono.par
'Main.ini' file name : \\Temp\main.ini
'Supp.ini' file name : \\Temp\supp.ini
'Fst.ini' file name : \\Temp\fst.ini
'Kfp.ini' file name : \\Temp\kfp.ini
'PP.tst' file name : \\Temp\pp.tst
Arrow initialization file name : \\Temp\arrow.in
Base coord. file name : \\Temp\base.coo
Base Line coord. file name : \\Temp\baseline.in
)file";

constexpr std::string_view kMainFile = R"file(
USE GLONASS : Y
USE WAAS : Y
L1 code : Y
L1 carrier : Y
L2 code : Y
L2 carrier : Y
Iono-free only combination : N
Code Data Decimation, sec : 1.0
Snr cut off level, dBHz : 26
Elevation cut-off angle, degrees : 5
Ambiguities fixing cut-off angle, degrees : 5.0
Kinematics model : 7
Clock model : 0
Ionosphere estimation : Y
Klobuchar ionosphere compensation : Y
Troposphere estimation : Y
Wet Troposphere compensation : Y
Inter-band code bias estimation : Y
L2-L1 antenna phase center vertical offset estimation : N
KPI initialisation : N
ARROW operation : N
Ambiguity fixing strategy : 0
Ambiguity fixing reliability : 2
Allow Glonass Fix : Y
Enable flying Rtk : Y
Ambiguity Search Decimation, sec : 1.0
Max range for instant fix, km : 20.0
Max range for fix, km : 60.0
)file";

constexpr std::string_view kSuppFile = R"file(
Apply code smoothing corrections : Y
Weighting multipath by elevation : Y
Apply SNR information : Y
SNR to set NonCoherent flag : 35
Process cycle slip warning : 0
GPS code1 sigma, meter : 3.0
GPS carr1 sigma, cycle L1 : 0.05
GPS code2 sigma, meter : 3.0
GPS carr2 sigma, cycle L2 : 0.05
SBAS code1 sigma, meter : 3.0
SBAS carr1 sigma, cycle L1 : 0.05
GLONASS code1 sigma, meter : 3.0
GLONASS carr1 sigma, cycle L1 : 0.05
GLONASS code2 sigma, meter : 3.0
GLONASS carr2 sigma, cycle L2 : 0.05
Noise correlation interval, seconds : 2
Multipath correlation interval, seconds : 100
Primary band : 1
Codes combination : 2
Carriers combination : 1
Preset alpha : 0.0
Decorr Ionosphere Ppm : 0.0
Decorr Weight Iono By Elevation : Y
Decorr Tropo Scale Sigma : 0.0
Decorr Orbit Error Ppm : 0.0
Use satellites without FKP : Y
Trust zero fkp : Y
Ionosphere ppm scale for satellites with FKP : 1.0
Measurement covar scale for satellites without FKP : 1.0
Do not search ambiguity with Sats less than : 5
Do not search ambiguity with GST higher than, meters : 2.0
Ambiguity ratio smoothing interval, epochs : 0
Ambiguity stability interval, epochs : 0
Number of integers searched : 10
Minimum number of DD to start partial fixing : 800
Maximum number of ambiguities to deselect : 2
Minimum time to start partial fixing, seconds : 100
Maximum GST to start partial fixing, meters : 0.5
Inflating thresholds for partial fixing : 1.5
Search GPS-GLN reference combinations : N
GPS-GLN carrier bias tolerance, cycle : 0.1
Ionosphere ppm factor : 1.5
ppm weighting by elevation : Y
Ionosphere correlation interval, seconds : 1.0
Do not model ionosphere for baselines shorter, km : 2.0
Model ionosphere for baselines longer, km : 3.0
Do not Model ionosphere for baselines longer, km : 200.0
Model ionosphere for code measurements : Y
Troposphere baseline length ppm factor : 0.05
Troposphere altitude ppm factor : 40.0
Troposphere correlation interval, seconds : 10
Do not model troposphere for baselines shorter : 15
Do not model troposphere for delta altitude less : 100
Model troposphere for code measurements : Y
L2-L1 antenna phase center vertical offset, meter : 0.0
L2-L1 antenna phase center vertical offset RMS, meter : 0.005
Maximum antenna phase center DRIFT, meter/sec : 1e-10
Maximum antenna phase center AGE, sec : 1800
Inter-band code bias RMS, meter : 10.0
Inter-channel GLN code bias RMS, meter : 3.0
Inter-channel GLN carrier bias RMS, cycle : 0.01
Maximum inter-band code bias drift, meter/sec : 1e-06
Maximum common carrier ambiguity drift, cycle/sec : 10.0
Maximum independent carrier ambiguity drift, cycle/sec : 1e-10
Maximum common GLN-GPS carrier ambiguity drift, cycle/sec : 1e-05
Min number of Sats to OTF initialise baseline : 5
Max primary band carrier residuals norm, meters : 0.02
Max data hole, seconds : 250
Max RMS, meters : 10000.0
Max position degradation, meters : 10000.0
Maximum ambiguity age, second : 61
Maximum ionosphere age, second : 250
Maximum L1-L2 code bias age, second : 1000
Maximum carrier skip count, epochs : 5
Max number of cycle slips to isolate : 3
Threshold inflating for cycle slips detection : 0.5
Tolerance to fix cycle slips, cycle : 0.05
Max number of outliers to isolate : 3
Threshold inflating for outliers detection : 2.0
WAAS code bias sigma, meters : 5.0
WAAS carrier bias sigma, meters : 0.0
WAAS code bias correlation interval, seconds : 100.0
WAAS carrier bias correlation interval, seconds : 0.0
GLONASS code bias sigma, meters : 5.0
GLONASS code bias correlation interval, seconds : 1000.0
USING Joseph update method for Kalman Filter : N
Code smoothing algorithm : 1
Smooth base data : Y
Second order code smoothing interval, sec : 600
First order code smoothing interval, sec : 1800
CA-P1 receiver bias smoothing interval, sec : 300
CA-P1 Sat bias smoothing interval, sec : 10000
CA-P1 code combination factor : 0.0
BaseData GPS SNR mask : 33
BaseData GLN SNR mask : 33
BaseData SBAS SNR mask : 30
BaseData smooth count mask : 30
R-adaptation : N
)file";

constexpr std::string_view kPpTstFile = R"file(
Enable Fast Rtk : N
Latency, seconds ( 0 - 30 ) : 0.0
Decimation, seconds : 0.0
Data-link dropout period, seconds : 0.0
Data-link dropout interval, seconds : 0.0
Enable Arrow Calibration : N
Rover-only Mode : N
Backward Processing : N
Auto reset mode : 0
Time out interval, seconds : 600
Never fix ambiguity before, seconds : 0
Always fix ambiguity after, seconds : 2147483647
Decimation of L2 data epochs : 1
Decimation of code data epochs : 1
)file";

constexpr std::string_view kFstFile = R"file(
Maximum age, seconds : 30
Kill parameter q for integrated GM model, me^2/s^3 : 1e-05
Code Sigma, m : 0.5
Carrier Sigma, m : 0.002
Maximum skip count : 2
Maximum guard ratio : 10.0
)file";

constexpr std::string_view kArrowFile = R"file(
Baseline Length (meters) : 10.0
Baseline Length Sigma (meters) : 0.01
Max Arrow Elevation (degrees) : 15
Max number of iterations : 0
Treshold factor alpha to leave iterative loop : 1.0
Inflating sigma : 0.5
)file";

constexpr std::string_view kKfpFile = R"file(
Use WAAS correction in position computation : Y
Use WAAS Fast and Long correction : Y
Use DGPS correction in position computation : Y
Allowed Sbas prn (for corrections), example 33,39 :
Use SBAS code in update : N
Use SBAS carr in update : N
Initial code bias, meters : 0.0
WAAS code bias sigma, meters : 50.0
WAAS code correlation interval, seconds : 1000.0
WAAS carr bias sigma, meters : 0.1
WAAS carr correlation interval, seconds : 1000.0
Use azimuth mask : N
Minimum azimuth mask, deg : 20.0
Maximum azimuth mask, deg : 340.0
Mask start time, sec : 0.0
Mask end time, sec : 0.0
Additional code sigma, meters : 0.0
Additional carr sigma, meters : 0.1
WAAS calibrator code bias reset threshold, meters : 120.0
WAAS calibrator carr bias reset threshold, meters : 0.1
Tropo parameter correlation interval, seconds : 600.0
Tropo parameter sigma, meters : 0.2
Averaged s parameter : 0.0
Sat Rms : 32.0
Process CS as LOC : N
)file";

void Change(int& value) { --value; }
void Change(double& value) { --value; }
void Change(bool& value) { value = !value; }
void Change(std::string& value) { value += "x"; }
/// A file can only add satellites, so the list is left as it is.
void Change(SvSet&) {}

/// Each line must bring its field back to the default after that was changed.
template <typename Settings>
void ExpectDefaultsOf(std::string_view file) {
  const Settings defaults;
  const auto keys = KeysOf(defaults);
  const std::vector<std::string_view> lines = Split(Trim(file), '\n');
  ASSERT_EQ(lines.size(), keys.size());
  for (std::size_t i = 0; i < keys.size(); ++i) {
    EXPECT_EQ(ParamKey(lines[i].substr(0, lines[i].find(':'))), ParamKey(keys[i].description));
    EXPECT_EQ(std::ranges::count(keys, keys[i].field, &ParamEntry<Settings>::field), 1) << lines[i];
    std::visit(
        [&](auto field) {
          Settings settings;
          Change(settings.*field);
          ReadParameters(lines[i], settings);
          EXPECT_TRUE(settings.*field == defaults.*field) << lines[i];
        },
        keys[i].field);
  }
}

TEST(Defaults, EveryKeyOfEveryFileSetsAFieldOfItsOwn) {
  ExpectDefaultsOf<DataInSettings>(kDataInFile);
  ExpectDefaultsOf<MainSettings>(kMainFile);
  ExpectDefaultsOf<SuppSettings>(kSuppFile);
  ExpectDefaultsOf<PpTstSettings>(kPpTstFile);
  ExpectDefaultsOf<FstSettings>(kFstFile);
  ExpectDefaultsOf<ArrowSettings>(kArrowFile);
  ExpectDefaultsOf<KfpSettings>(kKfpFile);
}

}  // namespace
}  // namespace plotvista::engine
