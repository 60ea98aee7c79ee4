/*
 * Tests how map files on disk become entries of the map list, and how these entries follow their
 * files through changes, moves, damage and deletion. The fixture's tests write small maps, refresh
 * the shared list of `MapInfoCache()` and compare the names and fields of its entries. The list
 * takes up a change on disk when `RefreshCache` or `GetOrCreateForFid` reads the file, so the
 * order of writing, refreshing and checking matters. One further test needs no files and checks
 * medals, skill points and solo scores on a lone entry.
 */
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/user_folders.h"
#include "hms/lightmap/cache/cache_small.h"
#include "plug/file/file_img.h"
#include "tests/map_files.h"
#include "tests/members.h"
#include "tests/tiny_picture.h"

#include <gtest/gtest.h>

namespace {

struct MapInfos : testing::Test, CMapFiles {
    // Joins the names in the order of the list, so that the expectations check the sorting as well
    // as the contents. A space follows each name, also the last. Folders are left out because a
    // refresh adds entries for them too.
    std::string Names() const
    {
        std::string names;
        for (const auto& info : MapInfoCache().GetInfos())
            if (!info->IsFolder()) names += ToUtf8(info->Path + info->Name) + ' ';
        return names;
    }
};

} // namespace

TEST_F(MapInfos, ReadTheHeadersOfMapFiles)
{
    const CMwNodRef<CGameCtnChallenge> map = MakeMap("uid1", u"$f00Lake");
    map->ChallengeParameters->MapType = u"Race";
    map->ChallengeParameters->GoldTime = 60000;
    map->CopperPrice = 150;
    map->SetAuthorInfo({ .Login = "ada", .NickName = u"Ada" });
    map->Comments = u"Mind the gap";
    map->NeedUnlock = true;
    Write("user/Maps/My Maps/A.Map.Kvz", *map);
    // This map's name is its uid of 27 letters and 13 more, 40 characters in all, yet the list is
    // expected to show the file's name, Sent. The map with the empty name is listed by its file's
    // name too.
    const std::string uid(27, 'u');
    Write("user/Maps/Sent.Map.Kvz", *MakeMap(uid.c_str(), Widen(uid) + std::u16string(13, u'x')));
    Write("user/Maps/Nameless.Map.Kvz", *MakeMap("uid2", u""));
    // Neither of these two files may get an entry: the first has a map's extension but only three
    // bytes of content.
    Files.Disk.Write("user/Maps/Broken.Map.Kvz", "KVZ");
    Files.Disk.Write("user/Maps/Readme.txt", "no map");
    MapInfoCache().RefreshCache();
    EXPECT_EQ(Names(), "My Maps\\$f00Lake Nameless Sent ");

    CGameCtnChallengeInfo& info = *MapInfoCache().FindByStrippedName(u"Lake");
    EXPECT_EQ(&info, MapInfoCache().FindByUid(CMwId::FromUniqueName("uid1")));
    EXPECT_EQ(&info, MapInfoCache().FindByFid(info.GetFid()));
    // Listing a map must not load the map itself.
    EXPECT_FALSE(info.GetFid()->HasLoadedNod());
    EXPECT_EQ(info.GetIdName(), "uid1");
    EXPECT_EQ(Member<CFastString>(info, "CollectionName"), "Vorrit");
    EXPECT_EQ(Member<CFastString>(info, "CopperString"), "150C");
    EXPECT_EQ(Member<CFastStringInt>(info, "NameForUi"), u"$f00Lake") << "nothing could unlock it";
    // Once locked, the map shows its name with `$aaa` in place of its own colour: `$f00Lake`
    // becomes `$aaaLake`.
    info.Unlocked = false;
    EXPECT_EQ(Member<CFastStringInt>(info, "NameForUi"), u"$aaaLake");
    EXPECT_EQ(info.Author.NickName, u"Ada");
    EXPECT_EQ(info.GoldTime, 60000u);
    EXPECT_EQ(info.GetScoreKind(), 0u);
    EXPECT_EQ(Member<CFastStringInt>(info, "Comments"), u"Mind the gap");
    // There is no picture yet, neither beside the file nor in it. The second call finds A.tga, so
    // an earlier null result must not be kept.
    EXPECT_FALSE(info.GetThumbnail());
    Files.Disk.Write("user/Maps/My Maps/A.tga", TinyPicture());
    info.GetFid()->Folder->Browse(false);
    EXPECT_TRUE(info.GetThumbnail());
    // Only the code `$f00` may go. The digits 100 right behind it belong to the name, and the
    // escaped dollar sign `$$` must stay as it is.
    info.Name = u"$f00100$$";
    EXPECT_EQ(Member<CFastStringInt>(info, "NameForUi"), u"$aaa100$$");
}

TEST_F(MapInfos, ShowThePictureInTheMapFile)
{
    const CMwNodRef<CGameCtnChallenge> map = MakeMap("a", u"A");
    const std::vector<u8> jpeg = TinyJpeg();
    map->ThumbnailJpeg.assign(jpeg.begin(), jpeg.end());
    Write("user/Maps/A.Map.Kvz", *map);
    MapInfoCache().RefreshCache();
    const CMwNodRef<CPlugFileImg> picture = MapInfoCache().FindByStrippedName(u"A")->GetThumbnail();
    ASSERT_TRUE(picture);
    // The two pixels share a column but lie in rows 15 and 0 and differ in colour, so that a
    // picture that is upside down fails here.
    EXPECT_EQ(picture->GetPixel(3, 15), 0xFFFE0000u);
    EXPECT_EQ(picture->GetPixel(3, 0), 0xFF0000FEu);
}

// Campaigns and open maps hold entries of the list for longer than the list itself does.
TEST_F(MapInfos, LiveOnWhileReferencedAfterTheirFileIsGone)
{
    Write("user/Maps/A.Map.Kvz", *MakeMap("a", u"A"));
    Write("user/Maps/B.Map.Kvz", *MakeMap("b", u"B"));
    Write("user/Maps/C.Map.Kvz", *MakeMap("c", u"C"));
    MapInfoCache().RefreshCache();
    // These references keep both entries alive after the list has let go of them, which the checks
    // of `a` and `b` below rely on.
    const CMwNodRef<CGameCtnChallengeInfo> a = MapInfoCache().FindByUid(CMwId::FromUniqueName("a")),
                                           b = MapInfoCache().FindByUid(CMwId::FromUniqueName("b"));
    b->SetCampaignKind(true);
    MapInfoCache().RefreshCache();
    for (const char* name : { "A", "B", "C" })
        std::filesystem::remove(Files.Disk.Host / "user/Maps" / (std::string(name) + ".Map.Kvz"));
    // The file comes back with another map in it. Its entry is read anew in place, so D takes the
    // place of C.
    Write("user/Maps/C.Map.Kvz", *MakeMap("d", u"D"));
    MapInfoCache().RefreshCache();
    EXPECT_EQ(Names(), "B D ");
    EXPECT_EQ(a->Name, u"A");
    EXPECT_FALSE(MapInfoCache().FindByUid(a->MapIdent.Id));
    EXPECT_EQ(b->Kind, EMapKind::Campaign);
    // The function replaces the default rule, so now B leaves as well. D stays whatever the
    // function says, because its file still exists.
    MapInfoCache().RefreshCache(
        { .Function = [](void*, const CGameCtnChallengeInfo& info) { return info.Kind == EMapKind::Campaign; } });
    EXPECT_EQ(Names(), "D ");
}

// A refresh drops maps whose files are gone or hold no map any more, even open ones, but not those of the game's own
// campaigns.
TEST_F(MapInfos, AreDroppedWhenTheirFilesAreGoneOrDamaged)
{
    Write("user/Maps/Open.Map.Kvz", *MakeMap("open", u"Open"));
    Write("user/Maps/Damaged.Map.Kvz", *MakeMap("damaged", u"Damaged"));
    MapInfoCache().RefreshCache();
    EXPECT_EQ(Names(), "Damaged Open ");
    const auto open = LoadNodRefFromFid<CGameCtnChallenge>(*UserFolders().FindFid(kMapsFolder, u"Open.Map.Kvz"));
    ASSERT_TRUE(open);
    std::filesystem::remove(Files.Disk.Host / "user/Maps/Open.Map.Kvz");
    // `GetOrCreateForFid` returns null for this file but leaves the old entry alone. The entry
    // goes when `RefreshCache` asks `IsFileGone`, which also covers files that are no maps any
    // more.
    Files.Disk.Write("user/Maps/Damaged.Map.Kvz", "KVZ");
    MapInfoCache().RefreshCache();
    EXPECT_EQ(Names(), "");
}

TEST_F(MapInfos, SavingAMapUpdatesItsExistingEntry)
{
    const CMwNodRef<CGameCtnChallenge> map = MakeMap("new", u"New");
    // Without `create`, a map that the list does not know gets no entry.
    EXPECT_FALSE(map->UpdateMapInfo());
    const CGameCtnChallengeInfo* const info = map->UpdateMapInfo(nullptr, true);
    EXPECT_EQ(map->MapInfo.Get(), info);
    MapInfoCache().RefreshCache();
    EXPECT_EQ(Names(), "New ") << "it has no file that could be gone";
    Write("user/Maps/New.Map.Kvz", *map);
    // The file has the uid of an entry without a file, so that entry takes the file over instead
    // of getting a twin, and `map->MapInfo` still points to the right one.
    EXPECT_EQ(MapInfoCache().GetOrCreateForFid(*UserFolders().FindFid(kMapsFolder, u"New.Map.Kvz")), info);
    EXPECT_EQ(Names(), "New ");
    map->MapName = u"Newer";
    // Now the entry is found by its file. The new name comes from the map in memory, as the file
    // was written under the old one.
    EXPECT_EQ(map->UpdateMapInfo(info->GetFid()), info);
    EXPECT_EQ(info->Name, u"Newer");
}

// Several files may hold maps with the same uid, and each has an entry of its own. A map without a file, such as one
// from a replay, changes none of them.
TEST_F(MapInfos, HaveAnEntryForEachFile)
{
    const CMwNodRef<CGameCtnChallenge> map = MakeMap("storm", u"Storm");
    Write("user/Maps/Storm.Map.Kvz", *map);
    MapInfoCache().RefreshCache();
    map->MapName = u"Calm";
    Write("user/Maps/Calm.Map.Kvz", *map);
    map->UpdateMapInfo(UserFolders().FindFid(kMapsFolder, u"Calm.Map.Kvz"), true);
    // Calm stands behind Storm because a new entry goes to the end and nothing has sorted the list
    // since.
    EXPECT_EQ(Names(), "Storm Calm ");
    map->MapName = u"Wind";
    // The uid leads to the first entry, Storm, which belongs to a file. It is returned unchanged,
    // so the name Wind appears nowhere, although `create` is true.
    EXPECT_TRUE(map->UpdateMapInfo(nullptr, true));
    EXPECT_EQ(Names(), "Storm Calm ");
}

// A newer version of a map can have the same id, and lies beside the older one.
TEST_F(MapInfos, KeepTheirVersionWhenTheirFolderMoves)
{
    Write("user/Maps/Old/A.Map.Kvz", *MakeMap("first", u"A"));
    MapInfoCache().RefreshCache();
    const CMwNodRef<CGameCtnChallengeInfo> older = MapInfoCache().FindByUidText("first");
    Write("user/Maps/Old/A (2).Map.Kvz", *MakeMap("first", u"A, newer"));
    UserFolders().Refresh(kMapsFolder, true);
    MapInfoCache().RefreshCache();
    const CMwNodRef<CGameCtnChallengeInfo> newer = MapInfoCache().FindByStrippedName(u"A, newer");
    // Both files vanish from Old and appear in New with the same uid. Their size and time of
    // writing, which the rename leaves alone, tell which entry belongs to which file.
    std::filesystem::rename(Files.Disk.Host / "user/Maps/Old", Files.Disk.Host / "user/Maps/New");
    UserFolders().Refresh(kMapsFolder, true);
    MapInfoCache().RefreshCache();
    EXPECT_TRUE(!older->IsFileGone() && !newer->IsFileGone());
    EXPECT_EQ(older->Name, u"A");
    EXPECT_EQ(newer->Name, u"A, newer");
}

TEST(MapInfo, ComputesMedalsAndSkillPoints)
{
    CGameCtnChallengeInfo info;
    info.AuthorTime = 10;
    info.GoldTime = 20;
    info.SilverTime = 30;
    info.BronzeTime = 40;
    info.MapType = u"race";
    // A time equal to a limit still earns the medal: 20 is gold, 21 is silver. 41 misses bronze
    // but counts as finished, while 0xFFFFFFFF means that there is no time.
    const std::pair<u32, EMedal> medals[] = { { 10, EMedal::Author },
                                              { 20, EMedal::Gold },
                                              { 21, EMedal::Silver },
                                              { 41, EMedal::Finished },
                                              { 0xFFFFFFFF, EMedal::None } };
    for (const auto& [time, medal] : medals) EXPECT_EQ(info.GetMedalForTime(time), medal) << time;
    // 29 points give level 1 and 30 give level 2; the top level starts at 3,000,000. The huge
    // value 0xFFFFFFFE must give 0, not 12.
    const std::pair<u32, u32> levels[] = { { 9, 0 },          { 29, 1 },         { 30, 2 },
                                           { 2'999'999, 11 }, { 3'000'000, 12 }, { 0xFFFFFFFE, 0 } };
    for (const auto& [points, level] : levels) {
        info.OfficialRankCount = points;
        EXPECT_EQ(info.GetSkillLevel(), level) << points;
    }

    // 25 lies between gold at 20 and silver at 30, hence silver. The gain is 100 - 5 = 95 points.
    EXPECT_EQ(info.SetOfficialRanking({ .FormerSkillPoints = 5, .Record = 25, .SkillPoints = 100 }), EMedal::Silver);
    EXPECT_EQ(info.GetLastSkillPointGain(), 95u);
    // The solo scores at the end include the author time of 10 under this login.
    info.MapIdent.Author = CMwId("eve");
    // The stored medal is bronze, but the best time of 15 earns gold by the present limits, and
    // the better medal counts.
    const SGamePlayerMapScore record = { .BestTime = 15, .Medal = u32(EMedal::Bronze) };
    info.SetPlayerRecord(&record);
    EXPECT_EQ(info.Medal, EMedal::Gold) << "its time has become easier since";
    info.SetPlayerRecord(nullptr);
    EXPECT_EQ(info.GetLastSkillPointGain(), 0u);
    info.SetFromScoreRecord({ .OfficialFormerSkillPoints = 40, .OfficialSkillPoints = 70 });
    EXPECT_EQ(info.GetLastSkillPointGain(), 30u);
    info.SetPlayerRecord(&record);
    // Bob's 15 gives way to his 3, because the profiles bob and BOB count as one. That leaves 3,
    // 3, 5 and the author's 10; of equal times, the one added first stays in front. The
    // milliseconds are cut to hundredths, so 3 and 5 show as 0:00.00 and 10 as 0:00.01.
    info.AddSoloScore(u"Bob", 15, "bob");
    info.AddSoloScore(u"Ada", 5, "ada");
    info.AddSoloScore(u"Bob", 3, "BOB");
    info.AddSoloScore(u"Cid", 3, "cid");
    std::string scores;
    for (const auto& score : info.SoloScores) scores += ToUtf8(score->GetName() + u' ' + score->Score + u' ');
    EXPECT_EQ(scores, "Bob 0:00.00 Cid 0:00.00 Ada 0:00.00 eve 0:00.01 ");
}

TEST_F(MapInfos, ForgetRecordsWhenTheFileHoldsAnotherMap)
{
    Write("user/Maps/A.Map.Kvz", *MakeMap("first", u"A"));
    MapInfoCache().RefreshCache();
    // The reference stays valid through the refreshes below, because a changed file that still
    // holds a map is read into its existing entry.
    CGameCtnChallengeInfo& info = *MapInfoCache().FindByUidText("first");
    const SGamePlayerMapScore run{ .Medal = u32(EMedal::Gold) };
    info.SetPlayerRecord(&run);
    Write("user/Maps/A.Map.Kvz", *MakeMap("first", u"With shadows"));
    MapInfoCache().RefreshCache();
    EXPECT_EQ(info.Name, u"With shadows");
    EXPECT_EQ(info.Medal, EMedal::Gold) << "it is the same map";
    // An entry can get another map in two ways: "second" arrives through the file and a refresh,
    // "third" from a map in memory while the file still holds "second". Each round sets the
    // results anew, since the round before has cleared them.
    for (const char* const next : { "second", "third" }) {
        info.Medal = EMedal::Gold;
        info.AddSoloScore(u"Ada", 24000, "ada");
        info.SetOfficialRecord(24000);
        const CMwNodRef<CGameCtnChallenge> map = MakeMap(next, u"A");
        if (next[0] == 's') {
            Write("user/Maps/A.Map.Kvz", *map);
            MapInfoCache().RefreshCache();
        } else
            map->UpdateMapInfo(info.GetFid());
        EXPECT_TRUE(info.HasUid(next));
        EXPECT_TRUE(info.SoloScores.empty());
        EXPECT_EQ(info.OfficialBestRecord, kNoScore);
        EXPECT_EQ(info.Medal, EMedal::None);
    }
}

// Version 0 stands for a map without a light map. Such a map does not count as one with an old light map.
TEST_F(MapInfos, HasOldLightMapIsFalseWithoutALightMap)
{
    for (const auto& [version, isOld] : { std::pair(0u, false), { 4u, true }, { 5u, false } }) {
        const CMwNodRef<CGameCtnChallenge> map = MakeMap("uid", u"Lake");
        map->LightMapCacheSmall->Cache = new CHmsLightMapCache;
        map->LightMapCacheSmall->Cache->Key.ChallengeJointId = 5;
        map->LightMapCacheSmall->Cache->Version = version;
        map->LightMapCacheSmall->Diffuse = map->LightMapCacheSmall->Bump = { 1 };
        Write("user/Maps/A.Map.Kvz", *map);
        // Forces a new entry in each round. Otherwise the former one could pass for unchanged if
        // the new file had the same size and time of writing.
        MapInfoCache().ClearCache();
        MapInfoCache().RefreshCache();
        EXPECT_EQ(MapInfoCache().FindByStrippedName(u"Lake")->HasOldLightMap, isOld) << version;
    }
}
