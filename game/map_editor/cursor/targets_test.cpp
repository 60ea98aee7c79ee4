/*
 * Drives a small map editor with simulated mouse and key input and checks where the cursor and the
 * camera end up. Input passes through CFollowingEditor, which applies each event to the cursor and
 * then lets the camera follow, and the tests read the resulting cell, level or camera target. Some
 * tests skip the input and call the targeting functions directly with chosen cells, blocks or
 * screen rectangles. Each test gets its own stage and editor, so a level or block model set in one
 * does not reach another.
 */
#include "game/map_editor/cursor/targets.h"

#include "core/log.h"
#include "game/cameras/game_camera.h"
#include "game/editors/edit_view_context.h"
#include "game/map_editor/cursor/picking.h"
#include "input/device.h"
#include "scene/pocs/camera.h"
#include "tests/game_stage.h"
#include "tests/map_placement.h"

#include <gtest/gtest.h>
#include <random>

namespace {

// An editor whose cursor follows the mouse and the keys.
class CFollowingEditor : public CTestMapEditor {
public:
    // The level changes come first, so that FindCursorTarget already works with the new
    // CursorLevel. If it returns false, the cursor, LastCursorCoord and the camera stay as they
    // are, but a changed level remains. FollowCursor comes last because it needs the cursor in its
    // new place.
    void HandleEditEvent(SGameCtnEditEvent& event) override
    {
        if (event.RaisesCursor) RaiseCursor(*this, event);
        if (event.LowersCursor) LowerCursor(*this, event);
        if (!FindCursorTarget(*this, event)) return;
        GetCursor()->Place = event.CursorTo;
        LastCursorCoord = event.CursorTo.Coord;
        FollowCursor(*this, event);
    }
};

struct CursorTargets : testing::Test, SPlacementStage {
    explicit CursorTargets(const GmNat3& size = { 16, 16, 16 }) : SPlacementStage(size)
    {
        App->GameCamera = new CGameCamera;
        Use(new CFollowingEditor);
    }

    // `place` is measured from the middle of the view, from -1 to 1 on both axes. The frames let
    // the editor handle the event before a test reads the cursor's cell.
    void Point(GmVec2 place)
    {
        Mouse->IsInsideWindow = true;
        Mouse->PosInViewport = place;
        Tell(Input("_MouseX"));
        Frames(2);
    }
    // Sends the value 1 and then 0, so the key is released again and the next call counts as a new
    // press. Returns the level after both, which equals the old one if the step was refused.
    u32 Press(EMapAction key)
    {
        Do({ { GetInput(key), 1 }, { GetInput(key), 0 } });
        return Editor->CursorLevel;
    }

    const CLogCapture Quiet;
};

} // namespace

TEST_F(CursorTargets, FollowTheMouse)
{
    // The fixed seed keeps the sequence of numbers the same from run to run, so a failing round
    // can be repeated.
    std::mt19937 random(3);
    const auto draw = [&](float from, float to) { return std::uniform_real_distribution(from, to)(random); };
    u32 seen = 0;
    for (u32 round = 0; round < 60; ++round) {
        Editor->OrbitalCameraControl->SetFromOrbitKey(
            { draw(200, 500), draw(-3, 3), draw(0.5f, 1.4f), { 256, 16, 256 } });
        Frame();
        const SGameEditViewContext view = GetMouseView(*Editor);
        ASSERT_TRUE(view.Camera);
        const GmNat3 cell{ u32(random() % 16), 2, u32(random() % 16) };
        // Works backwards from a cell to the pointer: the cell's world position is taken into the
        // camera's space, then related to the part of the view visible at that depth. A point on
        // XMin gives -1, one halfway gives 0 and one on XMax gives 1.
        const GmVec3 point = GmVec3(Grid().CoordToWorld(cell)).MultIso4(view.GetViewIso());
        const GmRect window = view.GetFrustum().GetWindowAtDepth(point.z);
        const GmVec2 place{ 2 * (point.x - window.XMin) / (window.XMax - window.XMin) - 1,
                            2 * (point.y - window.YMin) / (window.YMax - window.YMin) - 1 };
        if (point.z <= 0 || std::max(std::fabs(place.x), std::fabs(place.y)) > 0.65f)
            continue; // a pointer near the border of the view scrolls the map
        Point(place);
        ASSERT_EQ(GetCell(), cell) << round;
        ++seen;
    }
    // Rounds whose cell is behind the camera or too far from the middle are skipped. Without this
    // check the test would also pass if all 60 were.
    EXPECT_GT(seen, 20u);
}

TEST_F(CursorTargets, StayUnderTheMouseWhileTheViewMoves)
{
    const u32 level = Editor->CursorLevel;
    // Runs once with a block and once with a null model, because the height of the cursor's cell
    // can depend on what it carries. For the same reason, the cell under the mouse is looked up at
    // the cursor's own y and not at CursorLevel.
    for (CGameCtnBlockInfo* const model : { AsBlockInfoUnchecked(Environment.House.Nod()).Get(), {} }) {
        Editor->SelectBlockModel(model);
        Point({ 0.05f, 0.15f });
        for (const float way : { 1.f, 1.f, -1.f, -1.f }) {
            Do({ RealInput(GetInput(EMapAction::CursorMoveY), way) });
            Frame();
            EXPECT_EQ(GetCell(), GetCellUnderMouse(*Editor, GetCell().y).Cell);
        }
        EXPECT_EQ(Editor->CursorLevel, level);
        Press(EMapAction::CameraTurnCW);
        // Gives the turn of the camera time to finish before the cells are compared.
        Frames(100);
        EXPECT_EQ(GetCell(), GetCellUnderMouse(*Editor, GetCell().y).Cell);
    }
}

TEST_F(CursorTargets, StayInTheMap)
{
    // Looks almost straight down at `target` with the pointer in the middle of the view, so that
    // the result is the cell at the target's x and z.
    const auto look = [&](const GmVec3& target) {
        Editor->OrbitalCameraControl->SetLimits({});
        Editor->OrbitalCameraControl->SetFromOrbitKey({ 100, 0, 1.5f, target });
        Frame();
        Mouse->IsInsideWindow = true;
        Mouse->PosInViewport = {};
        return GetCellUnderMouse(*Editor, 2).Cell;
    };
    // Places a little outside the map are drawn to its border: x 700 lies past the last column and
    // gives 15, and z -90 gives 0. Farther out, at x 1100, there is no cell and the result is
    // kBesideMap.
    EXPECT_EQ(look({ 700, 16, 100 }), (GmNat3{ 15, 2, 3 }));
    EXPECT_EQ(look({ 100, 16, -90 }), (GmNat3{ 3, 2, 0 }));
    EXPECT_EQ(look({ 1100, 16, 100 }), kBesideMap);
}

TEST_F(CursorTargets, RaisingAndLoweringStopAtTheLimitsOfTheMap)
{
    // In this map of height 16 the cursor can use the levels 1 to 14. From 13, the first press
    // reaches 14 and the second changes nothing.
    Editor->SetCursorLevel(13);
    EXPECT_EQ(Press(EMapAction::CursorRaise), 14u);
    EXPECT_EQ(Press(EMapAction::CursorRaise), 14u);
    EXPECT_EQ(GetCell().y, 14u);
    Editor->SetCursorLevel(1);
    EXPECT_EQ(Press(EMapAction::CursorLower), 1u);
}

TEST(CursorLevels, MapsOfHeightOneHaveOnlyOneLevel)
{
    // The fixture is built by hand here because TEST_F would use the default size. TestBody has to
    // be overridden, as it is pure virtual in testing::Test.
    class CLowMap : public CursorTargets {
    public:
        CLowMap() : CursorTargets({ 8, 1, 8 }) {}
        void TestBody() override {}
        using CursorTargets::Press;
    } map;
    const u32 level = map.Editor->CursorLevel;
    EXPECT_EQ(map.Press(EMapAction::CursorRaise), level);
    EXPECT_EQ(map.Press(EMapAction::CursorLower), level);
}

TEST_F(CursorTargets, LeaveRoomForTheBlock)
{
    for (CGameCtnBlockInfoVariant* variant : Environment.House->GetVariants()) {
        variant->ClearUnits();
        for (const GmNat3& cell : { GmNat3{ 0, 0, 0 }, { 1, 0, 0 }, { 2, 0, 1 } }) variant->AddUnit(cell);
        variant->UpdateDerived(EBlockKind::Classic);
    }
    Editor->SelectBlockModel(Environment.House.Get());
    // The units span 3 cells in x and 2 in z. From x 14, directions 0 and 2 would need x 14 to 16,
    // but the last column is 15. Directions 1 and 3 swap the sides, so x 14 to 15 and z 0 to 2 are
    // enough.
    for (u32 dir = 0; dir < 4; ++dir) EXPECT_EQ(CanCursorBeAt(*Editor, { 14, 4, 0 }, dir), dir % 2 == 1) << dir;
}

TEST_F(CursorTargets, BlockThatSticksOutOfTheMapCannotMoveFurtherOut)
{
    for (CGameCtnBlockInfoVariant* variant : Environment.House->GetVariants()) {
        variant->ClearUnits();
        for (u32 x = 0; x < 4; ++x) variant->AddUnit({ x, 0, 0 });
        variant->UpdateDerived(EBlockKind::Classic);
    }
    Editor->SelectBlockModel(Environment.House.Get());
    // Four units in a row from x 15 cover 15 to 18, so the block already sticks out by three
    // cells. A step to 14 brings it back in and a step along z leaves it as far out as before, but
    // 16 would push it further.
    const GmNat3 last{ 15, 4, 8 };
    const struct {
        GmNat3 To;
        bool IsPossible;
    } steps[] = { { { 14, 4, 8 }, true }, { { 15, 4, 9 }, true }, { { 16, 4, 8 }, false } };
    for (const auto& [to, isPossible] : steps) EXPECT_EQ(CanCursorStepTo(*Editor, last, to, kNorth), isPossible);
    EXPECT_FALSE(CanCursorStepTo(*Editor, { 12, 4, 8 }, { 13, 4, 8 }, kNorth)) << "it fits, and goes on to";
}

TEST_F(CursorTargets, AreKeptOnTheScreen)
{
    SGameStage scene;
    const GmNat3 cell{ 8, 13, 8 };
    Editor->GetCursor()->EnterScene(scene.Game.Get());
    Editor->GetCursor()->Place.Coord = cell;
    Editor->SetCursorLevel(cell.y);
    Frame();
    const GmVec3 middle = Grid().CoordToWorld(cell);
    // Measures only along the ground, because the camera also moves to the height of CursorLevel,
    // which is not what is checked here.
    const auto getDistance = [&] {
        const GmVec3 target = Editor->OrbitalCameraControl->GetOrbitKey().Target;
        return std::hypot(target.x - middle.x, target.z - middle.z);
    };
    const auto look = [&](float yaw, const GmVec3& target) {
        Editor->OrbitalCameraControl->SetFromOrbitKey({ 150, yaw, 0.5f, target });
        Frame();
        KeepCursorOnScreen(*Editor);
    };
    u32 approaches = 0;
    for (float yaw = 0; yaw < 6; ++yaw) {
        SCOPED_TRACE(yaw);
        look(yaw, middle);
        EXPECT_LT(getDistance(), 1e-3f) << "it is in the middle";
        for (const GmVec3& way : { GmVec3{ 150, 0, 0 }, { -150, 0, 0 }, { 0, 0, 150 }, { 0, 0, -150 } }) {
            look(yaw, middle + way);
            EXPECT_LT(getDistance(), 150.1f) << way.x << ' ' << way.z;
            // Counts the views in which the camera really came closer, out of 6 yaws times 4
            // directions, which makes 24. The check above it only shows that the camera did not
            // move away.
            approaches += getDistance() < 149;
        }
    }
    EXPECT_GT(approaches, 12u) << "else it is seen, or behind the camera";
    // The cursor has to leave `scene` here, because `scene` is destroyed at the end of the test
    // while the editor lives on in the fixture.
    Editor->GetCursor()->EnterScene(nullptr);
}

TEST(CursorOnScreen, CameraMovesTowardsACursorAtTheScreenEdge)
{
    // The rectangle reaches only the edge at positive x, which gives one step of 32 along x at
    // angle 0. A quarter turn makes it -32 along z. In the last case both opposite edges are
    // reached, and 32 - 32 leaves no movement.
    const GmRect seen{ 0, 0, 0.96f, 0 };
    const GmVec2 ahead = GetCameraWayToEdge(seen, 0, 32), turned = GetCameraWayToEdge(seen, kPi / 2, 32);
    EXPECT_LT(std::hypot(ahead.x - 32, ahead.y), 1e-4f);
    EXPECT_LT(std::hypot(turned.x, turned.y + 32), 1e-4f);
    EXPECT_EQ(GetCameraWayToEdge({ -0.96f, 0, 0.96f, 0 }, 1, 32), GmVec2());
}
