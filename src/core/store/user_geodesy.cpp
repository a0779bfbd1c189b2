#include "core/store/user_geodesy.h"

#include <algorithm>

#include "core/store/settings.h"
#include "core/store/word_check.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

constexpr std::size_t kDatumsCheckOffset = 178;
constexpr std::size_t kGridsCheckOffset = 256;
constexpr std::size_t kDatumNameSize = 8;
constexpr std::size_t kGridNameSize = 32;

UserGeodesy& Store() { return UserGeodesy::Instance(); }

std::size_t IndexOf(PositionDisplay display) { return display == PositionDisplay::Primary ? 0 : 1; }

/// The numbers of each record in the order of the file.
auto NumbersOf(DatumRecord& datum) {
  return std::array{&datum.ellipsoid.flattening,
                    &datum.ellipsoid.semiMajorAxis,
                    &datum.dX,
                    &datum.dY,
                    &datum.dZ,
                    &datum.rX,
                    &datum.rY,
                    &datum.rZ,
                    &datum.scalePpm};
}

auto NumbersOf(UserGridRecord& grid) {
  return std::array{&grid.origin.latitude, &grid.origin.longitude, &grid.first.latitude, &grid.first.longitude,
                    &grid.second.latitude, &grid.second.longitude, &grid.scale,          &grid.azimuth,
                    &grid.metresPerUnit,   &grid.falseEasting,     &grid.falseNorthing};
}

DatumRecord ReadDatum(ByteReader& in) {
  DatumRecord datum;
  datum.name = in.Text(kDatumNameSize);
  for (double* number : NumbersOf(datum)) *number = in.F64();
  datum.letteringClass = in.I32();
  in.Skip(4);
  return datum;
}

UserGridRecord ReadGrid(ByteReader& in) {
  UserGridRecord grid;
  grid.name = in.Text(kGridNameSize);
  grid.kind = static_cast<ProjectionKind>(in.U16());
  grid.variant = in.U16();
  in.Skip(4);
  for (double* number : NumbersOf(grid)) *number = in.F64();
  return grid;
}

}  // namespace

DatumRecord GetUserDatum(PositionDisplay display) {
  const Lock lock = LockGlobalData();
  return Store().datums[IndexOf(display)];
}

void SetUserDatum(const DatumRecord& datum, PositionDisplay display) {
  const Lock lock = LockGlobalData();
  Store().datums[IndexOf(display)] = datum;
}

UserGridRecord GetUserGrid(PositionDisplay display) {
  const Lock lock = LockGlobalData();
  return Store().grids[IndexOf(display)];
}

void SetUserGrid(const UserGridRecord& grid, PositionDisplay display) {
  const Lock lock = LockGlobalData();
  Store().grids[IndexOf(display)] = grid;
}

std::optional<DatumRecord> GetDatum(int index, PositionDisplay display) {
  if (index < 0 || index >= kDatumCount) return std::nullopt;
  return index == kUserDatumIndex ? GetUserDatum(display) : BuiltInDatums()[index];
}

DatumRecord GetDisplayDatum(PositionDisplay display) {
  static_assert(setting::PrimaryDatum.last < kDatumCount && setting::SecondaryDatum.last < kDatumCount);
  const auto& field = display == PositionDisplay::Primary ? setting::PrimaryDatum : setting::SecondaryDatum;
  return *GetDatum(ReadSettings(field), display);
}

void ResetUserDatums(ByteSpan stored) {
  const Lock lock = LockGlobalData();
  if (HasValidWordCheck(stored, kDatumsCheckOffset)) {
    ByteReader in(stored, ByteOrder::Little);
    Store().datums = {ReadDatum(in), ReadDatum(in)};
  } else {
    Store().datums = {DatumRecord{.name = "USER1"}, DatumRecord{.name = "USER2"}};
  }
}

void ResetUserGrids(ByteSpan stored, std::string_view defaultName) {
  const Lock lock = LockGlobalData();
  ByteReader in(stored, ByteOrder::Little);
  Store().grids = {ReadGrid(in), ReadGrid(in)};
  const auto isKnown = [](const UserGridRecord& grid) { return grid.kind <= ProjectionKind::Polyconic; };
  if (HasValidWordCheck(stored, kGridsCheckOffset) && std::ranges::all_of(Store().grids, isKnown)) return;
  UserGridRecord fresh;
  fresh.name = defaultName;
  Store().grids.fill(fresh);
}

Bytes EncodeUserDatums() {
  const Lock lock = LockGlobalData();
  Bytes stored;
  ByteWriter out(stored, ByteOrder::Little);
  for (DatumRecord& datum : Store().datums) {
    out.Text(datum.name, kDatumNameSize);
    for (const double* number : NumbersOf(datum)) out.F64(*number);
    out.I32(datum.letteringClass);
    out.Fill(4);
  }
  out.Fill(2);
  AppendWordCheck(stored, UserGeodesy::kStoredDatumsSize);
  return stored;
}

Bytes EncodeUserGrids() {
  const Lock lock = LockGlobalData();
  Bytes stored;
  ByteWriter out(stored, ByteOrder::Little);
  for (UserGridRecord& grid : Store().grids) {
    out.Text(grid.name, kGridNameSize);
    out.U16(static_cast<std::uint16_t>(grid.kind));
    out.U16(grid.variant);
    out.Fill(4);
    for (const double* number : NumbersOf(grid)) out.F64(*number);
  }
  AppendWordCheck(stored, UserGeodesy::kStoredGridsSize);
  return stored;
}

}  // namespace plotvista
