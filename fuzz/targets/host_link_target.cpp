// What a host sends. A piece is a sentence without its checksum, an XMODEM block as its start byte, number and data,
// or other bytes as they are. After an empty piece the host is silent until the unit has given up waiting.

#include <deque>

#include "core/store/waypoint_store.h"
#include "fuzz/targets/pieces.h"
#include "fuzz/targets/running_unit.h"
#include "fuzz/targets/targets.h"
#include "receiver/host/xmodem_line.h"

namespace plotvista::fuzz {
namespace {

using namespace xmodem;

Bytes SealForHost(ByteSpan piece) {
  if (piece[0] == '$') return SealSentence(piece);
  if (piece.size() < 2 || (piece[0] != kSoh && piece[0] != kStx)) return ToBytes(piece);

  Bytes data = ToBytes(piece.subspan(2));
  data.resize(piece[0] == kSoh ? kShortBlock : kLongBlock);
  Bytes block{piece[0], piece[1], static_cast<std::uint8_t>(~piece[1])};
  Append(block, data);
  Append(block, ComputeCheckBytes(data, BlockCheck::Crc));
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
                 "$PQVWCMD,FIL,DELETE,B.TXT"}),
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
  return CountUserWaypoints() > 0 || VolumeFolder(Volume::Internal).Find("A.TXT");
}

}  // namespace

const Target kHostLink{"host-link", Read, MakeSeeds, 300};

}  // namespace plotvista::fuzz
