/*
 * Tests the grids of a campaign with three groups of four maps each. The fixture sets the template
 * and the names grid by their member names, as a tool would, and the tests then look at the child
 * controls that the grids have built.
 */
#include "game/cards/kinds/campaign_grid.h"

#include "game/cards/kinds/map.h"
#include "system/fids.h"
#include "tests/cards.h"
#include "tests/test_classes.h"

namespace {

struct CampaignGrids : CardScene {
    // The members below are initialized before this body runs, so Campaign, Grid and Names exist
    // here.
    CampaignGrids()
    {
        for (const char16_t* name : { u"White", u"Green", u"Blue" }) {
            const CMwNodRef<CGameCtnChallengeGroup> group = new CGameCtnChallengeGroup;
            group->Name = name;
            for (u32 i = 0; i < 4; ++i) group->Maps.emplace_back(new CGameCtnChallengeInfo);
            Campaign->ChallengeGroups.push_back(group);
        }
        WriteNode("ChallengeCardTemplate", NewCard<CGameControlCardCtnChallengeInfo>({ "EntryName" }).Get());
        WriteNode("ChallengeGroupNamesGrid", Names.Get());
    }
    // Goes through the class table, because these members are private. Members with a setter there
    // are set through it. A failed assertion only leaves this function, not the test.
    void WriteNode(const char* member, CMwNod* nod)
    {
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(*Grid, member), 0u);
        ASSERT_EQ(Grid->ParamSetByPath(path, nod), kParamDone);
    }

    const CMwNodRef<CGameCtnCampaign> Campaign = new CGameCtnCampaign;
    const CMwNodRef<CGameControlGridCtnCampaign> Grid = Add<CGameControlGridCtnCampaign>("Grid");
    const CMwNodRef<CControlGrid> Names = Add<CControlGrid>("Names");
};

} // namespace

TEST_F(CampaignGrids, ShowGroupsSideBySide)
{
    Grid->SetCampaign(Campaign.Get());
    Frame(), Frame();
    Grid->Draw();
    ASSERT_EQ(Grid->GetChilds().size(), 3u);
    ASSERT_EQ(Names->GetChilds().size(), 3u);
    for (u32 i = 0; i < 3; ++i) {
        // Finds each child by column and row, so the test does not depend on the order in which
        // the grid stores its childs.
        auto& group = static_cast<CControlGrid&>(*Grid->GetChilds()[Grid->FindChildAt(i, 0)]);
        ASSERT_EQ(group.GetChilds().size(), 4u);
        const auto& last = static_cast<CGameControlCard&>(*group.GetChilds()[group.FindChildAt(0, 3)]);
        EXPECT_EQ(last.GetDisplayedNod(), Campaign->ChallengeGroups[i]->Maps[3].Get());
        const auto& name = static_cast<CControlLabel&>(*Names->GetChilds()[Names->FindChildAt(i, 0)]);
        EXPECT_EQ(name.Label, Campaign->ChallengeGroups[i]->Name);
        EXPECT_GT(name.ClipLength, 0);
        EXPECT_EQ(name.ClipLength, 2 * group.ComputeBox().HalfDiag.x);
    }
    // This reference keeps the old child alive. A rebuilt child can then not get the same address
    // and pass the comparison by chance.
    const CMwNodRef<CControlBase> first = Grid->GetChilds()[0];
    Grid->SetCampaign(Campaign.Get());
    EXPECT_EQ(Grid->GetChilds()[0], first);
    WriteNode("ChallengeGroupNamesGrid", Grid.Get()); // a tool may name the grid itself here
    Grid->Draw();
    // Ends the reference of the grid to itself, which would keep it alive after the test.
    WriteNode("ChallengeGroupNamesGrid", nullptr);
}

TEST_F(CampaignGrids, ShowOnlyALimitedNumberOfMaps)
{
    // Without a template no cards are made, so the test creates only the grids of the groups.
    WriteNode("ChallengeCardTemplate", nullptr);
    const CMwNodRef<CGameCtnChallengeGroup> group = Campaign->ChallengeGroups[0];
    group->Maps.resize(10'000);
    // The campaign names one group 20 times. Each time counts as 10,001 cells, so six fit below
    // 65,536 and the seventh does not.
    Campaign->ChallengeGroups.assign(20, group);
    Grid->SetCampaign(Campaign.Get());
    EXPECT_EQ(Grid->GetChilds().size(), 6u);
}

TEST_F(CampaignGrids, FollowTheMemberThatTheyAreBoundTo)
{
    const CMwNodRef<CControlListItem> owner = new CControlListItem;
    EXPECT_FALSE(Grid->BindMember(owner.Get(), "Nod1")) << "which may hold anything";
    const CMwNodRef<CGameControlGridCtnCampaign> source = CreateControl<CGameControlGridCtnCampaign>();
    EXPECT_TRUE(Grid->BindMember(source.Get(), "Campaign"));
    // The binding was made while the member was still null. The grid must pick up the campaign
    // later, during the frames.
    source->SetCampaign(Campaign.Get());
    Frame(), Frame();
    EXPECT_EQ(Grid->GetChilds().size(), 3u);
}
