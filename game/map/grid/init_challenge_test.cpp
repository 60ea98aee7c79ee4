#include "core/log.h"
#include "game/clips/clip_group.h"
#include "game/map/object_info.h"
#include "tests/map_environment.h"

#include <gtest/gtest.h>

namespace {

struct InitChallenge : testing::Test, SMapEnvironment {
    const CLogCapture Quiet;
    const CMwNodRef<CGameCtnChallenge> Map = NewMap();
};

} // namespace

TEST_F(InitChallenge, OldMapsEndWhereTheirClipSays)
{
    const CMwNodRef<CGameCtnMediaClipGroup> clips = new CGameCtnMediaClipGroup;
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
    EXPECT_EQ(Map->OutOfZoneVolume.Boxes[0], (SGameCtnBoxVolume::SBox{ { 3, 2, 9 }, { 5, 2, 14 } }));
}

// Only blocks are in stock, and only while the map is edited.
TEST_F(InitChallenge, ArticlesOutOfStockAreGivenUp)
{
    const CMwNodRef<CGameCtnObjectInfo> lamp = new CGameCtnObjectInfo;
    const auto lampArticle = AddArticle(*lamp, Ident(CMwId("Lamp")));
    CGameCtnArticle& houseArticle = *Catalog->FindArticle(House->Ident);
    Map->BlockStock = new CGameCtnCollectorList;
    for (const char* name : { "Gone", "Lamp", "House" }) Map->BlockStock->Add(Ident(CMwId(name)), 5);
    for (CGameCtnArticle* article : { lampArticle.Get(), &houseArticle }) article->NbAvailableMax = 5;
    Map->InitChallenge({}, false);
    ASSERT_EQ(Map->BlockStock->Stocks.size(), 1u);
    EXPECT_EQ(Map->BlockStock->Stocks[0], House->Ident);
    EXPECT_EQ(lampArticle->AmountString, "0");
    EXPECT_EQ(houseArticle.NbAvailableMax, 5u);
    Map->ReleaseBlockStock();
    EXPECT_TRUE(Map->BlockStock->Stocks.empty());
    EXPECT_EQ(houseArticle.AmountString, "0");
}
