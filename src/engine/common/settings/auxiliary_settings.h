#pragma once

#include <limits>
#include <string>

#include "engine/common/numeric/sv_set.h"

// The defaults are the engine's operating values. settings_keys.cpp gives each field's key in its file.

namespace plotvista::engine {

/// "data.in": the names of the other files, and what to process.
struct DataInSettings {
  std::string antennaFile = R"(\\Temp\antinfo.par)";
  std::string baseAntenna = "unknown";
  std::string roverAntenna = "unknown";
  double startTime = -1.0;     ///< Seconds of week; negative: from the first data.
  double epochInterval = 0.0;  ///< Seconds; 0: every epoch.
  bool useP1Slot = false;
  bool allowDebugOutput = true;
  bool useSupplementaryData = true;

  std::string mainFile = R"(\\Temp\main.ini)";
  std::string suppFile = R"(\\Temp\supp.ini)";
  std::string fstFile = R"(\\Temp\fst.ini)";
  std::string kfpFile = R"(\\Temp\kfp.ini)";
  std::string ppTstFile = R"(\\Temp\pp.tst)";
  std::string arrowFile = R"(\\Temp\arrow.in)";
  std::string baseCoordinateFile = R"(\\Temp\base.coo)";
  std::string baselineFile = R"(\\Temp\baseline.in)";

  // Accepted and kept; nothing reads these.
  std::string baseObservationFile = R"(\\Temp\bbase.000)";
  std::string roverObservationFile = R"(\\Temp\brover.000)";
  std::string preciseOrbitFile = R"(\\Temp\path_to_sp3_orbits)";
  std::string fkpFile = R"(\\Temp\ffkp.000)";
  std::string macFile = R"(\\Temp\nmac.000)";
  std::string sbasFile = R"(\\Temp\none)";
  int sbasCorrectionSatellite = 0;
  double endTime = -1.0;
  SvSet forbiddenSatellites;
  int elevationMask = 0;
  bool staticBase = true;
  std::string ionosphereFile = R"(\\Temp\iono.par)";
};

/// "pp.tst": test and replay switches. Times are seconds.
struct PpTstSettings {
  bool fastRtk = false;  ///< The next four apply.
  double latency = 0.0;
  double decimation = 0.0;
  double dropoutPeriod = 0.0;
  double dropoutInterval = 0.0;
  bool arrowCalibration = false;
  bool roverOnly = false;
  int autoResetMode = 0;  ///< Modulo 5: none, whole RTK, whole filter, position and ambiguities, soft.
  int autoResetInterval = 600;
  int neverFixBefore = 0;
  int alwaysFixAfter = std::numeric_limits<int>::max();
  int l2Decimation = 1;
  int codeDecimation = 1;

  // Accepted and kept; nothing reads it.
  bool backwardProcessing = false;
};

/// "fst.ini": accepted and kept; nothing reads it.
struct FstSettings {
  int maxAge = 30;
  double processNoise = 1e-05;
  double codeSigma = 0.5;
  double carrierSigma = 0.002;
  int maxSkipCount = 2;
  double maxGuardRatio = 10.0;
};

/// "kfp.ini": the position filter. Lengths are metres, times seconds and angles degrees.
struct KfpSettings {
  bool useSbas = true;
  bool useSbasFastAndLong = true;
  bool useDgps = true;
  SvSet allowedSbasSatellites;  ///< Whose messages are taken; empty allows all.
  double satRms = 32.0;         ///< Added as a variance.
  bool slipIsLossOfLock = false;

  // Accepted and kept; nothing reads these.
  bool useSbasCode = false;
  bool useSbasCarrier = false;
  double initialCodeBias = 0.0;
  double sbasCodeBiasSigma = 50.0;
  double sbasCodeCorrelationTime = 1000.0;
  double sbasCarrierBiasSigma = 0.1;
  double sbasCarrierCorrelationTime = 1000.0;
  bool useAzimuthMask = false;
  double minMaskAzimuth = 20.0;
  double maxMaskAzimuth = 340.0;
  double maskStartTime = 0.0;
  double maskEndTime = 0.0;
  double additionalCodeSigma = 0.0;
  double additionalCarrierSigma = 0.1;
  double sbasCodeBiasResetThreshold = 120.0;
  double sbasCarrierBiasResetThreshold = 0.1;
  double troposphereCorrelationTime = 600.0;
  double troposphereSigma = 0.2;
  double averagedS = 0.0;
};

}  // namespace plotvista::engine
