// SBAS messages, whose CRC the receiver has checked. A piece is a byte that picks the satellite, the seconds that have
// passed, and the message; or else, with four bytes, an epoch: the satellite to track, the seconds, and the place.

#include "base/angles.h"
#include "engine/corrections/sbas/sbas_store.h"
#include "fuzz/targets/pieces.h"
#include "fuzz/targets/targets.h"
#include "tests/support/rtcm/rtcm_streams.h"

namespace plotvista::fuzz {
namespace {

using namespace engine;
using test::BitFields;

constexpr int kFirstGeo = 120;
constexpr int kGeoCount = 5;
constexpr int kIssue = 77;
constexpr std::size_t kEpochPieceSize = 4;

BitFields Repeated(int count, const BitFields& fields) {
  BitFields all;
  while (count-- > 0) all.insert(all.end(), fields.begin(), fields.end());
  return all;
}

std::vector<Bytes> MakeSeeds() {
  constexpr int kBand = 4, kIodp = 2, kIodi = 1;
  Bytes input;
  const auto add = [&](int type, const BitFields& data) {
    Bytes piece = test::PackFields(BitFields{{0, 8}, {1, 8}, {0x53, 8}, {type, 6}} + data);
    piece.resize(2 + sizeof(SbasBits));
    AddPiece(input, piece);
  };
  const BitFields longTerm{{0, 1}, {0, 51}, {1, 6}, {kIssue, 8}, {0, 18}, {8, 9}, {5, 10}, {kIodp, 2}, {0, 1}};
  add(1, Repeated(32, {{1, 1}}) + Repeated(178, {{0, 1}}) + BitFields{{kIodp, 2}});
  add(2, BitFields{{0, 2}, {kIodp, 2}} + Repeated(13, {{8, 12}}));
  add(24, Repeated(6, {{8, 12}}) + BitFields{{0, 24}, {kIodp, 2}, {0, 8}} + longTerm);
  add(25, longTerm + longTerm);
  const Bytes epoch{1, 1, 62, 3};
  AddPiece(input, epoch);  // Delays are kept only around a known place.
  add(18, BitFields{{1, 4}, {kBand, 4}, {kIodi, 2}} + Repeated(kIgpsPerBand, {{1, 1}}));
  for (int block = 0; block < 14; ++block) {
    add(26, BitFields{{kBand, 4}, {block, 4}} + Repeated(15, {{24, 9}, {3, 4}}) + BitFields{{kIodi, 2}});
  }
  AddPiece(input, epoch);
  return {input};
}

bool Read(ByteSpan input) {
  const auto store = std::make_unique<SbasStore>();
  store->SelectPrns(std::array{kFirstGeo, kFirstGeo + 1});
  SbasRequest request{.time = {2451, 0}};
  for (int prn = 1; prn <= 6; ++prn) {
    request.satellites.push_back({*SvIndex::FromGpsPrn(prn), kIssue, {1.0 * prn, kHalfPi / prn}, {0, 0, -1}});
  }

  bool corrected = false;
  for (const ByteSpan piece : SplitPieces(input)) {
    ByteReader in(piece, ByteOrder::Big);
    const int geo = kFirstGeo + in.U8() % kGeoCount;
    store->SetCurrentTime(request.time.AddSeconds(in.U8()));
    if (piece.size() > kEpochPieceSize) {
      SbasBits bits{};
      std::ranges::copy(in.Take(std::min(in.Remaining(), bits.size())), bits.begin());
      store->DecodeMessage(geo, bits);
      continue;
    }
    store->SelectPrns(std::array{kFirstGeo, geo});
    request.receiver = {in.I8() * kHalfPi / 128, in.I8() * kPi / 128};
    store->UpdateIonoGridWindow(request, {});
    for (const SbasCorrection& correction : store->ComputeEpochCorrections(request)) {
      if (!std::isfinite(correction.variance + correction.ionosphere.value_or(0))) std::abort();
      corrected |= correction.fast && correction.ionosphere;
    }
  }
  return corrected;
}

}  // namespace

const Target kSbas{"sbas", Read, MakeSeeds, 100};

}  // namespace plotvista::fuzz
