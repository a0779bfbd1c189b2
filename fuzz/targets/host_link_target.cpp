// What a host sends. A piece is a sentence without its checksum, an XMODEM block as its start byte, number and data,
// or other bytes as they are. A block whose start byte has `kWithSum` added gets the sum in place of the CRC. After an
// empty piece the host is silent until the unit has given up waiting.

#include <deque>

#include "core/store/waypoint_store.h"
#include "fuzz/targets/pieces.h"
#include "fuzz/targets/running_unit.h"
#include "fuzz/targets/targets.h"
#include "receiver/host/xmodem_line.h"

namespace plotvista::fuzz {
namespace {

using namespace xmodem;

constexpr std::uint8_t kWithSum = 0x80;
/// A long block and two short ones.
constexpr std::size_t kStoredFileSize = kLongBlock + kShortBlock + 1;

Bytes SealForHost(ByteSpan piece) {
  if (piece[0] == '$') return SealSentence(piece);
  const std::uint8_t start = piece[0] & ~kWithSum;
  if (piece.size() < 2 || (start != kSoh && start != kStx)) return ToBytes(piece);

  Bytes data = ToBytes(piece.subspan(2));
  data.resize(start == kSoh ? kShortBlock : kLongBlock);
  Bytes block{start, piece[1], static_cast<std::uint8_t>(~piece[1])};
  Append(block, data);
  Append(block, ComputeCheckBytes(data, piece[0] & kWithSum ? BlockCheck::Sum : BlockCheck::Crc));
  return block;
}

std::vector<Bytes> MakeSeeds() {
  constexpr std::string_view kGate = "$PQVWWPL,4916.450,N,00207.500,E,0000123,M,GATE,North gate,a";
  return {
      JoinTexts({kGate, "$PQVWWPL,4917.450,S,00207.500,W,12,F,HOME,,c", "$PQVWRTE,2,1,c,5,GATE,a,HOME,c",
                 "$PQVWRTE,2,2,c,5,GATE,a", "$PQVWTRK,4916.450,N,00207.500,E,00123,M,115942.00,A,,261226",
                 "$PQVWCMD,WAY", "$PQVWCMD,ROU", "$PQVWCMD,TRA,2", "$PQVWDRT,4", "$PQVWDWP,HOME", "$PQVWCMD,DEL,TRA"}),
      JoinTexts({"$PQVWCMD,HANDON", "$PQVWCMD,ALM", "$PQVWCSM,00", "", "", "", "", "", "$PQVWCMD,HANDOFF", "",
                 "$PQVWCMD,VER", "$PQVWCMD,MPH", "$PQVWCMD,BAUD,9600", "$PQVWCMD,NMEAON", "$PQVWCMD,MAP,21A.IMI",
                 kGate}),
      JoinTexts({"$PQVWCMD,FIL,UPLOAD,A.TXT,1", "\1\1short", "\2\2long", "\4", "\4", "", "", "$PQVWCMD,FIL,FIRST,",
                 "$PQVWCMD,FIL,NEXT", "$PQVWCMD,FIL,INFO,A.TXT,1", "$PQVWCMD,FIL,DOWNLOAD,A.TXT,1", "C\6\6\6", "", "",
                 "$PQVWCMD,FIL,DELETE,C.TXT"}),
      JoinTexts({"$PQVWCMD,FIL,UPLOAD,A.TXT,1", "", "", "", "\x81\1summed", "\x81\1repeated", "\x82\2long", "\4"}),
      JoinTexts({"$PQVWCMD,FIL,DOWNLOAD,B.TXT,1", "C\6\x15\6\6\6"}),
      JoinTexts({"$PQVWCMD,FIL,DOWNLOAD,B.TXT", "G\x15\6", "", "\6\x18\6\6"}),
      JoinTexts({kGate, "$DIRAD,ANH,1.5", "$DIRAD,ANT,1.5,0.1,0.05", "$DIRAD,RCI,5", "$DIRAD,MEM,0", "$DIRAD,UID,AB12",
                 "$DIRAD,SIT,P001", "$DIRAD,REC,Y", "$PQZXB,DSE,%note", "$DIRAD,PEM,10", "$DIRAD,CPD,FST,ON",
                 "$DIRAD,CPD,AFP,99", "$DIRAD,CPD,DYN,0", "$DIRAD,KPI,4916.45,N,00207.5,E,123,0.1,0.1,0.1",
                 "$DIRAD,CPD,BAR,ON,2,5,0.01", "$DIRAD,DGPS,UPDATE"}),
      JoinTexts({kGate, "$DIRAD,RT3,STI,17", "$DIRAD,RT3,POS,4916.45,N,00207.5,E,123", "$DIRAD,RT3,BAN,",
                 "$DIRAD,RT3,BAS", "$PQZXQ,CPD,POS", "$DIRAD,RT3,OFF", "$PQZXQ,POS", "$PQZXQ,GGA", "$PQZXQ,GST",
                 "$PQZXQ,SAT", "$PQZXQ,A2D"}),
  };
}

bool Read(ByteSpan input) {
  std::deque<Bytes> bursts(1);
  for (const ByteSpan piece : SplitPieces(input)) {
    if (piece.empty()) bursts.emplace_back();
    Append(bursts.back(), Sealed(piece, SealForHost));
  }

  RunningUnit unit;
  unit.Store("B.TXT", Bytes(kStoredFileSize, 'b'));
  DataPort port("COM9:", PortKind::Serial, EngineInterface::Instance());  // There is no such device, and so no thread.
  const auto sendBurst = [&] {
    if (bursts.empty()) return;
    port.SimulateInput(bursts.front());
    bursts.pop_front();
  };
  unit.Time().afterTimeout = sendBurst;
  while (!bursts.empty() || !port.Lines().Empty()) {
    if (port.Lines().Empty()) sendBurst();
    unit.host.ServeDataPort(port, {});
  }
  unit.Time().afterTimeout = nullptr;
  const Folder& folder = VolumeFolder(Volume::Internal);
  const std::optional<FileListEntry> uploaded = folder.Find("A.TXT"), stored = folder.Find("B.TXT");
  const bool downloaded = stored && !stored->attributes.Has(FileAttribute::Archive);
  return CountUserWaypoints() > 0 || (uploaded && uploaded->size > kLongBlock) || downloaded;
}

}  // namespace

const Target kHostLink{"host-link", Read, MakeSeeds, 300};

}  // namespace plotvista::fuzz
