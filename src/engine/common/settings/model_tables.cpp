#include "engine/common/settings/model_tables.h"

#include "engine/common/settings/param_file.h"

namespace plotvista::engine {
namespace {

void ReadFlag(NumberScanner& numbers, bool& flag) {
  if (int value = 0; numbers.Read(value)) flag = value != 0;
}

}  // namespace

void KinematicTable::ReadKinematicTable(std::string_view text) {
  NumberScanner numbers(text);
  for (KinematicModel& row : rows_) {
    ReadFlag(numbers, row.hasVelocity);
    numbers.Read(row.horizontalVelocity);
    numbers.Read(row.verticalVelocity);
    numbers.Read(row.horizontalAcceleration);
    numbers.Read(row.verticalAcceleration);
  }
}

void ClockTable::ReadClockTable(std::string_view text) {
  NumberScanner numbers(text);
  for (ClockModel& row : rows_) {
    ReadFlag(numbers, row.hasVelocity);
    numbers.Read(row.velocity);
    numbers.Read(row.acceleration);
  }
}

}  // namespace plotvista::engine
