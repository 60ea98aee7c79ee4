/*
 * Tests how the ways of bodies are laid between the spots of items on a map. One test samples a
 * straight way in a bare collision zone; the others drive a map editor by clicks, keys and undo,
 * then read the outcome from the tool, the scene or the map's body graph. Their fixture puts a
 * bench with six spots on the map and opens the tool, so spot i lies at Origin + GetSpot(i). A
 * test that places a second bench leaves the traffic mode and enters it again before it clicks.
 */
#include "game/map_editor/traffic/editor_body.h"

#include "core/log.h"
#include "game/application/maps/undo_stack.h"
#include "game/editors/editor.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/traffic/straight_path.h"
#include "game/scene/stage/map_stage.h"
#include "plug/character/body_graph.h"
#include "plug/character/char_phy_model.h"
#include "plug/physics/map_object_models.h"
#include "scene/characters/bodies/mgr_body.h"
#include "scene/characters/mgr_char_phy.h"
#include "scene/helpers/helper_drawer.h"
#include "system/archive_nod.h"
#include "tests/controls.h"
#include "tests/map_editor_floor.h"
#include "tests/members.h"
#include "tests/nearly.h"

#include <gtest/gtest.h>

TEST(StraightPath, TakesEvenStepsOverTheGround)
{
    const CMwNodRef<CHmsCollZone> zone = new CHmsCollZone;
    zone->Init(16, 16, 16);
    zone->AddItem(Floor(50), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, {});
    zone->AddItem(Ball(1), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, { {}, { 20, 1, 0 } });
    zone->UpdateStatic();
    const SBodyWalk walk{ .GroundSearchHeight = 1.8f, .Shape = CPlugCharPhyModel().CreateMoveSurf() };
    const auto path = SampleStraightPath(*zone, walk, {}, { 0, 0, 1 });
    ASSERT_TRUE(path);
    // The goal is 1 m away, but the steps keep their full length: 0.35 m in 50 ms is 7 m/s, so
    // three steps end at z = 1.05, just past the goal.
    ASSERT_EQ(path->GetPoints().size(), 4u);
    for (u32 i = 0; i < 4; ++i) {
        EXPECT_NEAR(path->GetPoints()[i].z, 0.35f * float(i), 1e-5f);
        EXPECT_EQ(path->GetTimes()[i], 50 * i);
    }

    const auto canWalk = [&](SBodyWalk how, const GmVec3& to) { return bool(SampleStraightPath(*zone, how, {}, to)); };
    EXPECT_TRUE(canWalk(walk, { 10, 0, 0 }));
    EXPECT_FALSE(canWalk(walk, { 19, 0, 0 })) << "the ball is in the way";
    EXPECT_FALSE(canWalk(walk, { 0, 0, 60 })) << "the floor ends";
    // A goal that equals the start gives no path at all, rather than one with a single point.
    EXPECT_FALSE(canWalk(walk, {}));
    // In steps of 50 ms, a speed of 1e-9 m/s would need 2e11 points for these 10 m. NaN needs a
    // case of its own because a test such as `speed <= 0` is false for it.
    for (const float speed : { 0.f, -1.f, 1e-9f, std::numeric_limits<float>::quiet_NaN() }) {
        SBodyWalk slow = walk;
        slow.Speed = speed;
        EXPECT_FALSE(canWalk(slow, { 10, 0, 0 })) << speed;
    }
}

namespace {

// A map editor, and an item on the map whose six spots lie in a row, 10 m apart.
struct EditorBody : testing::Test, SMapEditorFloor {
    // The checks in here are EXPECT, because the ASSERT macros return from the function and so
    // cannot be used in a constructor. Origin can only be read once the stage has the item, since
    // it is the place of the first spot in the world.
    EditorBody() : SMapEditorFloor(CGameCtnEditorCommon::kBodiesFeature)
    {
        const CMwNodRef<CMwRefBuffer> library = new CMwRefBuffer, versions = new CMwRefBuffer;
        versions->Add(new CPlugCharPhyModel);
        library->Add(versions.Get());
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(
            u":data:\\Projects\\Borrakvist\\CharParams\\CharPhyModelLibrary.RefBuffer.Kvz", *library));
        const CMwNodRef<CPlugMapObjectPhyModel> bench = new CPlugMapObjectPhyModel;
        for (u32 i = 0; i < 6; ++i)
            bench->AnimPlacements.push_back({ .Position = GetSpot(i), .ClipName = CMwId("Sit") });
        Bench->Ident = SMapEnvironment::Ident(CMwId("Bench"));
        Bench->ObjectInfoType = EObjectInfoType::Ornament;
        Bench->PhyModel = bench.Get();
        Stage.Game->Stage = std::make_shared<CMapStage>(*Stage.Game, *Map);
        CGameCtnAnchoredObject* const item = Map->Grid->CreateItem(*Bench, {});
        Stage.Game->Stage->AddAnchoredObjectMobil(*item);
        Origin = Stage.Game->Stage->GetCharacterSpots()[0].Position;
        Enter();
    }
    ~EditorBody() override
    {
        // Closing comes first, so that the stage still exists while the editor shuts down.
        Close();
        Stage.Game->Stage = nullptr;
    }
    void Enter()
    {
        Editor->SetPlaceMode(EPlaceMode::Traffic);
        Tool = static_cast<CGameCtnEditorBody*>(Editor->EditorBody.Nod());
        ASSERT_TRUE(Tool);
    }
    static GmVec3 GetSpot(u32 index) { return { 0, 0, 10 * float(index) }; }
    void ClickSpot(u32 index) const { Click(Origin + GetSpot(index)); }
    // The first click sets the start spot and the second the end. A refused way keeps its start
    // spot, so a right click has to clear it before the next Join.
    void Join(u32 from, u32 to) const { ClickSpot(from), ClickSpot(to); }
    const CPlugBodyGraph& Graph() const { return *Map->Traffic.BodyGraph; }
    size_t CountPaths() const
    {
        // Edges without a path are null entries here, so the size of the list would count too
        // many.
        return size_t(std::ranges::count_if(Graph().GetEdgePaths(), [](const auto& path) { return bool(path); }));
    }

    const CMwNodRef<CGameCtnObjectInfo> Bench = new CGameCtnObjectInfo;
    GmVec3 Origin;
    CGameCtnEditorBody* Tool = nullptr;
};

} // namespace

TEST_F(EditorBody, AddsAndRemovesPathsBetweenSpots)
{
    Tool->SetPathMode(CGameCtnEditorBody::EPathMode::Straight);
    Join(0, 1);
    EXPECT_EQ(Tool->GetStartSpot(), -1);
    EXPECT_EQ(CountPaths(), 1u);
    EXPECT_TRUE(Map->IsModified);
    // At speed 0 no straight way can be sampled, so the second click of this Join is refused.
    WriteMember(*Tool, "VannockSpeed", 0.f);
    Join(1, 2);
    EXPECT_EQ(Tool->GetStartSpot(), 1) << "another end may do";
    Click({ 200, 0, 200 }, "_MouseButRight");
    EXPECT_EQ(Tool->GetStartSpot(), -1);
    WriteMember(*Tool, "VannockSpeed", 7.f);
    // Together with the way from 0, spot 1 now has four ways, to 0, 2, 3 and 4.
    for (const u32 to : { 2, 3, 4 }) Join(1, to);
    EXPECT_EQ(CountPaths(), 4u);
    // Empties the log, so that the check below sees only what the undo writes.
    Editor->TakeLog();
    Editor->OnInputEvent({ Input("_TextChar"), 151 << 16 }); // Ctrl + Z
    EXPECT_EQ(CountPaths(), 3u);
    EXPECT_EQ(Editor->TakeLog(), "");
    Join(1, 4);
    Join(1, 5);
    EXPECT_EQ(Tool->GetStartSpot(), 1) << "four ways lead away from it";
    // The refused way must not leave a vertex behind: only spots 0 to 4 are in the graph.
    EXPECT_EQ(Graph().GetVertices().size(), 5u);
    Click({ 200, 0, 200 }, "_MouseButRight");

    // Two presses go from Straight past Spots to Remove, in the order of EPathMode.
    Type("SPACE"), Type("SPACE");
    ASSERT_EQ(Tool->GetPathMode(), CGameCtnEditorBody::EPathMode::Remove);
    Join(0, 2);
    EXPECT_EQ(Tool->GetStartSpot(), -1) << "nothing joins them";
    // This way was laid from 0 to 1, so it can be removed from either end.
    Join(1, 0);
    EXPECT_EQ(CountPaths(), 3u);
    Join(0, 5);
    EXPECT_EQ(Tool->GetStartSpot(), 0) << "no way leads to that spot";
}

TEST_F(EditorBody, SpotsAreNamedWhereTheyAreSeen)
{
    CSceneHelperDrawer overlay(5), drawer(*Stage.Scene);
    overlay.SetFont(NewFont().Get());
    // Update writes into the draw sets by reference, so they are taken before it runs and read
    // after it.
    const auto draw = [&](const GmVec3& target) {
        Point(target);
        const SSceneHelperDrawSet &texts = overlay.TakeDrawSet(), &set = drawer.TakeDrawSet();
        Tool->Update({ 0, 0, texts, texts, &set });
        return texts.TextTree->GetChilds();
    };
    const auto names = draw(Origin);
    ASSERT_EQ(names.size(), 6u);
    EXPECT_NEARLY(names[0]->Location.Transl, (GmVec3{ 0, -0.03f, 0 })) << "below the middle of the view";
    EXPECT_GT(names[1]->Location.Transl.y, 0.05f) << "farther away";
    // The row of spots is 50 m long, so a target 200 m along it lies beyond all six.
    EXPECT_EQ(draw(Origin + GmVec3{ 0, 0, 200 }).size(), 0u) << "behind the user";
}

// The graph names spots by their index among the spots of all items. When an item goes, the ways must still lead to the
// same spots.
TEST_F(EditorBody, PathsKeepTheirSpotsWhenAnItemIsRemoved)
{
    Bench->Flags.IsFreelyAnchorable = true;
    // The undo stack starts with one bench on the map, and the second AutoSave adds the state with
    // two. The qualified calls run the base class's version even if the test's editor overrides
    // it.
    App->UndoStack->Reset();
    Editor->CGameCtnEditorCommon::AutoSave();
    ASSERT_TRUE(PlaceAnchoredObject(Editor->Map, *Bench, { .Position = Origin + GmVec3{ 50, 0, 0 } }));
    Editor->CGameCtnEditorCommon::AutoSave();
    Editor->SetPlaceMode(EPlaceMode::Block);
    Enter();
    Tool->SetPathMode(CGameCtnEditorBody::EPathMode::Straight);
    const auto spots = Stage.Game->Stage->GetCharacterSpots();
    ASSERT_EQ(spots.size(), 12u);
    // Spots 0 to 5 belong to the first bench and 6 to 11 to the second, so these are spots 1 and 2
    // of the second bench.
    Click(spots[7].Position), Click(spots[8].Position);
    ASSERT_EQ(CountPaths(), 1u);
    // Six spots vanish from the front of the list, so the way between 7 and 8 must now join 1 and
    // 2.
    ASSERT_TRUE(RemoveAnchoredObject(Editor->Map, Map->AnchoredObjects[0].Get(), false));
    EXPECT_GE(Graph().FindHalfEdge(Graph().FindVertex(1), Graph().FindVertex(2)), 0);

    Editor->CGameCtnEditorCommon::AutoSave();
    Editor->CGameCtnEditorCommon::UndoRedo(true);
    Click(spots[7].Position);
    EXPECT_EQ(Tool->GetStartSpot(), 1);
    Editor->CGameCtnEditorCommon::UndoRedo(true); // takes away the item to which the start spot belongs
    EXPECT_EQ(Tool->GetStartSpot(), -1);
    Click(spots[7].Position);
    EXPECT_EQ(Tool->GetStartSpot(), -1) << "nothing is there";
}

TEST_F(EditorBody, UndoBringsBackTheWaysOfAnItem)
{
    Bench->Flags.IsFreelyAnchorable = true;
    Environment.AddArticle(*Bench, Bench->Ident);
    ASSERT_TRUE(PlaceAnchoredObject(Editor->Map, *Bench, { .Position = Origin + GmVec3{ 50, 0, 0 } }));
    Editor->SetPlaceMode(EPlaceMode::Block);
    Enter();
    Tool->SetPathMode(CGameCtnEditorBody::EPathMode::Straight);
    const auto spots = Stage.Game->Stage->GetCharacterSpots();
    // Joins the first spot of one bench to the second spot of the other, so the way depends on
    // both items.
    Click(spots[0].Position), Click(spots[7].Position);
    ASSERT_EQ(CountPaths(), 1u);
    // The stack is reset only now, so that its first state already has the way.
    App->UndoStack->Reset();
    Editor->CGameCtnEditorCommon::AutoSave();
    ASSERT_TRUE(RemoveAnchoredObject(Editor->Map, Map->AnchoredObjects[1].Get(), false));
    Editor->CGameCtnEditorCommon::AutoSave();
    // The second round shows that undo still works from the state that a redo has left.
    for (int i = 0; i < 2; ++i) {
        ASSERT_EQ(CountPaths(), 0u);
        Editor->CGameCtnEditorCommon::UndoRedo(true);
        ASSERT_EQ(CountPaths(), 1u);
        EXPECT_GE(Graph().FindHalfEdge(Graph().FindVertex(0), Graph().FindVertex(7)), 0);
        Editor->CGameCtnEditorCommon::UndoRedo(false);
    }
}

TEST_F(EditorBody, BodiesWalkWhileThePreviewRuns)
{
    Tool->SetPathMode(CGameCtnEditorBody::EPathMode::Straight);
    Join(0, 1);
    Tool->StartBodiesPreview();
    Frames(300);
    // This reference keeps the manager alive after the scene has dropped it, so that its list of
    // bodies can still be checked.
    const CMwNodRef<CSceneMgrBody> bodies = Stage.Scene->GetManager<CSceneMgrBody>();
    ASSERT_EQ(bodies->GetBodies().size(), 1u);
    EXPECT_GT(Length(bodies->GetBodies()[0]->Pose.Vel), 1);
    // Leaves the tool while the preview runs, without stopping the preview first.
    Editor->SetPlaceMode(EPlaceMode::Block);
    EXPECT_FALSE(Stage.Scene->GetManager<CSceneMgrBody>());
    EXPECT_TRUE(Stage.Scene->Helpers.ExtraHelpers.empty());
    EXPECT_TRUE(bodies->GetBodies().empty());
    Enter(); // opens the body editor again
    Tool->StartBodiesPreview();
    Frame();
    EXPECT_EQ(Stage.Scene->GetManager<CSceneMgrBody>()->GetBodies().size(), 1u);
}

TEST_F(EditorBody, GhostModeAddsTheRecordedPath)
{
    using Tools = CGameCtnEditorBody;
    EXPECT_EQ(Tool->GetPathMode(), Tools::EPathMode::Straight) << "as long as the body has no character";
    Tool->SetPathMode(Tools::EPathMode::Ghost);
    ClickSpot(0);
    EXPECT_EQ(CountPaths(), 0u) << "nobody can walk";
    // `start` is taken by value, so the coroutine has its own copy after the wait. The path leads
    // 10 m along the row, which is just where spot 1 lies.
    Tools::RecordPathHook = [](CGameCtnApp&, GmIso4 start) -> CMwRoutineOf<Tools::SWalkedPath> {
        co_await NextFrame();
        const CMwNodRef<CPlugBodyPath> path = new CPlugBodyPath;
        const GmVec3 points[] = { start.Transl, start.Transl + GmVec3{ 0, 0, 10 } };
        const u32 times[] = { 0, 1000 };
        path->SetPath(points, times);
        co_return Tools::SWalkedPath{ path, 1 };
    };
    ClickSpot(0);
    Point({ 200, 0, 200 }); // the pointer moves on, but the path still starts at the clicked spot
    Editor->OnInputEvent({});
    Frames(5);
    // The hook is static and would outlive this test. It is cleared before the ASSERT, which could
    // leave the function early.
    Tools::RecordPathHook = nullptr;
    ASSERT_EQ(CountPaths(), 1u);
    EXPECT_GE(Graph().FindHalfEdge(Graph().FindVertex(0), Graph().FindVertex(1)), 0);
}
