#include "tests/support/receiver/test_positioning.h"

#include "core/geodesy/ellipsoid.h"
#include "platform/time/gps_time_base.h"

namespace plotvista::test {

engine::SolutionRecord MakeSolution(const GeodeticPosition& antenna, engine::SolutionIndicator indicator) {
  const Ecef ecef = GeodeticToEcef(antenna);
  const WeekTime now = GetGpsTime();
  engine::SolutionRecord solution;
  solution.valid = true;
  solution.posSolIndicator = indicator;
  solution.wn = now.week;
  solution.tow = now.seconds;
  solution.latitude = antenna.latLon.latitude;
  solution.longitude = antenna.latLon.longitude;
  solution.altitude = antenna.height;
  solution.position = {ecef.x, ecef.y, ecef.z};
  solution.pDop = 1.9;
  solution.hDop = 1;
  solution.vDop = 1.6;
  solution.numSvUsed = 8;
  solution.satellites = {2, 5, 9, 12, 17, 23, 28, 32};
  if (indicator != engine::SolutionIndicator::Autonomous && indicator != engine::SolutionIndicator::Sbas) {
    solution.baseId = "0017";
    solution.baseCorrAge = 1;
  }
  if (indicator == engine::SolutionIndicator::RtkFloat || indicator == engine::SolutionIndicator::RtkFixed) {
    solution.baseline = {0, 60, 80};
    solution.basePosition = solution.position - solution.baseline;
  }
  return solution;
}

}  // namespace plotvista::test
