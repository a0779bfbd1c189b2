#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <random>

#include "base/checksums.h"
#include "core/alarms/alarm_list.h"
#include "tests/receiver/host/host_fixture.h"
#include "tests/support/receiver/xmodem_peer.h"
#include "tests/support/storage/bad_sectors.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::MatchesRegex;

const std::string kAck = "\x06";
const std::string kNak = "\x15";
const std::string kEot = "\x04";
const std::string kCancelSequence = std::string(10, '\x18') + std::string(10, '\x08');

std::string RandomContents(std::size_t size) {
  std::mt19937 random(size);
  std::string contents(size, 0);
  for (char& c : contents) c = static_cast<char>(random());
  return contents;
}

std::string Padded(std::string contents, char padding) {
  contents.resize((contents.size() + 127) / 128 * 128, padding);
  return contents;
}

std::string CrcBlock(int number, const std::string& contents) {
  const std::string data = Padded(contents, '\x1A');
  const std::uint16_t crc = Crc16(AsBytes(data));
  return std::string{'\x01', char(number), char(~number)} + data + char(crc >> 8) + char(crc);
}

class FileTransferThreads : public HostFixture {
 protected:
  void RunPeer(const std::string& command, std::size_t damageAt = std::string::npos) {
    XmodemPeer peer(*cable_, office_.Path(), command, damageAt);
    ASSERT_TRUE(AdvanceUntil([&] { return peer.HasEnded(); }, Milliseconds(1))) << command;
  }

  /// What the unit sends while time runs, up to its "UNABLE".
  std::string HearUntilItGivesUp() {
    std::string heard;
    EXPECT_TRUE(AdvanceUntil(
        [&] {
          std::uint8_t buffer[4096];
          heard += AsText({buffer, cable_->Read(buffer, {})});
          return heard.ends_with(WithChecksum(kUnable));
        },
        Milliseconds(2500)));
    return heard.substr(0, heard.rfind('$'));
  }

  void Exchange(const std::string& sent, const std::string& answer) {
    Write(sent);
    EXPECT_EQ(ReadUntil(*cable_, answer), answer);
  }

  void EndUpload() {
    Write(kEot);
    std::uint8_t answer[1] = {};
    ASSERT_TRUE(AdvanceUntil([&] { return cable_->Read(answer, {}) == 1; }, Milliseconds(2)));
    EXPECT_EQ(AsText(answer), kAck);
  }

  bool IsNew(std::string_view name) {
    return FindFileWithDate(name, Volume::Internal)->attributes.Has(FileAttribute::Archive);
  }

  TempFolder office_;
};

/// The size of the file, and whether the peer uses CRCs (down) or long blocks (up). The largest needs more than 255
/// blocks, and one of them is damaged on the way.
class LrzszThreads : public FileTransferThreads, public testing::WithParamInterface<std::tuple<int, bool>> {};

TEST_P(LrzszThreads, FilesGoUpAndDown) {
  const auto [size, extended] = GetParam();
  const std::string contents = RandomContents(size);
  WriteText(office_ / "up.bin", contents);
  Say("$PQVWCMD,FIL,UPLOAD,UP.BIN");
  RunPeer(extended ? "sx -k up.bin" : "sx up.bin", 5000);
  EXPECT_THAT(HearAll(), IsEmpty());
  EXPECT_TRUE(ReadText(PathOf("UP.BIN")) == Padded(contents, '\x1A'));

  WriteText(PathOf("DOWN"), contents);
  Say("$PQVWCMD,FIL,DOWNLOAD,down.,1");
  RunPeer(extended ? "rx -c down.bin" : "rx down.bin", 5000);
  EXPECT_THAT(HearAll(), IsEmpty());
  EXPECT_TRUE(ReadText(office_ / "down.bin") == Padded(contents, '\0'));
  EXPECT_FALSE(IsNew("DOWN"));
}

INSTANTIATE_TEST_SUITE_P(Sizes, LrzszThreads,
                         testing::Combine(testing::Values(1, 896, 897, 1024, 270000), testing::Bool()));

TEST_F(FileTransferThreads, AnUploadSurvivesBadBlocksAndItsContentsAreNeverCommands) {
  const std::string commands = "\r\n$DIRAD,EXIT\r\n" + std::string(90, ' ') + "\r\n$DIRAD,EXIT\r\n";
  Exchange(WithChecksum("$PQVWCMD,FIL,UPLOAD,NOTES.TXT"), "C");
  EXPECT_TRUE(IsAlarmActive(AlarmType::AlarmFileTransfer));
  Exchange(CrcBlock(1, "one"), kAck);
  Exchange(CrcBlock(1, "one"), kAck);
  Exchange(CrcBlock(3, "three"), kNak);
  Exchange(CrcBlock(2, "two").replace(10, 1, "!"), kNak);
  Exchange(CrcBlock(2, commands), kAck);
  EndUpload();
  EXPECT_THAT(HearAll(), IsEmpty());
  EXPECT_EQ(ReadText(PathOf("NOTES.TXT")), Padded("one", '\x1A') + Padded(commands, '\x1A'));
  EXPECT_EQ(exits_, 0);
  EXPECT_FALSE(IsAlarmActive(AlarmType::AlarmFileTransfer));
}

TEST_F(FileTransferThreads, AFailedUploadLeavesTheOldFileAndWhatArrivedOfANewOne) {
  WriteText(PathOf("OLD.QPJ"), "a day's work");
  for (const std::string name : {"OLD.QPJ", "NEW.QPJ"}) {
    Exchange(WithChecksum("$PQVWCMD,FIL,UPLOAD," + name), "C");
    Exchange(CrcBlock(1, "one"), kAck);
    Write("\x18\x18");
    EXPECT_TRUE(HearUntilItGivesUp().ends_with(kCancelSequence));
  }
  EXPECT_EQ(ReadText(PathOf("OLD.QPJ")), "a day's work");
  EXPECT_EQ(ReadText(PathOf("NEW.QPJ")), Padded("one", '\x1A'));

  FillVolume(Volume::Internal, 100);
  Exchange(WithChecksum("$PQVWCMD,FIL,UPLOAD,OLD.QPJ"), "C");
  Exchange(CrcBlock(1, "one"), kCancelSequence);
  HearUntilItGivesUp();
  EXPECT_EQ(ReadText(PathOf("OLD.QPJ")), "a day's work");
}

TEST_F(FileTransferThreads, AnUploadWhoseCardGoesIsRefused) {
  for (const bool comesBack : {false, true}) {
    SCOPED_TRACE(comesBack);
    InsertCard();
    Exchange(WithChecksum("$PQVWCMD,FIL,UPLOAD,NEW.QPJ,2"), "C");
    Exchange(CrcBlock(1, "one"), kAck);
    RemoveCard();
    if (comesBack) InsertCard();
    Write(kEot);
    HearUntilItGivesUp();
    EXPECT_FALSE(FindFileWithDate("NEW.QPJ", Volume::Card));
    EXPECT_FALSE(FindFileWithDate("NEW.QPJ", Volume::Internal));
  }
}

TEST_F(FileTransferThreads, AnUploadThatDoesNotFitLeavesTheSpaceToTheUsersData) {
  FillVolume(Volume::Internal, 200);
  Exchange(WithChecksum("$PQVWCMD,FIL,UPLOAD,BIG.BIN"), "C");
  Exchange(CrcBlock(1, "one"), kAck);
  Exchange(CrcBlock(2, "two"), kCancelSequence);
  HearUntilItGivesUp();
  EXPECT_FALSE(std::filesystem::exists(PathOf("BIG.BIN")));
}

TEST_F(FileTransferThreads, ASilentPeerIsGivenUp) {
  Say("$PQVWCMD,FIL,UPLOAD,A.BIN");
  EXPECT_EQ(HearUntilItGivesUp(), "CCC" + std::string(8, kNak[0]) + kCancelSequence);
  EXPECT_THAT(ListFilesWithDates(Volume::Internal).entries, IsEmpty());

  WriteText(PathOf("A.BIN"), "one");
  Write(WithChecksum("$PQVWCMD,FIL,DOWNLOAD,A.BIN") + "C");
  EXPECT_EQ(HearUntilItGivesUp().size(), 10 * CrcBlock(1, "one").size() + kCancelSequence.size());
  EXPECT_TRUE(IsNew("A.BIN"));

  WriteText(PathOf("A.BIN"), "");
  Write(WithChecksum("$PQVWCMD,FIL,DOWNLOAD,A.BIN") + "C");
  EXPECT_EQ(HearUntilItGivesUp(), kCancelSequence);
}

TEST_F(FileTransferThreads, AnUnpluggedCableEndsTheTransfer) {
  WriteText(PathOf("A.BIN"), RandomContents(5000));
  Exchange(WithChecksum("$PQVWCMD,FIL,DOWNLOAD,A.BIN") + "C", "\x02");
  cable_.reset();
  EXPECT_TRUE(AdvanceUntil([] { return !IsAlarmActive(AlarmType::AlarmFileTransfer); }, std::chrono::seconds(10)));
  EXPECT_TRUE(IsNew("A.BIN"));
}

TEST_F(FileTransferThreads, ANewCommandEndsATransferThatTheHostHasAbandoned) {
  const std::string first(128, '1');
  const std::string second(128, '2');
  WriteText(PathOf("A.BIN"), first);
  WriteText(PathOf("B.BIN"), second);
  const std::string fetchFirst = WithChecksum("$PQVWCMD,FIL,DOWNLOAD,A.BIN");
  Write(fetchFirst);
  Exchange(fetchFirst + "C", CrcBlock(1, first));
  Exchange(WithChecksum("$PQVWCMD,FIL,DOWNLOAD,B.BIN") + "C", CrcBlock(1, second));
  Exchange(kAck, kEot);
  Write(kAck);
  EXPECT_THAT(HearAll(), IsEmpty());
  EXPECT_TRUE(IsNew("A.BIN"));
  EXPECT_FALSE(IsNew("B.BIN"));

  Exchange(WithChecksum("$PQVWCMD,FIL,UPLOAD,A.BIN"), "C");
  Exchange(WithChecksum("$PQVWCMD,FIL,UPLOAD,C.BIN"), "C");
  Exchange(CrcBlock(1, "third"), kAck);
  EndUpload();
  EXPECT_THAT(HearAll(), IsEmpty());
  EXPECT_EQ(ReadText(PathOf("A.BIN")), first);
  EXPECT_EQ(ReadText(PathOf("C.BIN")), Padded("third", '\x1A'));
}

// Time stands still in these two, so nothing but the stop can end a wait.
TEST_F(FileTransferThreads, AStopEndsADownloadAsAFailure) {
  WriteText(PathOf("A.BIN"), "one");
  Say("$PQVWCMD,FIL,DOWNLOAD,A.BIN");
  ASSERT_TRUE(Eventually([] { return IsAlarmActive(AlarmType::AlarmFileTransfer); }));
  poller_.reset();
  EXPECT_EQ(ReadUntil(*cable_, kCancelSequence), kCancelSequence);
  EXPECT_TRUE(IsNew("A.BIN"));
}

TEST_F(FileTransferThreads, AStopEndsAnUploadInTheMiddleOfABlock) {
  WriteText(PathOf("A.BIN"), "old");
  Exchange(WithChecksum("$PQVWCMD,FIL,UPLOAD,A.BIN"), "C");
  Exchange(CrcBlock(1, "one") + CrcBlock(2, "two").substr(0, 50), kAck);
  poller_.reset();
  EXPECT_EQ(ReadText(PathOf("A.BIN")), "old");
}

TEST_F(FileTransferThreads, AFileInUseIsNeitherDeletedNorReplaced) {
  ASSERT_THAT(Ask("$DIRAD,REC,Y"), ElementsAre("$DUROV,ACK"));
  const std::string recording = *TheRawDataRecorder().FileName();
  EXPECT_THAT(Ask("$PQVWCMD,FIL,DELETE," + recording), ElementsAre(kUnable));
  EXPECT_THAT(Ask("$PQVWCMD,FIL,UPLOAD," + recording), ElementsAre(kUnable));
  WriteText(PathOf(recording), "an epoch");  // An empty file would go with the recording.
  Ask("$DIRAD,REC,N");
  EXPECT_THAT(Ask("$PQVWCMD,FIL,DELETE," + recording), IsEmpty());
  EXPECT_FALSE(std::filesystem::exists(PathOf(recording)));

  // Nor one that is written while its replacement is on the way, whether or not it is closed by then.
  for (const std::string name : {"JOB1.QPJ", "JOB2.QPJ"}) {
    Exchange(WithChecksum("$PQVWCMD,FIL,UPLOAD," + name), "C");
    Result<File> job = CreateFileOnVolume(name, Volume::Internal);
    ASSERT_TRUE(job->WriteFileBytes(AsBytes("mine")));
    EXPECT_TRUE(name == "JOB1.QPJ" || job->CloseFile());
    Exchange(CrcBlock(1, "theirs"), kAck);
    EndUpload();
    EXPECT_EQ(Hear(), kUnable);
    EXPECT_EQ(ReadText(PathOf(name)), "mine");
  }
}

// The next save would write over what a host has sent, also on a unit that has not saved yet.
TEST_F(FileTransferThreads, TheStoresInTheInternalMemoryCanOnlyBeFetched) {
  for (const bool isSaved : {false, true}) {
    ASSERT_TRUE(!isSaved || SaveMemoryFile());
    for (const std::string name : {"MEMORY.DAT", "memory.dat", "Memory.dat.,1"}) {
      EXPECT_THAT(Ask("$PQVWCMD,FIL,UPLOAD," + name), ElementsAre(kUnable)) << name << isSaved;
      EXPECT_THAT(Ask("$PQVWCMD,FIL,DELETE," + name), ElementsAre(kUnable)) << name << isSaved;
    }
  }
  const std::string stores = ReadText(PathOf(kMemoryFileName));
  Say("$PQVWCMD,FIL,DOWNLOAD,memory.dat");
  RunPeer("rx -c backup");
  EXPECT_TRUE(ReadText(office_ / "backup") == Padded(stores, '\0'));

  InsertCard();
  Exchange(WithChecksum("$PQVWCMD,FIL,UPLOAD,MEMORY.DAT,2"), "C");
  Exchange(CrcBlock(1, "a copy"), kAck);
  EndUpload();
  EXPECT_THAT(HearAll(), IsEmpty());
  EXPECT_EQ(ReadText(PathOf(kMemoryFileName, Volume::Card)), Padded("a copy", '\x1A'));
}

TEST_F(FileTransferThreads, ADownloadHasWhatIsInTheFileWhenTheHostIsReady) {
  WriteText(PathOf("A.BIN"), "old");
  Say("$PQVWCMD,FIL,DOWNLOAD,A.BIN");
  ASSERT_TRUE(AdvanceUntil([] { return VolumeFolder(Volume::Internal).IsInUse("A.BIN"); }, Milliseconds(1)));
  WriteText(PathOf("A.BIN"), "longer");
  Exchange("C", "\x01\x01\xFElonger");
}

TEST_F(FileTransferThreads, NoNameLeavesItsVolume) {
  WriteText(Root() / "x", "outside");
  for (const std::string request : {"INFO,", "DOWNLOAD,", "UPLOAD,", "DELETE,"}) {
    for (const char* name : {"../x", "..\\x",
                             "..\x1B"
                             "2Fx",
                             "C:x", "..", "", ".draft-1", "A-NAME-THAT-IS-TOO-LONG.TXT"}) {
      EXPECT_THAT(Ask("$PQVWCMD,FIL," + request + name), ElementsAre(kUnable)) << request << name;
    }
  }
  EXPECT_EQ(ReadText(Root() / "x"), "outside");
}

TEST_F(FileTransferThreads, ListsAndDescribesFiles) {
  InsertCard();
  WriteText(PathOf("A.TXT"), "12345");
  WriteText(PathOf("B"), "1");
  WriteText(PathOf("C.TXT", Volume::Card), "123");
  const timespec times[2] = {{}, {1204381805, 0}};  // 2008-03-01 14:30:05
  utimensat(AT_FDCWD, PathOf("A.TXT").c_str(), times, 0);

  EXPECT_THAT(Ask("$PQVWCMD,FIL,FIRST,"), ElementsAre("$PQVWFIL,FIRST,OK,1,A.TXT,143005.00,01,03,108,10000,5"));
  EXPECT_THAT(Ask("$PQVWCMD,FIL,NEXT"), ElementsAre(MatchesRegex(".PQVWFIL,NEXT,OK,2,B,.*,1")));
  EXPECT_THAT(Ask("$PQVWCMD,FIL,NEXT"), ElementsAre(kEnd));
  EXPECT_THAT(Ask("$PQVWCMD,FIL,INFO,a.txt"), ElementsAre("$PQVWFIL,INFO,OK,1,A.TXT,143005.00,01,03,108,10000,5,0"));
  EXPECT_THAT(Ask("$PQVWCMD,FIL,INFO,C.TXT,2"), ElementsAre(MatchesRegex(".*,C.TXT,.*,3,2")));
  EXPECT_THAT(Ask("$PQVWCMD,FIL,INFO,C.TXT,1"), ElementsAre(kEnd));
  EXPECT_THAT(Ask("$PQVWCMD,FIL,DOWNLOAD,C.TXT"), ElementsAre(kUnable));

  const BadNames broken("A.TXT");
  std::vector<std::string> answer = Ask("$PQVWCMD,FIL,FIRST,");
  if (answer.at(0).starts_with("$PQVWFIL")) answer = Ask("$PQVWCMD,FIL,NEXT");
  EXPECT_THAT(answer, ElementsAre(kUnable)) << "the list is not complete";
  EXPECT_THAT(Ask("$PQVWCMD,FIL,INFO,a.txt"), ElementsAre(kUnable)) << "it may be there";
}

}  // namespace
}  // namespace plotvista::test
