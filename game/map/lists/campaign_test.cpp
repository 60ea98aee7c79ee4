/*
 * Checks campaigns and their groups, both with real map files on a test disk and with map infos
 * made in memory. The tests with files go through saving, moving and overwriting maps, and compare
 * the campaign's text form from Describe with the expected list. They share the map info cache
 * with the code under test, so clearing or refreshing it at the right moment is part of each
 * scenario. The tests in memory cover names, medals, global indices and an old file layout.
 */
#include "game/map/lists/campaign.h"

#include "tests/map_files.h"
#include "tests/members.h"

#include <gtest/gtest.h>

#include <random>

using CampaignRef = CMwNodRef<CGameCtnCampaign>;

namespace {

struct Campaigns : testing::Test, CMapFiles {
    // Makes a campaign of two groups: the first has the maps A1 and b2, the second has the map C.
    CampaignRef MakeCampaign()
    {
        // Written in the opposite order to the expected one, so that the order A1, b2 must come
        // from sorting. The folder A holds no map and must not show up as a group.
        Write("user/Maps/Season/B/b2.Map.Kvz", *MakeMap("b2", u"b2"));
        Write("user/Maps/Season/B/A1.Map.Kvz", *MakeMap("A1", u"A1"));
        Write("user/Maps/Season/C/C.Map.Kvz", *MakeMap("C", u"C"));
        Files.Disk.Write("user/Maps/Season/A/Readme.txt", "no map");
        CSystemFids* const folder = Files->GetUserFolder()->GetFolderByPath(u"Maps\\Season\\");
        return CGameCtnCampaign::CreateFromFolder(folder, u"Mode.txt", CMwId("Season"));
    }
};

// Gives the groups and their maps in order, such as "B: A1 b2; C: C; ". A group without maps shows
// as "B:; ", so lost maps and lost groups look different.
std::string Describe(const CGameCtnCampaign& campaign)
{
    std::string text;
    for (const auto& group : campaign.ChallengeGroups) {
        text += ToUtf8(group->Name) + ':';
        for (const auto& map : group->Maps) text += ' ' + ToUtf8(map->Name);
        text += "; ";
    }
    return text;
}

// The info has no file and no map type. Its entry in a group therefore has an empty file name and
// can only be told by its identifier.
CMwNodRef<CGameCtnChallengeInfo> MakeInfo(EMedal medal, bool isUnlocked = true)
{
    CMwNodRef<CGameCtnChallengeInfo> map(new CGameCtnChallengeInfo);
    map->Medal = medal;
    map->Unlocked = isUnlocked;
    map->Kind = EMapKind::Custom;
    return map;
}

} // namespace

TEST_F(Campaigns, HaveAGroupForEachFolderOfMaps)
{
    const CampaignRef campaign = MakeCampaign();
    EXPECT_EQ(Describe(*campaign), "B: A1 b2; C: C; ");
    EXPECT_EQ(campaign->Type, CGameCtnCampaign::EType::Stunts);
    // A reference, so the checks below see each change that LoadMaps and ResetCampaignKind make to
    // the same info.
    const EMapKind& kind = campaign->GetMapByGlobalIndex(2)->Kind;
    EXPECT_EQ(kind, EMapKind::Custom) << "nobody plays it yet";
    campaign->IsInternal = true;
    campaign->LoadMaps();
    EXPECT_EQ(kind, EMapKind::Campaign);
    campaign->GetMapByGlobalIndex(2)->ResetCampaignKind();
    EXPECT_EQ(kind, EMapKind::Custom);
    EXPECT_FALSE(CGameCtnCampaign::CreateFromFolder(nullptr, u"", CMwId("Season")));

    // While the map is open, a second fid for the same file is made. The cache must lead it to the
    // same info, and making the campaign again must not list the map twice.
    CSystemFid& fid = *campaign->GetMapByGlobalIndex(2)->GetFid();
    const auto open = LoadNodRefFromFid<CGameCtnChallenge>(fid);
    const CMwNodRef<CSystemFid> openTwice = &fid.GetOrCreateUnusedFid();
    EXPECT_EQ(MapInfoCache().FindByFid(openTwice.Get()), campaign->GetMapByGlobalIndex(2));
    CSystemFids* const folder = Files->GetUserFolder()->GetFolderByPath(u"Maps\\Season\\");
    EXPECT_EQ(Describe(*CGameCtnCampaign::CreateFromFolder(folder, u"", CMwId("Season"))), "B: A1 b2; C: C; ");
}

// Files of campaigns are copied to other computers, where the user's folder has another path. The maps of a campaign
// may also move to another folder.
TEST_F(Campaigns, FindTheirMapsAfterAFolderHasMoved)
{
    const std::vector<u8> file = Save(*MakeCampaign());
    // Without this, the infos from making the campaign could still be found by uid, and the path
    // in the file would not be put to the test.
    MapInfoCache().ClearCache();
    const auto load = [&](const std::vector<u8>& bytes) {
        const CampaignRef campaign(new CGameCtnCampaign);
        EXPECT_TRUE(Load(*campaign, ToHex(bytes)));
        return campaign;
    };
    // Renames on the disk, then empties the cache and restarts the file system, so that neither
    // remembers the old place. The user's folder is "home" from then on.
    const auto move = [&](const char* from, const char* to) {
        std::filesystem::rename(Files.Disk.Host / from, Files.Disk.Host / to);
        MapInfoCache().ClearCache();
        Files.Restart();
        Files->CreateDrives({ u"", u"", Files.Disk.Path + u"home\\", u"" });
        CreateUserFolders();
    };
    // Only the folder behind the user drive changes. The entries name their files relative to that
    // drive, so they still lead to the maps.
    move("user", "home");
    CampaignRef campaign = load(file);
    EXPECT_TRUE(campaign->LoadMaps());
    EXPECT_EQ(Describe(*campaign), "B: A1 b2; C: C; ");

    move("home/Maps/Season", "home/Maps/Old");
    campaign = load(file);
    // The path leads nowhere now, and the search by uid finds nothing in the emptied cache.
    EXPECT_FALSE(campaign->LoadMaps()) << "nobody has looked for them yet";
    MapInfoCache().RefreshCache();
    // MapsLoaded was set by the failed call, so this one returns true without a search; the empty
    // groups in the next check prove it.
    EXPECT_TRUE(campaign->LoadMaps()) << "once is enough";
    EXPECT_EQ(Describe(*campaign), "B:; C:; ");
    // Now the refreshed cache knows the maps by uid, and the entries take over their new paths.
    EXPECT_TRUE(campaign->LoadMaps(true));
    EXPECT_EQ(Describe(*campaign), "B: A1 b2; C: C; ");
    Write("home/Maps/Season/C/C.Map.Kvz", *MakeMap("D", u"D"));
    // The entry of C names the file in the folder Old by now, so the map D at the former path is
    // not taken for it.
    EXPECT_TRUE(campaign->LoadMaps(true));
    EXPECT_EQ(Describe(*campaign), "B: A1 b2; C: C; ") << "another map has come to the old place";

    std::filesystem::remove_all(Files.Disk.Host / "home/Maps/Old");
    MapInfoCache().RefreshCache();
    EXPECT_EQ(Describe(*campaign), "B: A1 b2; C: C; ") << "their entries live on";
}

TEST(Campaign, GroupsHaveNumberedNamesThatAreGreyIfLocked)
{
    CGameCtnCampaign campaign;
    campaign.AddChallengeGroup();
    campaign.AddChallengeGroup();
    EXPECT_EQ(campaign.GetGroup(1)->Name, u"Series 2");
    campaign.GetGroup(1)->Unlocked = false;
    // The member goes through GetNameForUi and has the grey prefix, whereas the field Name stays
    // plain.
    EXPECT_EQ(Member<CFastStringInt>(*campaign.GetGroup(1), "Name"), u"$aaaSeries 2");
}

TEST(Campaign, CountsMedals)
{
    CGameCtnCampaign campaign;
    campaign.UpdateMedals();
    // With no group there is nothing to lower the starting value.
    EXPECT_EQ(campaign.Medal, EMedal::Author);
    campaign.AddChallengeGroup();
    CGameCtnChallengeGroup& group = *campaign.GetGroup(0);
    for (const EMedal medal : { EMedal::Gold, EMedal::Author, EMedal::Bronze })
        group.AddChallenge(*MakeInfo(medal), true);
    const auto counts = [&] {
        campaign.UpdateMedals();
        return std::vector<u32>{ campaign.NbBronzeMedals, campaign.NbSilverMedals, campaign.NbGoldMedals,
                                 campaign.NbAuthorMedals, campaign.NbMedals,       u32(campaign.Medal) };
    };
    // A medal counts for the lower ones as well: all three maps have bronze, gold and author have
    // silver and gold, and one has author, which makes 3 + 2 + 2 + 1 = 8. The last number is the
    // lowest medal, bronze.
    EXPECT_EQ(counts(), (std::vector<u32>{ 3, 2, 2, 1, 8, 2 }));
    group.AddChallenge(*MakeInfo(EMedal::Author, false), false);
    // The locked map leaves the counts as they were, but brings the campaign's medal down to none.
    EXPECT_EQ(counts(), (std::vector<u32>{ 3, 2, 2, 1, 8, 0 }));
    EXPECT_EQ(campaign.CountMedalsForMapType(EMapTypeCode::Race), SMedalCounts());
    // Three, because the locked map with the author medal counts here, next to gold and author.
    EXPECT_EQ(campaign.CountMedalsForMapType(EMapTypeCode::Script).NbGoldMedals, 3u);
}

TEST(Campaign, NumbersMapsAcrossAllGroups)
{
    // The fixed seed gives the same groups on each run. Their sizes range from 0 to 3, so empty
    // groups can occur between others.
    std::mt19937 random(5);
    CGameCtnCampaign campaign;
    std::vector<CMwNodRef<CGameCtnChallengeInfo>> maps;
    for (u32 i = 0; i < 20; ++i) {
        campaign.AddChallengeGroup();
        for (u32 count = random() % 4; count != 0; --count) {
            maps.push_back(MakeInfo(EMedal::None));
            // Numbers from 1 upwards make the identifiers unique; otherwise FindMapByIdentifier
            // would return an earlier map.
            maps.back()->MapIdent.Id = CMwId::FromNumber(u32(maps.size()));
            campaign.GetGroup(i)->AddChallenge(*maps.back(), false);
        }
    }
    const auto check = [&] {
        ASSERT_EQ(campaign.GetMapCount(), maps.size());
        for (u32 i = 0; i < maps.size(); ++i) {
            ASSERT_EQ(campaign.GetMapGlobalIndex(maps[i].Get()), s32(i));
            ASSERT_EQ(campaign.GetMapByGlobalIndex(i), maps[i].Get());
            ASSERT_EQ(campaign.FindMapByIdentifier(maps[i]->MapIdent), maps[i].Get());
        }
        EXPECT_FALSE(campaign.GetMapByGlobalIndex(u32(maps.size())));
    };
    check();
    // Keeps the info alive after the group has let go of it, since the second RemoveMap and the
    // check of Kind still use it.
    const CMwNodRef<CGameCtnChallengeInfo> removed = maps[7];
    maps.erase(maps.begin() + 7);
    EXPECT_TRUE(campaign.RemoveMap(*removed));
    EXPECT_FALSE(campaign.RemoveMap(*removed));
    EXPECT_EQ(removed->Kind, EMapKind::Custom);
    check();
    u32 entries = 0;
    for (const auto& group : campaign.ChallengeGroups) entries += u32(group->MapEntries.size());
    // The entries must shrink along with the maps, or the removed map would come back with the
    // next load.
    EXPECT_EQ(entries, maps.size());
}

// The file holds a list of maps as old versions of the game saved it.
TEST(Campaign, ReadsOldGroups)
{
    CGameCtnChallengeGroup group;
    ASSERT_TRUE(Load(group, R"(
        0A F0 08 03  02 00 00 00                                             // two maps
        03 00 00 00  00 00 00 40  01 00 00 00 61  FF FF FF FF  FF FF FF FF  01 00 00 00
        00 00 00 40  01 00 00 00 62  FF FF FF FF  FF FF FF FF  00 00 00 00
        03 F0 08 03  00 00 00 00  00 00 00 00  00 00 00 00
        06 F0 08 03  01 00 00 00
        01 DE CA FA)"));
    ASSERT_EQ(group.MapEntries.size(), 2u);
    // Marks are looked up in the entries, so they can be asked for without loading a map.
    EXPECT_TRUE(group.IsMarked({ .Id = CMwId("a") }));
    EXPECT_FALSE(group.IsMarked({ .Id = CMwId("b") }));
    EXPECT_EQ(Member<u32>(group, "Medal"), 0u);
}

// RemoveMap removes the entry of the map's file, even if the map has got another uid since, or if another file has the
// same uid.
TEST_F(Campaigns, RemoveAMapByItsFileNotItsUid)
{
    const CampaignRef campaign = MakeCampaign();
    // From now on two files in the group B share the uid A1, so a removal by uid could hit the
    // wrong entry.
    Write("user/Maps/Season/B/b2.Map.Kvz", *MakeMap("A1", u"b2"));
    for (int i = 0; i < 2; ++i) campaign->LoadMaps(true);
    const auto remove = [&](const char16_t* name) {
        EXPECT_TRUE(campaign->RemoveMap(*MapInfoCache().FindByStrippedName(name)));
        // Loading rebuilds the maps from the entries. If the wrong entry had been removed, the
        // next Describe would show it.
        campaign->LoadMaps(true);
    };
    remove(u"b2");
    EXPECT_EQ(Describe(*campaign), "B: A1; C: C; ");
    Write("user/Maps/Season/C/C.Map.Kvz", *MakeMap("D", u"C"));
    // The info of C learns its new uid, while the entry keeps the old one until the next load.
    // Only the file name connects the two at this point.
    MapInfoCache().RefreshCache();
    remove(u"C");
    EXPECT_EQ(Describe(*campaign), "B: A1; C:; ");
}
