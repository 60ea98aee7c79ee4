/*
 * Tests the list of replays against files on a test installation, and the reading of summaries
 * from memory. The fixture writes two files that consist of little more than a header, one of them
 * with an author chunk. The tests refresh the list, change the files and refresh again, and then
 * compare names, order and the identity of entries.
 */
#include "game/map/lists/replay_record_info.h"

#include "core/log.h"
#include "game/user_folders.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

CFastString Bytes(auto write)
{
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    write(archive);
    return { buffer.Bytes.begin(), buffer.Bytes.end() };
}

// The bytes are in the machine's own order, which is lowest byte first on x86.
CFastString Word(u32 value) { return { reinterpret_cast<const char*>(&value), sizeof value }; }

// Makes the header of a replay's file, because lists of replays read nothing else of the file.
CFastString MakeReplay(u32 bestTime, const char* author = nullptr)
{
    SGameCtnReplaySummary summary{ .BestTime = bestTime, .PlayerNickname = u"Ada", .PlayerLogin = "ada" };
    const CFastString first = Bytes([&](auto& archive) { summary.Archive(archive); });
    const CFastString second = !author ? "" : Bytes([&](auto& archive) {
        u32 version = 1;
        archive.DoNat32(&version);
        SGameCtnAuthorInfo{ author, {}, {}, {} }.Archive(archive);
    });
    const u32 count = author ? 2 : 1;
    // The length 9 is given because the zero byte inside the literal would otherwise end the
    // string. The size after the first id covers the chunk count (4 bytes), an id and a size for
    // each chunk (8 bytes) and the data: with an author, 20 bytes plus both chunks.
    return CFastString("KVZ\6\0BUUR", 9) + Word(0x03093000) + Word(u32(4 + 8 * count + first.size() + second.size())) +
           Word(count) + Word(0x03093000) + Word(u32(first.size())) +
           (author ? Word(0x03093002) + Word(u32(second.size())) : "") + first + second + Word(1) + Word(0);
}

struct ReplayInfos : testing::Test {
    ReplayInfos()
    {
        CreateUserFolders();
        Files.Disk.Write("user/Replays/A.B.Replay.Kvz", MakeReplay(45678));
        Files.Disk.Write("user/Replays/Autosaves/C.Replay.Kvz", MakeReplay(1, "eve"));
    }

    std::string Names() const
    {
        std::string names;
        for (const auto& info : Infos.GetInfos()) names += ToUtf8(info->Name) + ' ';
        return names;
    }
    // The cast holds because the list creates even its folder entries as CGameCtnReplayRecordInfo.
    CGameCtnReplayRecordInfo& Get(u32 index) const
    {
        return static_cast<CGameCtnReplayRecordInfo&>(*Infos.GetInfos()[index]);
    }

    // Declared before Infos, so that it is made first and destroyed last.
    CInstallation Files;
    CGameReplayInfos Infos;
};

} // namespace

TEST_F(ReplayInfos, ReadTheHeadersOfReplayFiles)
{
    Infos.RefreshReplayInfos();
    // The four folders take the indexes 0 to 3, so A.B has index 4 and C index 5.
    EXPECT_EQ(Names(), "Autosaves\\ CreatedGhosts\\ Downloaded\\ ZizuzUzevedaGhosts\\ A.B C ");
    EXPECT_EQ(Get(4).Summary.BestTime, 45678u);
    EXPECT_EQ(Get(4).Summary.PlayerNickname, u"Ada");
    EXPECT_EQ(Get(4).Author, SGameCtnAuthorInfo());
    EXPECT_EQ(Get(5).Author.Login, "eve");
    EXPECT_EQ(Get(5).Path, u"Autosaves\\");
    EXPECT_FALSE(Get(5).CameWithGame);
}

TEST_F(ReplayInfos, HaveOneEntryForEachFile)
{
    Infos.RefreshReplayInfos();
    CSystemFid& fid = *Get(4).GetFid();
    Infos.GetOrCreateReplayInfo(fid, true);
    Files.Disk.Write("user/Replays/A.B.Replay.Kvz", MakeReplay(33333, "ada"));
    EXPECT_EQ(&Infos.GetOrCreateReplayInfo(fid, false), &Get(4));
    EXPECT_TRUE(Get(4).CameWithGame);
    EXPECT_EQ(Get(4).Summary.BestTime, 33333u);
    EXPECT_EQ(Infos.GetInfos().size(), 6u);
    // A summary on its own starts with 0xFFFFFFFF, but an entry in the list starts with 0.
    EXPECT_EQ(CMwNodRef(new CGameCtnReplayRecordInfo)->Summary.BestTime, 0u);
}

TEST_F(ReplayInfos, IncludeNewFilesOnceTheFolderIsRefreshed)
{
    Infos.RefreshReplayInfos();
    Files.Disk.Write("user/Replays/D.Replay.Kvz", MakeReplay(1));
    // RefreshReplayInfos takes its files from UserFolders, so the folder is refreshed first.
    UserFolders().Refresh(kReplaysFolder, true);
    Infos.RefreshReplayInfos();
    EXPECT_EQ(Infos.GetInfos().size(), 7u);
}

TEST_F(ReplayInfos, AreRemovedWhenTheirFilesAreGone)
{
    Infos.RefreshReplayInfos();
    // Holding a reference keeps the entry's address from being used again, so the comparison at
    // the end proves that the same entry survived.
    const CMwNodRef<CGameFid> kept = &Get(5);
    std::filesystem::remove(Files.Disk.Host / "user/Replays/A.B.Replay.Kvz");
    Infos.RefreshReplayInfos();
    EXPECT_EQ(Names(), "Autosaves\\ CreatedGhosts\\ Downloaded\\ ZizuzUzevedaGhosts\\ C ");
    EXPECT_EQ(Infos.GetInfos().back(), kept);
}

// Some programs wrote the login into summaries of version 10000, and others did not.
TEST(ReplaySummary, ReadsTheSameVersionWithAndWithoutLogin)
{
    SGameCtnReplaySummary summary{
        .ReplayFormat = 10000, .BestTime = 7, .PlayerNickname = u"Ada", .PlayerLogin = "lovelace"
    };
    const CFastString bytes = Bytes([&](auto& archive) { summary.Archive(archive); });
    CFastString without = bytes;
    // Cuts out the login: 4 bytes for its length and 8 for its letters.
    without.erase(bytes.find(Word(8) + "lovelace"), 12);
    // Without the login, the first attempt of Read fails or ends at the wrong place, and the
    // second takes the login from the nickname.
    for (const auto& [form, login] : { std::pair(bytes, "lovelace"), { without, "Ada" } }) {
        CClassicBufferMemory chunk({ form.begin(), form.end() });
        SGameCtnReplaySummary read;
        ASSERT_TRUE(read.Read(chunk));
        EXPECT_EQ(read.BestTime, 7u);
        EXPECT_EQ(read.PlayerLogin, login);
    }
}
