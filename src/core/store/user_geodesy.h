#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "base/bytes.h"
#include "base/singleton.h"
#include "core/geodesy/datum.h"
#include "core/geodesy/user_grid.h"
#include "core/store/setting_values.h"

// The datum and the grid that the user can define for each position display. Any thread may call these.

namespace plotvista {

DatumRecord GetUserDatum(PositionDisplay display);
void SetUserDatum(const DatumRecord& datum, PositionDisplay display);
UserGridRecord GetUserGrid(PositionDisplay display);
void SetUserGrid(const UserGridRecord& grid, PositionDisplay display);

/// The built-in datum of that index, or for `kUserDatumIndex` the display's own. Nothing outside the table.
std::optional<DatumRecord> GetDatum(int index, PositionDisplay display);
/// The datum that the settings choose for the display.
DatumRecord GetDisplayDatum(PositionDisplay display);

/// At the start: both go to the stored pair, or to the defaults when that is missing or damaged.
void ResetUserDatums(ByteSpan stored);
void ResetUserGrids(ByteSpan stored, std::string_view defaultName);
Bytes EncodeUserDatums();
Bytes EncodeUserGrids();

/// The state behind the functions above.
struct UserGeodesy : Singleton<UserGeodesy> {
  static constexpr std::size_t kStoredDatumsSize = 184;
  static constexpr std::size_t kStoredGridsSize = 264;

  std::array<DatumRecord, 2> datums;
  std::array<UserGridRecord, 2> grids;
  /// The user had chosen the datum of the national grid before the grid itself. Until the program ends.
  std::array<bool, 2> hadDatumOfGrid{};
};

}  // namespace plotvista
