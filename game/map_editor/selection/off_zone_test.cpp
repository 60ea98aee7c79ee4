/*
 * Checks the off-zone at three levels: the steps that SetRange marks, the refining of steps when
 * the editor enters the mode OffZone, and the outline that follows each edit. The range tests work
 * on a bare volume, while the others drive a test editor on a small stage.
 */
#include "game/map_editor/selection/off_zone.h"

#include "game/editors/outline_box.h"
#include "scene/objects/mobil.h"
#include "tests/map_placement.h"

#include <gtest/gtest.h>
#include <random>

// Turns a position counted in steps over the whole map into a cell and a part: step 7 on the x
// axis is cell 2, part 1.
static SGameCtnSubCell OffZoneStep(const GmNat3& step) { return SGameCtnSubCell::SplitCell(step, kOffZoneSteps); }

TEST(OffZone, RangesBeginAndEndWithinCells)
{
    SGameCtnBoxVolume volume;
    // The corners are the steps 7 and 9 on the x axis and 17 and 19 on the z axis, so the range
    // covers parts of two cells on both axes.
    ASSERT_TRUE(SetRange(volume, { 8, 4, 8 }, { { 2, 1, 5 }, { 1, 0, 2 } }, { { 3, 1, 6 }, { 0, 0, 1 } }, true));
    // Packs the 3 x 3 parts of a cell into bits, with bit x * 3 + z for the part { x, 0, z }.
    const auto getMask = [&](const GmNat3& cell) {
        u32 mask = 0;
        for (u32 i = 0; i < 9; ++i) mask |= u32(volume.Contains({ cell, { i / 3, 0, i % 3 } })) << i;
        return mask;
    };
    // The cell holds the parts x = 1 and 2 at z = 2, which are the bits 5 and 8: 0x20 + 0x100.
    EXPECT_EQ(getMask({ 2, 1, 5 }), 0x120u);
    EXPECT_EQ(getMask({ 2, 1, 6 }), 0xD8u);
    EXPECT_EQ(getMask({ 3, 1, 5 }), 0x4u);
    EXPECT_EQ(getMask({ 3, 1, 6 }), 0x3u);
    EXPECT_EQ(getMask({ 3, 0, 6 }), 0u);
    // The map is 8 cells wide, so cell 8 is the first one outside.
    EXPECT_FALSE(SetRange(volume, { 8, 4, 8 }, {}, { { 8, 0, 0 }, {} }, true));
}

TEST(OffZone, SetRangeChangesExactlyTheGivenRange)
{
    const GmNat3 map{ 4, 3, 5 };
    SGameCtnBoxVolume volume;
    // A plain model of the same map, counted in steps: 4 * 3, 3 * 1 and 5 * 3.
    SGameCtnBoxVolume::SGrid expected({ 12, 3, 15 });
    // The fixed seed gives the same ranges on each run, so a round that fails can be repeated.
    std::mt19937 random(2);
    const auto draw = [&] { return GmNat3{ u32(random() % 12), u32(random() % 3), u32(random() % 15) }; };
    // The rounds build on one another, so later ranges cut into, join and clear boxes that earlier
    // ones left. The corners are drawn unsorted, which also tests ranges given from high to low.
    for (u32 round = 0; round < 300; ++round) {
        const GmNat3 a = draw(), b = draw();
        const bool isOn = random() % 2;
        ASSERT_TRUE(SetRange(volume, map, OffZoneStep(a), OffZoneStep(b), isOn));
        for (u32 x = 0; x < 12; ++x)
            for (u32 y = 0; y < 3; ++y)
                for (u32 z = 0; z < 15; ++z)
                    if (IsCellInBox({ x, y, z }, a, b)) expected.At(x, y, z) = isOn;
        ASSERT_EQ(volume.Rasterize({}, { 3, 2, 4 }).Bytes, expected.Bytes) << round;
    }
}

// The off-zone is where players may not go. To edit it, the editor divides the cells of a map into kOffZoneSteps. If
// the map's own steps cannot be refined to kOffZoneSteps, the off-zone cannot be edited.
TEST(OffZone, IsEditableOnlyIfItsStepsCanBeRefined)
{
    SMapEditorStage stage;
    const struct {
        GmNat3 Steps, Edited;
        EPlaceMode Mode;
    } cases[] = {
        { { 1, 1, 1 }, { 3, 1, 3 }, EPlaceMode::OffZone },
        { { 3, 1, 1 }, { 3, 1, 3 }, EPlaceMode::OffZone },
        { { 5, 5, 5 }, { 5, 5, 5 }, EPlaceMode::Block },
    };
    for (const auto& [steps, edited, mode] : cases) {
        // One box fills the first cell exactly. After refining, it must still fill that cell: { 0,
        // 0, 0 } to { 0, 0, 0 } at one step becomes { 0, 0, 0 } to { 2, 0, 2 }.
        stage.Map->OutOfZoneVolume = { steps, { { {}, { steps.x - 1, steps.y - 1, steps.z - 1 } } } };
        stage.Open(new CTestMapEditor);
        stage.Editor->SetPlaceMode(EPlaceMode::OffZone);
        EXPECT_EQ(stage.Editor->GetModes().Place, mode);
        EXPECT_EQ(stage.Map->OutOfZoneVolume.Steps, edited);
        ASSERT_EQ(stage.Map->OutOfZoneVolume.Boxes.size(), 1u);
        EXPECT_EQ(stage.Map->OutOfZoneVolume.Boxes[0],
                  (SGameCtnBoxVolume::SBox{ {}, { edited.x - 1, edited.y - 1, edited.z - 1 } }));
    }
}

TEST(OffZone, IsShownInOffZoneModeUnlessItIsEmpty)
{
    SPlacementStage stage;
    CGameCtnEditorCommon& editor = *stage.Editor;
    // The box may be null, because ShowOutline creates it when there is first something to show.
    const auto isShown = [&] {
        return editor.OffZoneSelectionBox && editor.OffZoneSelectionBox->Mobil->GetIsVisible();
    };
    editor.SetPlaceMode(EPlaceMode::OffZone);
    EXPECT_FALSE(isShown()) << "there is none";
    const SGameCtnSubCell from{ { 2, 3, 4 }, { 1, 0, 1 } }, to{ { 3, 3, 4 }, {} };
    // Marks the steps 7 to 9 on the x axis and 12 to 13 on the z axis. The z parts run against the
    // direction of the drag.
    stage.Map->IsModified = false;
    ToggleOffZoneInDraggedBox(editor, from, to);
    EXPECT_TRUE(isShown());
    EXPECT_TRUE(stage.Map->IsModified);
    EXPECT_EQ(stage.Editor->TakeLog(), "save,");
    // This drag begins at the other corner, which is now within the off-zone, so the same range is
    // cleared and no box is left.
    ToggleOffZoneInDraggedBox(editor, to, from);
    EXPECT_TRUE(stage.Map->OutOfZoneVolume.Boxes.empty());
    EXPECT_FALSE(isShown());
    ToggleOffZoneInDraggedBox(editor, from, to);
    editor.Sweep(ESweep::OffZone, true);
    EXPECT_FALSE(isShown());
    ToggleOffZoneInDraggedBox(editor, from, to);
    // The off-zone still has boxes here, so it is leaving the mode that must hide the outline.
    editor.SetPlaceMode(EPlaceMode::Block);
    EXPECT_FALSE(isShown());
}
