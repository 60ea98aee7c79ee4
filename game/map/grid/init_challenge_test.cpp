/*
 * Checks what InitChallenge changes in a map beyond its blocks: the off-zone, the stock and
 * whether the map counts as incomplete. Several checks save the map, load it and initialise it
 * again, because the result must also survive in the file.
 */
#include "core/log.h"
#include "game/clips/clip_group.h"
#include "game/map/object_info.h"
#include "tests/fixtures.h"
#include "tests/map_environment.h"

#include <gtest/gtest.h>

namespace {

struct InitChallenge : testing::Test, SMapEnvironment {
    const CLogCapture Quiet;
    const CMwNodRef<CGameCtnChallenge> Map = NewMap();
};

} // namespace

TEST_F(InitChallenge, OffZoneClipOfOldMapsBecomesOutOfZoneVolume)
{
    const CMwNodRef<CGameCtnMediaClipGroup> clips = new CGameCtnMediaClipGroup;
    // The cell with x = 200 lies outside the map and must be ignored, and so must the cells of
    // "Jump".
    const std::pair<const char16_t*, std::vector<GmNat3>> triggers[] = {
        { u"Jump", { { 5, 2, 5 } } },
        { u"OffZone", { { 1, 2, 3 }, { 200, 2, 3 }, { 1, 2, 4 } } },
    };
    for (const auto& [name, cells] : triggers) {
        const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
        clip->Name = name;
        clips->Triggers[clips->AddClip(clip.Get())].Coords = cells;
    }
    Map->ClipGroupGamePlay = clips;
    Map->InitChallenge({}, false);
    ASSERT_EQ(Map->OutOfZoneVolume.Boxes.size(), 1u);
    EXPECT_EQ(Map->OutOfZoneVolume.Steps, GmNat3(3, 1, 3));
    // The two cells form one box from { 1, 2, 3 } to { 1, 2, 4 }. With steps of { 3, 1, 3 }, x
    // runs from 1 * 3 = 3 to 1 * 3 + 2 = 5, and z from 3 * 3 = 9 to 4 * 3 + 2 = 14.
    EXPECT_EQ(Map->OutOfZoneVolume.Boxes[0], (SGameCtnBoxVolume::SBox{ { 3, 2, 9 }, { 5, 2, 14 } }));

    Map->OutOfZoneVolume.Boxes.clear(); // the author has removed the space outside the play zone
    // The first InitChallenge took the cells out of the cut scene, so the saved map has nothing
    // from which the volume could come back.
    const auto loaded = LoadFile<CGameCtnChallenge>(SaveFile(*Map));
    loaded->InitChallenge({}, false);
    EXPECT_TRUE(loaded->OutOfZoneVolume.Boxes.empty());

    // Some maps were saved with the off-zone in two forms: as the trigger of a cut scene, and as OutOfZoneVolume.
    const u32 offZone = 1;
    Map->ClipGroupGamePlay->Triggers[offZone].Coords = { { 1, 2, 3 } };
    Map->OutOfZoneVolume.Boxes = { { { 3, 2, 9 }, { 5, 2, 14 } } };
    const auto both = LoadFile<CGameCtnChallenge>(SaveFile(*Map));
    both->InitChallenge({}, false);
    // The existing box wins over the trigger. The cells are taken from the cut scene all the same,
    // so the volume stays empty once it has been cleared and saved.
    EXPECT_EQ(both->OutOfZoneVolume.Boxes.size(), 1u);
    both->OutOfZoneVolume.Boxes.clear();
    const auto cleared = LoadFile<CGameCtnChallenge>(SaveFile(*both));
    cleared->InitChallenge({}, false);
    EXPECT_TRUE(cleared->OutOfZoneVolume.Boxes.empty());
}

// The stock of a map says how many blocks of each kind the user may place. InitChallenge removes items from it, and
// blocks that the catalogue lacks. ReleaseBlockStock empties it.
TEST_F(InitChallenge, RemovesItemsAndMissingBlocksFromTheStock)
{
    const CMwNodRef<CGameCtnObjectInfo> lamp = new CGameCtnObjectInfo;
    const auto lampArticle = AddArticle(*lamp, Ident(CMwId("Lamp")));
    CGameCtnArticle& houseArticle = *Catalog->FindArticle(House->Ident);
    Map->BlockStock = new CGameCtnCollectorList;
    // "Gone" has no article in the catalogue, and "Lamp" has one that is not for a block. Only
    // "House" may stay.
    for (const char* name : { "Gone", "Lamp", "House" }) Map->BlockStock->Add(Ident(CMwId(name)), 5);
    for (CGameCtnArticle* article : { lampArticle.Get(), &houseArticle }) article->NbAvailableMax = 5;
    Map->InitChallenge({}, false);
    ASSERT_EQ(Map->BlockStock->Stocks.size(), 1u);
    EXPECT_EQ(Map->BlockStock->Stocks[0], House->Ident);
    EXPECT_EQ(lampArticle->AmountString, "0");
    EXPECT_EQ(houseArticle.NbAvailableMax, 5u);
    // Has to run while the map still has its Collection; without that, the articles are not looked
    // up and keep their amounts.
    Map->ReleaseBlockStock();
    EXPECT_TRUE(Map->BlockStock->Stocks.empty());
    EXPECT_EQ(houseArticle.AmountString, "0");
}

// A player who lacks parts of a map sees the rest, but cannot save the incomplete map over the map's file.
TEST_F(InitChallenge, IncompleteMapsCannotOverwriteTheirFile)
{
    // Gives the environment a default decoration that exists. The map that names "Night" can then
    // be built with it instead of failing.
    Ground.Collection->DefaultDecoration.Fid = Catalog->FindArticle(Decoration->Ident)->CollectorFid.Get();
    const auto save = [&](const char16_t* name, CGameCtnChallenge& map) {
        return CSystemArchiveNod::SaveNodToFile(Files.Disk.Path + u"user\\" + name, map);
    };
    const struct {
        const char *Block, *Decoration;
        bool IsIncomplete;
    } cases[] = { { "House", "Day", false }, { "Gone", "Day", true }, { "House", "Night", true } };
    for (const auto& [block, decoration, isIncomplete] : cases) {
        SCOPED_TRACE(testing::Message() << block << ' ' << decoration);
        CMwNodRef<CGameCtnChallenge> map = NewMap();
        AddBlock(*map, CMwId(block), { 3, 2, 3 });
        map->DecorationIdentifier.Id = CMwId(decoration);
        ASSERT_TRUE(save(u"A.Map.Kvz", *map));
        const CMwNodRef<CSystemFid> file = map->Fid;
        // Lets go of the map that was built here, so that the rest works with the one from the
        // file.
        map = nullptr;
        map = LoadNodRefFromFid<CGameCtnChallenge>(*file);
        ASSERT_TRUE(map);
        map->InitChallenge({}, false);
        ASSERT_TRUE(map->Grid);
        EXPECT_EQ(map->IsIncomplete(), isIncomplete);
        EXPECT_EQ(bool(save(u"A.Map.Kvz", *map)), !isIncomplete);
        file->UnlinkNod();
        EXPECT_EQ(bool(save(u"A.Map.Kvz", *map)), !isIncomplete) << "it still came from there";
        ASSERT_TRUE(save(u"B.Map.Kvz", *map));
        // Finds the same parts missing again, which must not block saving over the file that was
        // written from this map.
        map->InitChallenge({}, false);
        ASSERT_TRUE(save(u"B.Map.Kvz", *map)) << "that file lacks nothing of it";
        map = LoadFile<CGameCtnChallenge>(map->Fid->OpenForReading()->ReadRest());
        // The default decoration is only shown in place of a missing one; the file keeps the name
        // that the map gave.
        EXPECT_EQ(map->DecorationIdentifier.Id, CMwId(decoration));
    }
}
