/*
 * Checks when UpdateCursor hides the mobil of the ground in the cursor's cell: with a block to
 * place it is hidden, and it shows again in the mode Terraform, after HideCursor, and in FreeLook.
 */
#include "game/map_editor/cursor/cursor_update.h"

#include "core/log.h"
#include "plug/geometry/tree.h"
#include "scene/objects/mobil.h"
#include "tests/map_placement.h"

#include <gtest/gtest.h>

TEST(CursorUpdate, HidesTheGroundOnlyUnderANewBlock)
{
    const CLogCapture quiet;
    SPlacementStage stage;
    CGameCtnEditorCommon& editor = *stage.Edit;
    const GmNat3 cell{ 4, 2, 4 };
    CGameCtnBlock& ground = *stage.Grid().GetTerrainBlockAt(cell.x, cell.z);
    ground.SetMobils(new CSceneMobil, {});
    ground.Mobil->SetTree(new CPlugTree);
    editor.GetCursor()->Place.Coord = cell;
    const auto isHiddenIn = [&](EPlaceMode mode) {
        editor.SetPlaceMode(mode);
        editor.SelectBlockModel(stage.Environment.House.Get());
        UpdateCursor(editor);
        return !ground.Mobil->GetIsVisible();
    };
    EXPECT_TRUE(isHiddenIn(EPlaceMode::Block));
    EXPECT_FALSE(isHiddenIn(EPlaceMode::Terraform));
    // The ground has to be hidden again first, because otherwise the check after HideCursor would
    // hold even if HideCursor did nothing.
    EXPECT_TRUE(isHiddenIn(EPlaceMode::Block));
    HideCursor(editor);
    EXPECT_TRUE(ground.Mobil->GetIsVisible());
    EXPECT_TRUE(isHiddenIn(EPlaceMode::Block));
    editor.SetEditMode(EEditMode::FreeLook, false);
    UpdateCursor(editor);
    EXPECT_TRUE(ground.Mobil->GetIsVisible());
}
