/*
 * Drives the trigger editor as a user would, with pointer moves, buttons and held keys, and checks
 * the resulting triggers. The fixture connects the editor to a clip editor and an undo stack; its
 * helpers project places in the scene to the screen and send the matching input events. Tests fill
 * the list, click to select, then drag or run an action, in that order, since moves and removals
 * work on the selection.
 */
#include "game/asset_editors/animation/spots/editor_trigger.h"

#include "game/asset_editors/animation/editor_anim_clip.h"
#include "game/cameras/editor_camera.h"
#include "game/editors/edit_view_context.h"
#include "game/editors/editor.h"
#include "game/undo_stack.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/helpers/helper_drawer.h"
#include "scene/pocs/camera.h"
#include "tests/camera_user.h"
#include "tests/edited_clip.h"
#include "tests/game_stage.h"

#include <gtest/gtest.h>

namespace {

// A user who looks at a row of triggers. The middles of the triggers are three units apart.
struct Triggers : testing::Test, SEditedClip {
    Triggers()
    {
        Camera->GetHmsCamera().Projection.SetPerspectiveRect({ -1, -1, 1, 1 }, 0.1f, 100);
        Clips->Setup({ {}, Stage.Game.Get(), Camera.Get(), User.Port.Get(), Undo }, {}, {}, *File, 0);
        Clips->OrbitalCamera->SetFromOrbitKey({ 20, 0, 0, { 3, 0, 0 } });
        Clips->Update(0, 0.1f);
        Editor = new CGameEditorTrigger({ User.Port.Get(), Camera.Get(), Stage.Game.Get(), Clips.Get() });
    }
    // Places the triggers at x = 0, 3, 6 and so on. With the radius 0.5 and the default length 1,
    // each reaches 1 to either side, which leaves a gap of 1 between neighbours.
    void Fill(u32 count)
    {
        std::vector<SPlugAnimPhasedClipRef> triggers(count);
        for (u32 i = 0; i < count; ++i) triggers[i].Position.x = 3 * float(i);
        for (SPlugAnimPhasedClipRef& trigger : triggers) trigger.Value1 = 0.5f;
        Editor->SetTriggers(triggers);
    }
    std::vector<float> GetPlaces() const
    {
        std::vector<float> places;
        for (const SPlugAnimPhasedClipRef& trigger : Editor->GetTriggers()) places.push_back(trigger.Position.x);
        return places;
    }
    void Point(const GmVec3& place)
    {
        const GmMat4 projection = SGameEditViewContext{ .Camera = Camera.Get() }.GetViewProjectionMatrix();
        const GmVec3 seen = GmVec3().SetProjected(place, projection);
        User.Point({ seen.x, seen.y });
        // The event carries just x. The height of the pointer can reach the editor only through
        // the input port, so User.Point has to come first.
        Editor->OnInput({ Input("_MouseX"), std::bit_cast<u32>(seen.x) });
    }
    void Press(bool isPressed)
    {
        // The held state and the event are both needed: OnInput is given the event, but asks the
        // port which inputs are held.
        User.Hold("_MouseButLeft", isPressed);
        Editor->OnInput({ Input("_MouseButLeft"), isPressed });
    }
    void Click(const GmVec3& place)
    {
        Point(place);
        Press(true);
        Press(false);
    }
    void Drag(const GmVec3& from, const GmVec3& to)
    {
        Point(from);
        Press(true);
        Point(to);
        Press(false);
    }

    SCameraUserStage User;
    SGameStage Stage;
    const CMwNodRef<CSceneCamera> Camera = new CSceneCamera;
    const CMwNodRef<CGameEditorAnimClip> Clips = new CGameEditorAnimClip;
    CMwNodRef<CGameEditorTrigger> Editor;
    // One undo state holds the triggers and the clip editor's own state, in this order for writing
    // and for reading.
    const std::shared_ptr<SUndoStack> Undo = std::make_shared<SUndoStack>([this](CClassicArchive& archive) {
        Editor->ArchiveState(archive);
        Clips->ArchiveState(archive);
    });
};

} // namespace

TEST_F(Triggers, AreArchivedInAFixedLayout)
{
    SPlugAnimPhasedClipRef trigger;
    trigger.Position.z = -2;
    Editor->SetTriggers({ &trigger, 1 });
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    Editor->ArchiveState(archive);
    EXPECT_EQ(ToHex(buffer.Bytes), ToHex(Hex(R"(
        01 00 00 00                                        // one trigger
        00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 C0 // the trigger's Angle and Position
        00 00 80 3F  00 00 80 3F  FF FF FF FF  FF FF FF FF // radius, length, no spot
        00 00 00 00                                        // nothing is selected)")));
}

// Unless a trigger is turned, its capsule lies along the x axis, with the middle at the trigger's place.
TEST_F(Triggers, CanBeClickedAnywhereOnTheirCapsule)
{
    SPlugAnimPhasedClipRef trigger;
    trigger.Value1 = 0.5f;
    trigger.Value2 = 6;
    // With the length 6 and the radius 0.5 the capsule reaches 3.5 to either side, so 2.8 is on it
    // and 4 is beside it.
    for (const auto& [place, isThere] : { std::pair(-4.f, false), { -2.8f, true }, { 2.8f, true }, { 4.f, false } }) {
        // Puts the trigger back at the origin, as the drag of the pass before may have moved it.
        Editor->SetTriggers({ &trigger, 1 });
        Click({ place, 0, 0 });
        Drag({ place, 0, 0 }, { place, 2, 0 });
        EXPECT_EQ(Editor->GetTriggers()[0].Position.y > 1, isThere) << place;
    }
}

// A trigger of length 0 is a ball.
TEST_F(Triggers, AreDrawnWithTheirRoundEnds)
{
    CSceneHelperDrawer overlay(5), drawer(*Stage.Scene);
    SPlugAnimPhasedClipRef trigger;
    trigger.Value1 = 0.5f;
    for (const float length : { 6, 0 }) {
        trigger.Value2 = length;
        Editor->SetTriggers({ &trigger, 1 });
        const SSceneHelperDrawSet &texts = overlay.TakeDrawSet(), &set = drawer.TakeDrawSet();
        Editor->Draw({ 0, 0, texts, texts, &set });
        set.Triangles1->ComputeBBox();
        // Half the length plus one round end: 3.5 for the length 6, and 0.5 for the ball.
        EXPECT_NEAR(set.Triangles1->GetBBox().HalfDiag.x, length / 2 + 0.5f, 1e-5f);
    }
}

TEST_F(Triggers, OnlySelectedOnesAreRemoved)
{
    Fill(4);
    Click({ 0, 0, 0 });
    User.Hold("_LShift");
    Click({ 9, 0, 0 });
    User.Hold("_LShift", false);
    Editor->RunAction(Editor->RemoveTrigger);
    std::vector<float> places = GetPlaces();
    // Removal fills gaps from the end of the list, so the order is not kept: 0, 3, 6, 9 without
    // the first and last becomes 6, 3.
    std::ranges::sort(places);
    EXPECT_EQ(places, (std::vector{ 3.f, 6.f }));
    // The first pass removes the trigger at 3. The second selects the last one, which stays, and
    // the third finds nothing at 3.
    for (const float place : { 3.f, 6.f, 3.f }) {
        Click({ place, 0, 0 });
        Editor->RunAction(Editor->RemoveTrigger);
    }
    EXPECT_EQ(GetPlaces().size(), 1u) << "one is always left";
}

TEST_F(Triggers, AMoveCanBeUndone)
{
    Fill(2);
    Click({ 3, 0, 0 });
    Drag({ 3, 0, 0 }, { 3, 2, 0 });
    // The tolerance allows for the way through screen coordinates and back.
    EXPECT_NEAR(Editor->GetTriggers()[1].Position.y, 2, 0.05f);
    EXPECT_NEAR(Editor->GetLastSelectedLocation().Transl.y, 2, 0.05f) << "where the character stands";
    Undo->Undo();
    EXPECT_EQ(Editor->GetTriggers()[1].Position.y, 0);

    User.Hold("_LControl");
    Click({ 3, 0, 0 });
    Drag({ 3, 0, 0 }, { 3, 3, 0 });
    EXPECT_EQ(Editor->GetTriggers()[1].Position.y, 0);
    // The drag adds 3 to the radius 0.5, and the sum is held at the limit of 2. The place stays as
    // it was, since with Ctrl a drag changes sizes alone.
    EXPECT_EQ(Editor->GetTriggers()[1].Value1, 2) << "its largest radius";

    User.Hold("_LControl", false);
    Point({ 3, 0, 0 });
    Press(true);
    EXPECT_TRUE(Editor->IsBusy());
    User.Hold("_LMenu"); // Alt, with which the mouse moves the camera
    // The release has to reach the gizmos although Alt is held. OnInput sees to this by testing
    // for a gizmo drag before it looks at Alt; otherwise the drag would go on without its button.
    Press(false);
    EXPECT_FALSE(Editor->IsBusy()) << "a drag ends with its button";
}
