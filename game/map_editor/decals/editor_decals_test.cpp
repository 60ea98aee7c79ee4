/*
 * Tests the decal editor through the way it is used: events go to OnInputEvent, UpdateFrame plays
 * a frame, and the decals of the edited set are compared with what the user should get.
 * DecalsEditor supplies a scene with a flat floor and an editor that is already attached to a set;
 * EditedBitmap edits the decal sets of a bitmap instead. Actions run before the brush moves, and a
 * requested mode is entered one frame after its key, so many tests play a frame between aiming and
 * acting.
 */
#include "game/map_editor/decals/editor_decals.h"

#include "game/map/document/challenge.h"
#include "game/map_editor/decals/bitmap_floor.h"
#include "game/map_editor/decals/decal_finder.h"
#include "hms/physics/coll_zone.h"
#include "input/keys.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/shading/decals/bitmap_decals.h"
#include "plug/shading/material.h"
#include "tests/decals.h"
#include "tests/fixtures.h"
#include "tests/members.h"

#include <gtest/gtest.h>
#include <map>
#include <random>

namespace {

using enum CGameCtnEditorDecals::EAction;

// An editor of decals, and a camera that looks down on a flat floor.
struct DecalsEditor : testing::Test, SDecalsStage {
    // Enter has to come first, because it calls Leave, which would detach the set again.
    DecalsEditor()
    {
        Enter();
        Editor->SetDecalSet(Set.get());
    }
    // Tests call this again to begin a new session. No set is attached afterwards until
    // SetDecalSet is called.
    void Enter() const
    {
        Editor->Enter({ .Scene = Scene.Get(), .View = View, .Models = { Arrow }, .ModelFolder = Folder });
    }

    // Plays one frame with these events.
    void Do(std::initializer_list<SInputValue> events, u32 timeMs = 0) const
    {
        // The events are judged by the mode that the previous frame left. Their actions wait in
        // the queue until UpdateFrame.
        for (const SInputValue& event : events) Editor->OnInputEvent(event);
        Editor->UpdateFrame(timeMs, nullptr);
    }
    void Frame() const { Do({}); }
    void Press(u32 key) const { Do({ Key(key) }); }
    // OnInputEvent compares the value with the key number shifted by 16 bits.
    static SInputValue Key(u32 key) { return { Input("_TextChar"), key << 16 }; }
    void ClickAt(const GmVec3& point)
    {
        // The click runs before the brush is positioned in its own frame. Without the frame in
        // between it would act at the place where the mouse was before.
        LookAt(point);
        Frame();
        Do({ kClick });
    }
    // The key stays held until the next call replaces it; 0xFFFFFFFF stands for no key. The frame
    // lets the held mode take effect, so that a click that follows is already judged by it.
    void HoldKey(u32 key)
    {
        Port->Held = key;
        Frame();
    }
    const std::vector<SBitmapDecal>& Decals() const { return Editor->GetDecalSet()->GetBitmapDecals(); }
    std::string GetPlaces() const // lists the x of each decal, in the order of the set
    {
        std::string places;
        for (const SBitmapDecal& decal : Decals()) places += std::to_string(int(decal.Location.Transl.x)) + ' ';
        return places;
    }

    const SInputValue kClick{ Input("_MouseButLeft"), 1 };
    const CMwNodRef<CGameCtnEditorDecals> Editor = new CGameCtnEditorDecals;
};

// No tolerance is allowed, so a decal that was converted and written back with a rounding error
// counts as changed.
bool AreSame(const SBitmapDecal& a, const SBitmapDecal& b) // compares them to the last bit
{
    return AreAlike(a, b) && a.Size == b.Size && a.Opacity == b.Opacity && a.LightMapUv == b.LightMapUv;
}

// A bitmap whose decals are edited.
struct EditedBitmap : DecalsEditor {
    explicit EditedBitmap(bool hasMaterial = true)
    {
        if (hasMaterial) SaveFile(CBitmapFloor::kMaterial, *new CPlugMaterial);
        // SetBitmap does nothing for a bitmap while the decals of a map are edited, so the set
        // that the base class attached has to go first.
        Editor->SetDecalSet(nullptr);
        Bitmap->SetGeneratedImage({ 1, 1, 1, 1 }, 512, 256);
        Bitmap->Decals = new CPlugBitmapDecals;
        Bitmap->Decals->DecalSets.resize(3);
        // A fixed seed makes failures repeatable.
        std::mt19937 random(5);
        std::uniform_real_distribution<float> any(0, 1);
        for (auto& set : Bitmap->Decals->DecalSets)
            for (u32 i = 0; i < 8; ++i) {
                SDecalPlacement placement{
                    { Arrow, CMwId("Left"), { 0.1f, 0.1f, 0.1f } }, any(random), any(random), {}
                };
                // One decal of the eight in each set cannot be shown, so the editor shows seven.
                // It still has to survive when the set is stored.
                if (i == 3) placement.Id = CMwId("Lost"); // the picture of this decal is gone
                set.push_back(placement);
            }
    }
    // Compares everything that would be written to a file, including decals that the editor does
    // not show.
    std::string Save() const { return ToHex(::Save(*Bitmap->Decals)); }
    static constexpr GmVec3 kCenter{ 0, 2, 0 }; // the middle of the floor, which appears 8 below a camera at (0, 10, 0)

    const CMwNodRef<CPlugBitmap> Bitmap = new CPlugBitmap;
};
// TEST_F creates its fixture without arguments, so the variant without the material needs a class
// of its own.
struct EditedBitmapWithoutMaterial : EditedBitmap {
    EditedBitmapWithoutMaterial() : EditedBitmap(false) {}
};

} // namespace

TEST(DecalsBrush, LimitsItsValuesAndIgnoresInvalidGridSteps)
{
    const CMwNodRef<CGameCtnDecalsBrush> brush = new CGameCtnDecalsBrush;
    brush->SetSize(0);
    EXPECT_EQ(brush->Size, 0.01f);
    brush->SetOpacity(1.7f);
    EXPECT_EQ(brush->Decal.Opacity, 1);
    brush->Roll = 358;
    brush->StepRoll(1);
    // The result lies on the grid of 5 degrees, of which six steps make 30 in a later test. It is
    // not wrapped to 5.
    EXPECT_EQ(brush->Roll, 365);
    brush->SetSize(0.2f);
    brush->StepSize(-1);
    // SetSize reaches down to 0.01, but a step down from 0.2 leaves the size as it is.
    EXPECT_EQ(brush->Size, 0.2f);
    for (const float step :
         { 0.f, -1.f, std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity() }) {
        // None of these values can form a grid, so the steps must leave all four settings as they
        // were.
        brush->GridStepSize = brush->GridStepRoll = brush->GridStepOpacity = brush->GridStepThickness = step;
        brush->StepSize(1), brush->StepRoll(1), brush->StepOpacity(-1), brush->StepThickness(1);
        EXPECT_EQ(std::tuple(brush->Size, brush->Roll, brush->Opacity, brush->Thickness),
                  std::tuple(0.2f, 365, 1, 0.5f));
    }
    // A NaN fails each comparison, so a limit can easily let it through. The lowest size is
    // expected instead, and the depth is 0.01 times the thickness 0.5.
    brush->SetSize(std::numeric_limits<float>::quiet_NaN());
    EXPECT_EQ(brush->Decal.Size, (GmVec3{ 0.01f, 0.01f, 0.005f }));
}

TEST_F(DecalsEditor, PlacesWhereTheMousePoints)
{
    // A trigger hangs above the floor. Decals must not land on it, because nobody sees it.
    CHmsCollZone& collision = *Scene->ScenePhy->MgrCollision;
    // The item hangs 3 above the floor, between the camera and the place of the click. A decal
    // that landed on it would fail the distance test below.
    collision.AddItem(Floor(5), 10, nullptr, EHmsCollCategory::Static, 1, { {}, { 0, 3, 0 } });
    collision.UpdateStatic();
    ClickAt({ 1, 0, 2 });
    ASSERT_EQ(Decals().size(), 1u);
    const SBitmapDecal decal = Decals()[0];
    EXPECT_LT(Length(decal.Location.Transl - GmVec3{ 1, 0, 2 }), 1e-4f);
    EXPECT_LT(Length(decal.Location.GetAxisZ() - GmVec3{ 0, -1, 0 }), 1e-4f) << "into the floor";
    // Nothing has been chosen yet, so the first picture is placed.
    EXPECT_EQ(decal.Id, CMwId("Right"));
    Do({ RealInput(Input("_MouseZ"), 1) });
    ClickAt({ 3, 0, 2 });
    EXPECT_EQ(Decals()[1].Id, CMwId("Left")) << "the wheel takes the next picture";
    EXPECT_EQ(Editor->StatusText, u"Arrow.DecalModel.Kvz.Atlas(Left) (Opacity=1.00)");
}

TEST_F(DecalsEditor, MouseWheelChoosesPicturesOfTheSameGroup)
{
    for (const char* name : { "Up", "Down" })
        Arrow->DiffuseA->Atlas->Sprites.push_back({ .Id = CMwId(name), .GroupId = CMwId("Upright") });
    Editor->SelectModel(Arrow->Fid, CMwId("Up"));
    Do({ RealInput(Input("_MouseZ"), 1) });
    EXPECT_EQ(Editor->BrushPlace->Decal.Id, CMwId("Down"));
    // Holding X enters Delete, and releasing it returns to Place, where the brush set is made
    // anew. The choice of the picture must outlast this.
    HoldKey(SInputKey("X"));
    HoldKey(0xFFFFFFFF);
    EXPECT_EQ(Editor->BrushPlace->Decal.Id, CMwId("Down")) << "also after something was deleted";
}

TEST_F(DecalsEditor, ModifiedDecalStaysChosenWhenOthersAreDeleted)
{
    std::vector<SBitmapDecal> decals;
    // Puts the decals 2, 5 and 8 at the origin and the others at 10 + i, far enough away not to be
    // deleted with them.
    for (int i = 0; i < 9; ++i) decals.push_back(NewDecal({ float(i % 3 == 2 ? 0 : 10 + i), 0, 0 }));
    // Moves decal 8 away again, so that after the insertion below exactly one decal at the origin
    // lies behind the chosen one.
    decals[8].Location.Transl.x = 30;
    decals.insert(decals.begin() + 7, NewDecal({ 0, 0, 0 })); // now the decals 2, 5 and 7 lie at the origin
    Set->SetBitmapDecals(decals);
    Press(SInputKey("O"));
    ClickAt(decals[6].Location.Transl);
    EXPECT_EQ(Editor->GetModifyIndex(), 6);
    LookAt({});
    // This frame enters Delete and finds the decals under the brush; the click in the next one
    // removes them.
    HoldKey(SInputKey("X"));
    Do({ kClick });
    HoldKey(0xFFFFFFFF);
    EXPECT_EQ(Decals().size(), decals.size() - 3);
    // Two of the three deleted decals, 2 and 5, lay before the chosen one, so its index falls from
    // 6 to 4. Decal 7 lay behind it and does not count.
    EXPECT_EQ(Editor->GetModifyIndex(), 4);
    EXPECT_TRUE(AreSame(Decals()[4], decals[6]));
}

// No other decal than the modified one ever changes, whatever else the user does meanwhile.
TEST_F(DecalsEditor, EditingChangesOnlyTheModifiedDecal)
{
    std::mt19937 random(7);
    const auto draw = [&random](u32 count) { return u32(random() % count); };
    const auto other = NewSet();
    std::vector<SBitmapDecal> decals;
    for (u32 i = 0; i < 40; ++i) {
        // A grid of 8 by 5 places, 3 apart. Each place is used once, so it can serve as the name
        // of a decal in `known`.
        decals.push_back(NewDecal({ float(i % 8) * 3 - 10, 0, float(i / 8) * 3 - 6 }));
        // Each decal has a size of its own, so two that are mixed up are noticed.
        decals.back().Size = { 0.3f + float(i) * 0.01f, 0.7f, 0.2f };
    }
    Set->SetBitmapDecals({ decals.begin(), decals.begin() + 20 });
    other->SetBitmapDecals({ decals.begin() + 20, decals.end() });
    Editor->SetDecalSet(other.get());
    // Attaching the set again starts a new history, whose first state has these 20 decals rather
    // than none.
    Editor->SetDecalSet(Set.get());

    const CMwNodRef<CGameCtnChallenge> neighbour = new CGameCtnChallenge;
    // Both places lie outside the grid, so they collide with none of the 40 decals.
    neighbour->DecalsData = Archive({ NewDecal({ 12, 0, 12 }), NewDecal({ 13, 0, 12 }) });
    // for each place in the scene, all states that the decal there has had so far
    std::map<std::pair<float, float>, std::vector<SBitmapDecal>> known;
    const auto isKnown = [&](const SBitmapDecal& decal) {
        // A place that was not seen before gets an empty list here, so nothing is known about it.
        const auto& seen = known[{ decal.Location.Transl.x, decal.Location.Transl.z }];
        return std::ranges::any_of(seen, [&](const SBitmapDecal& each) { return AreSame(each, decal); });
    };
    const auto learn = [&](const SBitmapDecal& decal) {
        if (!isKnown(decal)) known[{ decal.Location.Transl.x, decal.Location.Transl.z }].push_back(decal);
    };
    std::ranges::for_each(decals, learn);
    // Modify, Place, undo, redo and flip, as s_Keys assigns them.
    constexpr u32 kKeys[] = { SInputKey("O"), SInputKey("P"), 151, 152, SInputKey("F") };
    // Half of the entries hold no key, so that the modes Place and Modify get enough frames.
    constexpr u32 kHeld[] = { SInputKey("X"), SInputKey("G"), SInputKey("C"), 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF };
    u32 modifiedCount = 0;
    for (u32 step = 0; step < 2000; ++step) {
        LookAt(decals[draw(40)].Location.Transl);
        Port->Held = kHeld[draw(6)];
        if (step % 97 == 0) Editor->SetDecalSet(draw(2) ? other.get() : Set.get());
        if (step % 131 == 0) {
            Editor->MergeDecals(neighbour.Get());
            // Merged decals are appended, so the new ones are the last two. If the set already had
            // them, the last two are known and learning them changes nothing.
            std::ranges::for_each(Decals().end() - 2, Decals().end(), learn);
        }
        // Counted after the merging, so only decals that this frame adds lie beyond it.
        const size_t formerCount = Decals().size();
        // The wheel, a click and a key each get a third of the steps: 1/3, then half of the
        // remaining 2/3 twice.
        const SInputValue event = draw(3) == 0   ? RealInput(Input("_MouseZ"), 1)
                                  : draw(2) == 0 ? kClick
                                                 : Key(kKeys[draw(5)]);
        // The time advances by 7 ms per step, so actions fall into both halves of the blinking.
        Do({ event }, step * 7);
        const s32 modified = Editor->GetModifyIndex();
        for (s32 i = 0; i < s32(Decals().size()); ++i) {
            // The modified decal and those added in this frame may have a new state, which is
            // learned. Undo and redo may only bring back states that were seen before.
            if (i == modified || u32(i) >= formerCount) {
                modifiedCount += !isKnown(Decals()[i]);
                learn(Decals()[i]);
            }
            ASSERT_TRUE(isKnown(Decals()[i])) << "step " << step << ", decal " << i;
        }
    }
    // Without these two checks the test would also pass if hardly anything had been edited.
    EXPECT_GT(modifiedCount, 20u);
    EXPECT_GT(Decals().size(), 3u);
}

// The decal that the user edits blinks in the view, but stays in the set all the time.
TEST_F(DecalsEditor, BlinkingLeavesTheDecalAsItIs)
{
    for (u32 timeMs = 0; timeMs < 600; timeMs += 50) {
        // Each time gets a new session, so that no round depends on whether the previous one left
        // the decal hidden.
        Enter();
        Editor->SetDecalSet(Set.get());
        Set->SetBitmapDecals({ NewDecal({}) });
        Press(SInputKey("O"));
        ClickAt({});
        Do({}, timeMs);
        // Half of 500 ms is 250: at 200 ms nothing is drawn, at 250 the decal is back, and at 500
        // the next period begins with it hidden.
        EXPECT_EQ(CountDrawn(), timeMs % 500 < 250 ? 0u : 1u) << timeMs;
        EXPECT_EQ(Set->GetBitmapDecals()[0].Size, GmVec3({ 1, 1, 0.5f }));
        Editor->Leave();
        // Leaving must show the decal again, even if it was hidden in the last frame.
        EXPECT_EQ(CountDrawn(), 1u);
    }
}

TEST_F(DecalsEditor, UndoRestoresDecalsWhoseModelHasNoFile)
{
    // There is no path by which the model could be found again, so the history has to keep the
    // model itself.
    const CMwNodRef<CPlugDecalModel> model = NewModel();
    SBitmapDecal decal = NewDecal({});
    decal.Model = model;
    Set->AddBitmapDecal(decal);
    // The decal was added behind the editor's back. Attaching the set again makes it part of the
    // state to which undo returns.
    Editor->SetDecalSet(Set.get());
    LookAt({});
    HoldKey(SInputKey("X"));
    Do({ kClick });
    EXPECT_TRUE(Decals().empty());
    Press(151);
    ASSERT_EQ(Decals().size(), 1u);
    // The very same model object is expected, not an equal one.
    EXPECT_EQ(Decals()[0].Model, model);
    Press(152);
    EXPECT_TRUE(Decals().empty());
}

TEST_F(DecalsEditor, RedoBringsBackWhatTheBrushHasChanged)
{
    Set->SetBitmapDecals({ NewDecal({}) });
    Editor->SetDecalSet(Set.get());
    Press(SInputKey("O"));
    ClickAt({});
    Editor->BrushModify->SetSize(3);
    // The new size is so far only in the brush, and the undo runs before EditSet writes it over
    // the decal. It must enter the history before the step back, or redo would have nothing to
    // restore.
    Press(151);
    EXPECT_EQ(Decals()[0].Size.x, 1);
    Press(152);
    EXPECT_EQ(Decals()[0].Size.x, 3);
}

TEST_F(DecalsEditor, TurnsThePlacedDecalThatIsModified)
{
    Set->SetBitmapDecals({ NewDecal({}) });
    const GmVec3 former = Decals()[0].Location.GetAxisX();
    Press(SInputKey("O"));
    ClickAt({});
    HoldKey(SInputKey("LSHIFT"));
    for (int i = 0; i < 6; ++i) Do({ RealInput(Input("_MouseZ"), 1) });
    // The product of two unit vectors is the cosine of the angle between them. Six steps of 5
    // degrees make 30 degrees, which is kPi / 6.
    EXPECT_NEAR(Dot(Decals()[0].Location.GetAxisX(), former), std::cos(kPi / 6), 1e-4f);
    // The place is compared exactly, because turning must not move the decal at all.
    EXPECT_EQ(Decals()[0].Location.Transl, GmVec3());
}

TEST_F(DecalsEditor, FillsAnAreaWithRandomlyTurnedDecals)
{
    Editor->BrushPlace->RandomizeRoll = true;
    ClickAt({ 2, 0, 2 });
    LookAt({ -2, 0, -2 });
    // Moves the brush to its new place before the key, as FillZone runs before the brush is
    // positioned in its own frame.
    Frame();
    Press(SInputKey("K"));
    ASSERT_GT(Decals().size(), 3u);
    // Decal 0 was placed by the click, so the first two that the filling added are compared.
    EXPECT_NE(Decals()[2].Location.GetAxisX(), Decals()[1].Location.GetAxisX());
}

TEST_F(DecalsEditor, FillsTheAreaBetweenBrushAndLastDecal)
{
    // In the first case the area is 3 by 2 and a decal covers 1 by 1. With both edges occupied
    // this makes (3 + 1) * (2 + 1) = 12 decals.
    const struct {
        GmVec3 Last, Size;
        u32 Count;
    } cases[] = {
        { { 3, 0, 2 }, { 1, 1, 0.5f }, 12 },
        { { 3, 0, 0 }, { 1, 1, 0.5f }, 0 }, // a line, which has no area to fill
        { { 3, 0, 2 }, { 0, 1, 0.5f }, 0 },
        { { 3, 0, 2 }, { 0.001f, 1, 0.003f }, 0 }, // so small that two million decals would have to be placed
    };
    for (const auto& [last, size, count] : cases) {
        Set->SetBitmapDecals({ NewDecal(last) });
        LookAt({});
        Frame();
        // Removes the rounding errors from the place of the brush.
        Editor->BrushPlace->Decal.Location = NewDecal({}).Location;
        Editor->BrushPlace->Decal.Size = size;
        // The action runs before PositionBrush, so the place and size set above are still in the
        // brush.
        Press(SInputKey("K"));
        // The one more is the decal that marks the far corner.
        EXPECT_EQ(Decals().size(), count + 1) << size.x;
    }
}

TEST_F(DecalsEditor, MergingAMapTwiceAddsItsDecalsOnce)
{
    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    SBitmapDecal lost = NewDecal({ 3, 0, 0 });
    lost.Model = NewModel(); // a model that no file holds
    // The map holds the place 2 twice and shares the place 1 with the set, so duplicates within
    // the map and against the set are both covered.
    map->DecalsData = Archive({ NewDecal({ 1, 0, 0 }), NewDecal({ 2, 0, 0 }), NewDecal({ 2, 0, 0 }), lost });
    Set->AddBitmapDecal(NewDecal({ 1, 0, 0 }));
    for (int i = 0; i < 2; ++i) Editor->MergeDecals(map.Get());
    // Only 2 and 3 are new, and the second merging adds nothing, not even the decal whose model
    // has no file.
    EXPECT_EQ(GetPlaces(), "1 2 3 ");
    // Cuts the archive off, so that reading it fails. The set must then stay as it was.
    map->DecalsData.resize(30);
    Editor->MergeDecals(map.Get());
    EXPECT_EQ(GetPlaces(), "1 2 3 ") << "it is damaged";
}

TEST_F(DecalsEditor, PicksSeveralDecalsAndPlacesThemAsAGroup)
{
    // The first two lie around the origin and are picked together; the third is too far away.
    Set->SetBitmapDecals({ NewDecal({ 0.1f, 0, 0 }), NewDecal({ -0.1f, 0, 0 }), NewDecal({ 5, 0, 0 }) });
    LookAt({});
    HoldKey(SInputKey("C"));
    Do({ kClick });
    HoldKey(0xFFFFFFFF);
    ClickAt({ 20, 0, 3 });
    ASSERT_EQ(Decals().size(), 5u);
    // The two keep their distances of 0.1 to either side of the middle, which now lies at x = 20.
    EXPECT_LT(Length(Decals()[3].Location.Transl - GmVec3{ 20.1f, 0, 3 }), 1e-4f);
    EXPECT_LT(Length(Decals()[4].Location.Transl - GmVec3{ 19.9f, 0, 3 }), 1e-4f);

    // Copied before Enter, because that resets the brush and with it the group.
    const auto group = Editor->BrushPlace->GroupDecals;
    Enter();
    Editor->SetPlaceGroup(group); // works even before a picture was chosen
    Editor->SetDecalSet(Set.get());
    ClickAt({ 20, 0, 8 });
    EXPECT_EQ(Decals().size(), 7u);
}

TEST_F(DecalsEditor, ForgetsTheModifiedDecalWhenAllAreCleared)
{
    Set->SetBitmapDecals({ NewDecal({ 5, 0, 0 }), NewDecal({}) });
    Press(SInputKey("O"));
    ClickAt({});
    EXPECT_EQ(Editor->GetModifyIndex(), 1);
    Do({}, 300); // after this frame the decal is visible; the next frame would hide it
    // Bypasses the editor, whose index 1 now points beyond the end of the set. The next frame has
    // to notice this before it handles the click.
    Set->ClearBitmapDecals();
    Do({ kClick });
    EXPECT_EQ(Editor->GetModifyIndex(), -1);
    EXPECT_TRUE(Decals().empty());
}

TEST_F(DecalsEditor, DrawsHelperLinesWhileModifyingAndPlacing)
{
    CSceneHelperDrawer drawer(*Scene);
    Set->SetBitmapDecals({ NewDecal({}), NewDecal({ 5, 0, 0 }) });
    for (const u32 key : { SInputKey("O"), SInputKey("P"), SInputKey("H") }) {
        // Only requests the mode; the UpdateFrame below enters it and draws.
        Press(key);
        const SSceneHelperDrawSet& set = drawer.TakeDrawSet();
        Editor->UpdateFrame(0, &set);
        EXPECT_GT(set.Lines1->GetVertexCount(), 8u);
    }
}

// The bitmaps on which decals lie.

TEST(DecalPlane, ConvertsDecalPositionsAndFiltersByDensity)
{
    const SDecalPlane plane({ 10, 20, 30 }, { 512, 256 });
    EXPECT_EQ(plane.Length, 8);
    SBitmapDecal decal;
    decal.Location.Transl = plane.Center;
    // The centre of the plane must become the middle of the bitmap, and the way back must reach it
    // again without a rounding error.
    const SDecalPlacement placement = plane.GetPlacementOnBitmap(decal);
    EXPECT_EQ(std::pair(placement.U, placement.V), std::pair(0.5f, 0.5f));
    EXPECT_EQ(plane.GetDecalOnPlane(placement).Location.Transl, plane.Center);

    const CMwNodRef<CPlugDecalModel> model = NewDecalModel();
    // The keys fit this rule: U and V are cut to 16 bits, their bits are mirrored and then
    // interleaved, with U on the higher bit of each pair. For 0.25 and 0.75 the cut values are
    // 0x3FFF and 0xBFFF, mirrored 0xFFFC and 0xFFFD, which gives 0xFFFFFFF1.
    constexpr struct {
        float U, V;
        u32 Key;
    } cases[] = {
        { 0.5f, 0.5f, 0xFFFFFFFC }, { 1, 0, 0xAAAAAAAA }, { 0.25f, 0.75f, 0xFFFFFFF1 }, { 0.5f + 1 / 65535.f, 0, 2 }
    };
    for (const auto& [u, v, key] : cases) {
        const std::vector<SDecalPlacement> set{ { { model, CMwId("Left") }, u, v, {} } };
        EXPECT_EQ(DecalMortonKey(u, v), key);
        // A density of 0.5 keeps the lower half of the 32-bit keys. Of the four cases only the
        // last, with the key 2, is laid.
        EXPECT_EQ(LayDecalsOnPlane(plane, set, 0.5f).size(), key <= 0x7FFFFFFF) << u;
        EXPECT_EQ(LayDecalsOnPlane(plane, set).size(), 1u) << u;
        // A density that is no number compares as false with each key, so nothing is expected
        // rather than everything.
        EXPECT_EQ(LayDecalsOnPlane(plane, set, std::numeric_limits<float>::quiet_NaN()).size(), 0u);
    }
}

TEST(DecalPlane, RemoveTooCloseDecalsMatchesComparingEachPair)
{
    std::mt19937 random(3);
    // Goes beyond 0 and 1, so decals beside the bitmap are covered as well.
    std::uniform_real_distribution<float> any(-0.2f, 1.2f);
    const CMwNodRef<CPlugDecalModel> sprite = new CPlugDecalModel, flat = NewDecalModel();
    // No two points are further apart than about 1.98, so 5 leaves a single sprite, whereas 0
    // removes nothing because the comparison is strict.
    for (const float distance : { 0.02f, 0.3f, 5.f, 0.f }) {
        std::vector<SDecalPlacement> set;
        // Size.x holds the number of the decal, by which the last loop recognises it. Each seventh
        // is flat and must neither be removed nor remove others.
        for (u32 i = 0; i < 500; ++i)
            set.push_back({ { i % 7 ? sprite : flat, {}, { float(i), 1, 1 } }, any(random), any(random), {} });
        std::vector<SDecalPlacement> expected = set;
        // The slow but obvious way: the earlier of two close sprites stays, and one that was
        // removed can no longer remove others. After an erasure j stays, since the next decal has
        // moved into its place.
        for (size_t i = 0; i < expected.size(); ++i)
            for (size_t j = i + 1; j < expected.size() && expected[i].Model == sprite;) {
                const float u = expected[j].U - expected[i].U, v = expected[j].V - expected[i].V;
                if (expected[j].Model == sprite && u * u + v * v < distance * distance)
                    expected.erase(expected.begin() + j);
                else
                    ++j;
            }
        RemoveTooCloseDecals(set, distance);
        // Stops the test here on a difference, so that the loop below cannot read beyond
        // `expected`.
        ASSERT_EQ(set.size(), expected.size()) << distance;
        for (size_t i = 0; i < set.size(); ++i) ASSERT_EQ(set[i].Size.x, expected[i].Size.x);
    }
}

TEST_F(EditedBitmap, GroupDecalsBesideTheBitmapAreNotPlaced)
{
    LookAt({});
    Editor->SetBitmap(Bitmap.Get());
    const size_t count = Decals().size();
    // Eight are stored, but the one whose picture is gone is not shown.
    EXPECT_EQ(count, 7u);
    // The plane is 8 long, so decals at 9 and 5 from its centre lie beside it.
    Editor->SetPlaceGroup({ NewDecal({}), NewDecal({ 9, 0, 0 }), NewDecal({ 0, 0, 5 }) });
    Frame();
    // The brush turns the places of the group's decals when it places them. Turns them the other way first, so that
    // they end up as given above.
    const GmMat3 brush = Editor->BrushPlace->Decal.Location;
    auto group = Editor->BrushPlace->GroupDecals;
    // The transpose of a rotation is its inverse, so the turn that the brush applies later cancels
    // this one.
    for (SBitmapDecal& decal : group) decal.Location.Transl.MultMat3Transposed(brush);
    Editor->SetPlaceGroup(group);
    Do({ kClick });
    EXPECT_EQ(Decals().size(), count + 1);
    EXPECT_LT(Length(Decals().back().Location.Transl - kCenter), 1e-4f);
    WriteMember(*Editor, "TestDensity", true);
    // The eight stored decals, including the one that is not shown, and the one just placed.
    EXPECT_EQ(Bitmap->Decals->DecalSets[0].size(), 9u) << "the new one is looked at, too";
}

// Stepping through the decal sets of a bitmap changes none of them, not even decals that cannot be shown. Editing a
// decal changes only that one.
TEST_F(EditedBitmap, OnlyTheEditedDecalChangesInTheDecalSets)
{
    const std::string stored = Save();
    Editor->SetBitmap(Bitmap.Get());
    // The list cancels itself out: a removal follows both the duplicate and the added set, and the
    // plane is shown again after it was hidden. Any difference in the saved bytes is therefore an
    // unwanted change.
    for (const auto action : { BitmapDecalSetNext, BitmapDecalSetPrev, BitmapDecalSetPrev, BitmapDecalSetDuplicate,
                               BitmapDecalSetRemove, BitmapDecalSetAdd, BitmapDecalSetRemove,
                               BitmapEditionPlaneShowHide, BitmapEditionPlaneShowHide, EditionModeModify }) {
        Editor->QueueAction(action);
        Frame();
    }
    EXPECT_EQ(Save(), stored);

    // A copy, not a reference, because the sets are changed below.
    const auto former = Bitmap->Decals->DecalSets;
    const u32 edited = Member<u32>(*Editor, "BitmapDecalSet");
    // Index 2 lies before the lost decal 3, so it is the same in the view and in the stored set.
    // The frame inside ClickAt enters the Modify mode requested above.
    ClickAt(Decals()[2].Location.Transl);
    ASSERT_EQ(Editor->GetModifyIndex(), 2);
    Editor->QueueAction(BrushOpacityDec);
    Frame();
    // Ends the editing of the bitmap, after which its sets must contain the change.
    Editor->SetBitmap(nullptr);
    const auto& sets = Bitmap->Decals->DecalSets;
    u32 changed = 0;
    for (u32 set = 0; set < sets.size(); ++set) {
        ASSERT_EQ(sets[set].size(), former[set].size());
        // Counts the decals that have no exact counterpart in the former set.
        for (const SDecalPlacement& each : sets[set])
            changed += std::ranges::none_of(former[set], [&](const SDecalPlacement& other) {
                return each.U == other.U && each.V == other.V && each.Size == other.Size &&
                       each.Opacity == other.Opacity;
            });
        // `changed` is a running total: 0 before the edited set, and 1 from that set on, since no
        // later set may add to it.
        EXPECT_EQ(changed, set < edited ? 0u : 1u);
    }
}

TEST_F(EditedBitmapWithoutMaterial, DecalSetsOfTheBitmapStayUnchanged)
{
    const std::string stored = Save();
    Editor->SetBitmap(Bitmap.Get());
    for (const auto action :
         { BitmapDecalSetAdd, BitmapDecalSetRemove, BitmapDecalSetNext, BitmapDecalSetPrev, BitmapDecalSetDuplicate,
           BitmapEditionPlaneShowHide, BitmapSave, SceneBitmapsDecals_Create, SceneBitmapsDecals_Destroy }) {
        Editor->QueueAction(action);
        Frame();
        // Compared after each action, so that a failure names the one that caused it.
        EXPECT_EQ(Save(), stored) << u32(action);
    }
    // Leaving must not write anything else into the bitmap either.
    Editor->Leave();
    EXPECT_EQ(Save(), stored);
}
