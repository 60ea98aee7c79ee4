/*
 * Drives the scene behind the menus and checks focus, editing, clicks, camera flight, memory use,
 * lights and colours. The fixture holds a scene without viewport or card, to which a test adds
 * groups. Most tests then make a group current, send keys or pointer events, and read the focus or
 * the queued events. The tests pass the time to Update themselves, so none of them waits.
 */
#include "game/menus/scene/drova_sphere_scene.h"

#include "game/current_game.h"
#include "game/resources.h"
#include "hms/mgr_vis_dyna.h"
#include "input/keys.h"
#include "input/port.h"
#include "plug/geometry/solid2_model.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "tests/allocations.h"
#include "tests/menus.h"

#include <random>

namespace {
class CHeldKeyPort : public CInputPortNull {
public:
    bool IsKeyDown(u32 key) const override { return key == Held; }
    u32 Held = 0xFFFFFFFF;
};

struct CSphereScene : ControlScene {
    CSphereScene() { View.ShowInCard(nullptr, nullptr); }

    // Makes a group whose items can be focused and edited. An item without a node gets one of its
    // own, because the tests recognize an item in an event by its node. The new group is not
    // current yet.
    CMenuSceneGroup& AddGroup(u32 arrangement, std::vector<SMenuSceneItem> items)
    {
        CMenuSceneGroup& group = View.AddGroup("Group");
        group.Arrangement = arrangement;
        group.HasFocusableItems = group.IsEditable = true;
        for (SMenuSceneItem& item : items) {
            item.IsEditable = true;
            if (!item.Node) item.Node = new CGameDrovalink3dMood;
        }
        View.SetItems(group, std::move(items));
        return group;
    }
    void Press(const SInputDesc* key) { View.OnKey({ key, 1 }), View.OnKey({ key, 0 }); }

    const CMwNodRef<CGameCoverFlowDesc> Desc = new CGameCoverFlowDesc;
    const CMwNodRef<CHeldKeyPort> Port = new CHeldKeyPort;
    CGameMenuSceneDrovaSphere View{ {}, Desc, Port.Get(), nullptr };
};
} // namespace

TEST_F(CSphereScene, AGroupOpensAtItsMiddle)
{
    CMenuSceneGroup& group = AddGroup(CGameCoverFlowDesc::Linear, { { 0 }, { 1 }, { 2 }, { 3 }, { 4 } });
    View.SetCurrentGroup(group);
    // The items lie at 0 to 4, so the middle is (0 + 4) / 2 = 2.
    EXPECT_EQ(group.GetScroll(), GmVec2(2, 0));
    EXPECT_EQ(group.GetFocusedIndex(), -1);
    View.SetCurrentGroup(group, 1);
    EXPECT_EQ(group.GetFocusedIndex(), 1);
}

TEST_F(CSphereScene, ArrowKeysMoveFromALargeItemToItsNeighbours)
{
    // A large item, with small ones to its left, to its right and below it.
    CMenuSceneGroup& group =
        AddGroup(CGameCoverFlowDesc::Grid, { { 1, 0, 2 }, { 0, 0 }, { 3, 0 }, { 1, 2 }, { 0, 1 } });
    // Item 0 covers the columns 1 and 2 and the rows 0 and 1. Items 1 and 4 both touch its left
    // side, and item 1, level with its top row, must win. Nothing lies above, so Up leaves the
    // focus at 0.
    for (const auto& [key, next] : { std::pair("_Left", 1), { "_Right", 2 }, { "_Down", 3 }, { "_Up", 0 } }) {
        View.SetCurrentGroup(group, 0);
        const auto* const input = std::ranges::find(g_Inputs, key, &SInputDesc::Name);
        Press(input);
        EXPECT_EQ(group.GetFocusedIndex(), next) << key;
    }
    View.SetCurrentGroup(group, 0);
    Port->Held = SInputKey("LCONTROL");
    Press(Input("_Left"));
    EXPECT_EQ(group.GetFocusedIndex(), 0);
}

TEST_F(CSphereScene, EachMouseWheelNotchEnlargesTheItem)
{
    CMenuSceneGroup& group = AddGroup(CGameCoverFlowDesc::Grid, { { 0, 0 }, { 1, 0 } });
    View.SetCurrentGroup(group, 1);
    // This event starts the editing. Update must not run before the release below: the port
    // reports no held key, so Update would end the editing.
    View.OnKey({ Input("_LControl"), 1 });
    // The item grows from 1 to 3 cells. The third notch does nothing, because 3 is the largest size.
    for (u32 i = 0; i < 3; ++i) View.OnKey(RealInput(Input("_MouseZ"), 1));
    Press(Input("_Right"));
    View.OnKey({ Input("_LControl"), 0 });
    // Each event is logged as X:Size. The test does not set the items anew in between, yet each
    // event must build on the one before: size 2, then 3, then X 2 with the size still 3.
    std::string log;
    while (View.HasEvents()) {
        const SMenuSceneEvent event = View.PopEvent();
        EXPECT_EQ(event.Node, group.GetItems()[1].Node);
        log += std::to_string(event.X) + ':' + std::to_string(event.Size) + ' ';
    }
    EXPECT_EQ(log, "1:2 1:3 2:3 ");
}

// Editing ends when the player releases the key. The scene must notice this even if a question has opened meanwhile,
// which gets the event instead.
TEST_F(CSphereScene, EditingEndsWhenTheControlKeyIsReleased)
{
    View.SetCurrentGroup(AddGroup(CGameCoverFlowDesc::Grid, { { 0, 0 } }), 0);
    Port->Held = SInputKey("LCONTROL");
    View.OnKey({ Input("_LControl"), 1 });
    View.Update(10, 0.01f);
    EXPECT_TRUE(View.IsEditing);
    // The key goes up without a release event, so only a look at the port during Update can end
    // the editing.
    Port->Held = 0xFFFFFFFF;
    View.Update(20, 0.01f);
    EXPECT_FALSE(View.IsEditing);
    View.IsEditing = true; // as if the player had pressed ButtonCustomize
    // Editing that did not begin with the Control key must outlive an Update with the key up.
    View.Update(30, 0.01f);
    EXPECT_TRUE(View.IsEditing);
}

// A click on an item without the focus only brings the focus there.
TEST_F(CSphereScene, ClickSelectsOnlyTheFocusedItem)
{
    std::vector<SMenuSceneItem> items(2);
    for (SMenuSceneItem& item : items) {
        item.Model = new CPlugSolid;
        item.Model->SetTree(CMwNodRef<CPlugTree>(new CPlugTree).Get());
    }
    CMenuSceneGroup& group = AddGroup(CGameCoverFlowDesc::Linear, std::move(items));
    View.SetCurrentGroup(group, 0);
    const CMwNodRef<CSceneMobil> second = View.GetScene()->Mobils[1];
    CScenePickerManager& picker = *CSceneEngine::FindPickerManager();
    picker.Picker->Result.Corpus = second->Item->GetCorpora()[0];
    picker.Picker->Result.Tree = second->GetTree();
    picker.SetInput({ .Position = { 0, 0 } });
    picker.ProcessHover();
    // The first click moves the focus from item 0 to item 1, the second selects item 1. The event
    // must come with the release, not with the press.
    for (const auto kind : { SMenuSceneEvent::Focus, SMenuSceneEvent::Select }) {
        View.OnPointer({ Input("_MouseButLeft"), 1 });
        EXPECT_FALSE(View.HasEvents());
        EXPECT_TRUE(View.OnPointer({ Input("_MouseButLeft"), 0 }));
        ASSERT_TRUE(View.HasEvents());
        const SMenuSceneEvent event = View.PopEvent();
        EXPECT_EQ(event.Kind, kind);
        EXPECT_EQ(event.Node, group.GetItems()[1].Node);
    }
}

TEST_F(CSphereScene, TheCameraArrivesAtTheSameTimeAtEveryFrameRate)
{
    // Returns the flight time in seconds. Only an exact arrival at x = 10 ends the loop early. A
    // camera that never arrives stops after 1000 frames, which gives 33.3 s at 30 frames per
    // second but 4.2 s at 240, so the comparison fails.
    const auto getArrival = [this](u32 frames) {
        CMenuSceneGroup *from = &AddGroup(CGameCoverFlowDesc::Linear, { {} }),
                        *to = &AddGroup(CGameCoverFlowDesc::Grid, { {} });
        to->View.Desc.Location.Transl = { 10, 0, 0 };
        View.SetCurrentGroup(*from);
        View.FocusGroup(to);
        u32 frame = 0;
        do {
            ++frame;
            View.Update(1000 * frame / frames, 1 / float(frames));
        } while (View.GetCamera()->GetLocation().Transl.x != 10 && frame < 1000);
        View.RemoveGroup(from), View.RemoveGroup(to);
        return float(frame) / float(frames);
    };
    EXPECT_NEAR(getArrival(30), getArrival(240), 0.02f);
}

TEST_F(CSphereScene, AFrameWithoutChangesAsksForNoMemory)
{
    View.SetCurrentGroup(AddGroup(CGameCoverFlowDesc::Linear, std::vector<SMenuSceneItem>(100)), 3);
    // These 300 frames let buffers reach their final size, so that only a settled frame is
    // measured.
    for (u32 now = 0; now < 3000; now += 10) View.Update(now, 0.01f);
    const CAllocations frame;
    View.Update(3000, 0.01f);
    EXPECT_EQ(frame.GetRequestedBytes(), 0u);
}

TEST_F(CSphereScene, LightsPointWhereTheMoodSays)
{
    // A light shines along its Z axis. Theta 0 is straight down and 90 is level. In the last case
    // y is -cos 45° = -0.7071, and z is sin 45° * sin 90° = 0.7071.
    const struct {
        float Theta, Phi;
        GmVec3 Direction;
    } cases[] = { { 0, 0, { 0, -1, 0 } }, { 90, 0, { 1, 0, 0 } }, { 45, 90, { 0, -0.7071f, 0.7071f } } };
    for (const auto& each : cases) {
        const GmMat3 place = GetLightOrientation(each.Theta, each.Phi);
        EXPECT_LT(Length(place.GetAxisZ() - each.Direction), 1e-4f) << each.Theta;
        EXPECT_TRUE(place.IsOrthonormal() && !place.IsMirroring());
    }
}

TEST_F(CSphereScene, BoxesAndCloudsHaveTheColoursOfTheStyle)
{
    const CMwNodRef<CGameResources> resources = new CGameResources;
    resources->MenuDrovalink3d_Solid2ModelBoxFid.Nod = new CPlugSolid2Model;
    // Must be set before Ensure, which loads the box model from here. Without a model, AddBox
    // makes no box.
    CurrentGame().Resources = resources.Get();
    const CMwNodRef<CGameDrovalink3dStyle> style = new CGameDrovalink3dStyle;
    style->BoxStyles = { { CMwId("Cup"), CMwId("Box"), { 1, 0.5f, 0 } },
                         { CMwId("Map"), CMwId("Box"), { 0, 0, 1 }, 0.25f } };
    style->Mood = new CGameDrovalink3dMood;
    style->Mood->CloudsRgbMin = { 0.5f, 0, 0 }, style->Mood->CloudsRgbMax = { 3, 2, 1 };

    CMenuSceneGroup& group = AddGroup(CGameCoverFlowDesc::Linear, {});
    CMenuBoxModels::Ensure(group.Style, *View.GetScene(), style);
    View.SetItems(group, { { .BoxStyle = 1 }, { .BoxStyle = 0 } });
    for (u32 now = 0; now < 30; now += 10) View.Update(now, 0.01f);
    CHmsZone& zone = *View.GetScene()->GetDefaultZone();
    std::vector<GmVec4> colours;
    for (const SHmsDynaInstance& box : zone.GetMgrVisDyna().GetInstances())
        for (const GmVec4& colour : box.VisCst->FindConstant(EGpuConstant::MaterialDiffuseRGBA))
            colours.push_back(colour);
    // The boxes follow the order of the items: style 1, then style 0. The 0.7 is the gloss of a
    // style that sets none.
    EXPECT_EQ(colours, (std::vector<GmVec4>{ { 0, 0, 1, 0.25f }, { 1, 0.5f, 0, 0.7f } }));
    EXPECT_EQ(zone.LightingState.CloudsRgbMin, style->Mood->CloudsRgbMin);
    EXPECT_EQ(zone.LightingState.CloudsRgbMax, style->Mood->CloudsRgbMax);
}

// Groups are added and removed at random. Nothing may refer to a group that was removed.
TEST_F(CSphereScene, RemovedGroupsLeaveNoReferences)
{
    std::mt19937 random(1);
    const auto draw = [&random](size_t count) { return std::uniform_int_distribution<size_t>(0, count - 1)(random); };
    std::vector<CMenuSceneGroup*> groups;
    for (u32 round = 0; round < 2000; ++round) {
        // With fewer than two groups a new one is added, so the draws below never pick from an
        // empty list.
        if (groups.size() < 2 || draw(3) == 0)
            groups.push_back(&AddGroup(u32(draw(6)), std::vector<SMenuSceneItem>(draw(5))));
        CMenuSceneGroup*& group = groups[draw(groups.size())];
        CMenuSceneGroup* const other = groups[draw(groups.size())];
        switch (draw(7)) {
        case 0:
            // `group` refers to the entry in the vector, so RemoveGroup sets that entry to null
            // and erase drops it. Neither `group` nor `other` may be used afterwards.
            View.RemoveGroup(group);
            std::erase(groups, nullptr);
            break;
        case 1:
            // The index runs from -1 to 3 while a group has 0 to 4 items, so it can name an item
            // that does not exist.
            View.SetCurrentGroup(*group, s32(draw(5)) - 1, draw(2) != 0);
            break;
        case 2:
            View.FocusGroup(group, s32(draw(5)) - 1);
            break;
        case 3:
            View.StartZoom(SCoverFlowZoom::EKind(draw(4)), group, s32(draw(5)) - 1);
            break;
        case 4:
            // RemoveGroup has to clear these links and the anchor. Both groups can be the same
            // one, and the anchor's items need not exist.
            group->Next = other;
            other->Previous = group;
            View.Anchors.push_back({ group, u32(draw(3)), other, s32(draw(3)) - 1 });
            break;
        default:
            for (const auto* key : { Input("_Left"), Input("_Return"), Input("_Down") }) Press(key);
            View.OnKey({ Input("_TextChar"), (draw(2) ? SInputKey("NEXT") : SInputKey("PRIOR")) << 16 });
        }
        View.Update(round * 10, 0.01f);
        // Events are taken in about a quarter of the rounds, so they can still be queued when
        // their group is removed. Reading the name touches the group that the event points to.
        if (View.HasEvents() && draw(4) == 0) EXPECT_FALSE(View.PopEvent().Group->Name.empty());
    }
}
