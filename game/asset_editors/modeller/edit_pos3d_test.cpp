/*
 * Drives the modeller's cursor with simulated keys, mouse input and time, and checks where it and
 * the camera's target end up. Each test starts with a cursor at the origin of an unturned object,
 * with bounds from 0 to 8 and steps from 0.05 to 8. Events go straight to the cursor or the
 * camera, and repeated steps happen only when a test calls `Update`.
 */
#include "game/asset_editors/modeller/edit_pos3d.h"
#include "game/cameras/editor_camera.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_lines.h"
#include "scene/objects/toy.h"
#include "tests/camera_user.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/nearly.h"
#include "tests/scenes.h"

namespace {

struct EditPos3D : testing::Test {
    EditPos3D() { Start({}); }
    void Start(const GmIso4& placement)
    {
        // A second call lets go of the former cursor, whose destructor takes its toys out of the
        // scene.
        Cursor = new CGameEditPos3D;
        Cursor->Start({ Scene.Get(), Camera.Get(), placement, { 8, 8, 8 }, 0.05f, 8 });
    }
    void Press(SInputName key)
    {
        User.Hold(key);
        Cursor->OnInputEvent({ Input(key), 1 });
    }
    void Release(SInputName key)
    {
        User.Hold(key, false);
        Cursor->OnInputEvent({ Input(key), 0 });
    }
    // No time passes between the two events, so a tap makes at most one step and leaves nothing to
    // repeat.
    void Tap(SInputName key)
    {
        Press(key);
        Release(key);
    }

    SCameraUserStage User;
    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    const CMwNodRef<CGameControlCameraEditorOrbital> Camera = new CGameControlCameraEditorOrbital;
    // Declared last and so destroyed first, while the scene that its toys have to leave still
    // exists.
    CMwNodRef<CGameEditPos3D> Cursor;
};

} // namespace

TEST_F(EditPos3D, StepsHaveLimits)
{
    std::vector<float> steps;
    for (const SInputName key : { SInputName("_NumpadMultiply"), SInputName("_NumpadDivide") })
        for (int i = 0; i < 9; ++i) {
            // Three taps reach the upper limit and six more the lower one from 8 downwards, after
            // which further taps must change nothing.
            Tap(key);
            steps.push_back(Cursor->CursorStepSize.x);
        }
    EXPECT_EQ(steps,
              (std::vector<float>{ 2, 4, 8, 8, 8, 8, 8, 8, 8, 4, 2, 1, 0.5f, 0.1f, 0.05f, 0.05f, 0.05f, 0.05f }));
}

TEST_F(EditPos3D, SnapsToAGridThatCanBeMoved)
{
    // The half in 1.5 goes to the even number, 2.
    Cursor->SetPosition({ 0.4f, 0.6f, 1.5f }, true);
    EXPECT_EQ(Cursor->Pos3D, (GmVec3{ 0, 1, 2 }));
    EXPECT_EQ(Camera->GetOrbitKey().Target, Cursor->Pos3D);
    Cursor->SetGridOrigin({ 0.25f, 0, 0 });
    EXPECT_EQ(Cursor->Snap({ 1.1f, 0, 0 }).x, 1.25f);
    Cursor->CursorAutoSnap = false;
    Cursor->SetPosition({ 0.4f, 0.6f, 1.5f }, false);
    EXPECT_EQ(Cursor->Pos3D, (GmVec3{ 0.4f, 0.6f, 1.5f }));
    EXPECT_EQ(Camera->GetOrbitKey().Target, (GmVec3{ 0, 0.6f, 2 })) << "its height alone";
}

TEST_F(EditPos3D, KeysMoveTheCursorRelativeToTheCamera)
{
    for (u32 turns = 0; turns < 4; ++turns) {
        GmIso4 placement;
        placement.SetRotYQuarterTurns(turns);
        Start(placement);
        // These lie near the four axis directions but not on them, so the rounding to an axis
        // matters. None is more than 0.1 off, and cos(0.1) is about 0.995, well above the 0.9
        // asked for below.
        for (float yaw : { 0.1f, 1.6f, 3.1f, -1.5f }) {
            Camera->SetFromOrbitKey({ 10, yaw, 0.5f, {} });
            const GmVec3 forward{ std::sin(yaw), 0, std::cos(yaw) }, left = Cross({ 0, 1, 0 }, forward);
            const struct {
                SInputName Key;
                GmVec3 Way;
            } cases[] = { { "_Up", forward },  { "_Down", -forward },     { "_Left", left },
                          { "_Right", -left }, { "_Prior", { 0, 1, 0 } }, { "_Next", { 0, -1, 0 } } };
            for (const auto& [key, way] : cases) {
                Cursor->PlaceOnPoint({ 4, 4, 4 });
                Tap(key);
                // `Pos3D` is in the object's space but `way` in the scene's, so the move is turned
                // before they are compared.
                const GmVec3 moved = (Cursor->Pos3D - GmVec3{ 4, 4, 4 }).MultMat3(placement);
                EXPECT_GT(Dot(moved, way), 0.9f) << g_Inputs[key.IndexInInputs].Name << " at " << yaw;
            }
        }
    }
}

TEST_F(EditPos3D, HeldKeyRepeatsUpToTheBounds)
{
    Press("_Prior");
    EXPECT_EQ(Cursor->Pos3D.y, 1);
    // The delay must be exceeded: at 230 ms nothing happens, at 231 the first repeat comes, and
    // from then on each `Update` adds a step.
    for (const auto& [wait, height] : { std::pair(230u, 1.f), { 1u, 2.f }, { 1u, 3.f }, { 1u, 4.f } }) {
        User.Wait(wait);
        Cursor->Update();
        EXPECT_EQ(Cursor->Pos3D.y, height);
    }
    for (int i = 0; i < 9; ++i) Cursor->Update();
    EXPECT_EQ(Cursor->Pos3D.y, 8);
    Release("_Prior");
    Cursor->OnInputEvent(RealInput(Input("_MouseZ"), -1));
    Cursor->Update();
    EXPECT_EQ(Cursor->Pos3D.y, 7);
}

TEST_F(EditPos3D, CursorOutsideTheBoundsCannotMoveFurtherOut)
{
    const GmVec3 outside{ -2, 4, 4 };
    u32 moveCount = 0;
    // Up keeps the distance of 2 to the bounds and is allowed. Of the two sideways keys, one
    // shortens it to 1, and the other would make it 3 and is refused.
    for (const SInputName key : { SInputName("_Prior"), SInputName("_Left"), SInputName("_Right") }) {
        Cursor->Pos3D = outside;
        Tap(key);
        moveCount += !(Cursor->Pos3D == outside);
        EXPECT_GE(Cursor->Pos3D.x, outside.x);
    }
    EXPECT_EQ(moveCount, 2u) << "up, and towards the bounds";
}

TEST_F(EditPos3D, StaysOnAnEdgeThatItIsBoundTo)
{
    const GmVec3 from{ 1, 2, 3 }, to{ 5, 4, 3 };
    // Binding takes place during a drag, when `SetPosition` would do nothing, to show that the
    // cursor still gets to the edge.
    Camera->OnInputEvent({ Input("_MouseButLeft"), 1 });
    EXPECT_TRUE(Camera->IsDragging());
    Cursor->BindToEdge(from, to);
    Camera->OnInputEvent({ Input("_MouseButLeft"), 0 });
    EXPECT_EQ(Cursor->Pos3D, from);
    const auto distance = [&] { return Length(Cross(to - from, Cursor->GetPosition() - from)) / Length(to - from); };
    std::mt19937 random(1);
    u32 moves = 0;
    for (int i = 0; i < 500; ++i) {
        const GmVec3 before = Cursor->Pos3D;
        constexpr SInputName kKeys[] = { "_Up", "_Down", "_Left", "_Right", "_Prior", "_Next", "_NumpadDivide" };
        if (random() % 10)
            Tap(kKeys[random() % std::size(kKeys)]);
        else
            Cursor->SetPosition({ float(random() % 8), float(random() % 8), float(random() % 8) }, true);
        EXPECT_LT(distance(), 1e-4f);
        // `distance` measures to the endless line, so x has to show that the cursor stays between
        // the ends.
        EXPECT_GE(Cursor->Pos3D.x, 1);
        EXPECT_LE(Cursor->Pos3D.x, 5);
        moves += Cursor->Pos3D != before;
    }
    // A cursor that never moved would pass all the checks above.
    EXPECT_GT(moves, 50u);
}

// A drag of the camera moves the 3D cursor, but not while the camera still glides to the cursor.
TEST_F(EditPos3D, StaysWhileTheCameraGlidesToIt)
{
    Cursor->PlaceAndGlideCamera({ 1, 2, 3 });
    ASSERT_TRUE(Camera->IsAutoPanning());
    Camera->OnInputEvent({ Input("_MouseButLeft"), 1 });
    ASSERT_TRUE(Camera->IsDragging());
    EXPECT_EQ(Cursor->GetPosition(), (GmVec3{ 1, 2, 3 }));
}

TEST_F(EditPos3D, IsDrawnAndLeavesItsSceneAsItWas)
{
    const auto* const axes = Member<CMwNod*>(*Cursor, "VisualCursorAxes");
    // At the start step of 1 there are 4 cells on each side, so 8 places per axis; x and z have
    // one mark at each, y two.
    EXPECT_EQ(static_cast<const CPlugVisualLines*>(axes)->GetOwnVertexCount(), 2u * (3 + 8 * 4)) << "axes and marks";
    WriteMember(*Cursor, "AlphaGridPlane", 0.5f);
    EXPECT_EQ(Member<float>(*Cursor, "AlphaGridPlane"), 0.5f);
    EXPECT_EQ(Scene->Mobils.size(), 2u);
    Cursor = nullptr;
    EXPECT_TRUE(Scene->Mobils.empty());
}
