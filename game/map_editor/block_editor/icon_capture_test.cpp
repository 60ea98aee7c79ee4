/*
 * Checks the view box of one block at four quarter turns, and that a capture without a display
 * leaves the model's icon alone, both with and without an icon file.
 */
#include "game/map_editor/block_editor/icon_capture.h"

#include "core/gm/gm_box.h"
#include "core/log.h"
#include "plug/file/file_tga.h"
#include "system/archive_nod.h"
#include "tests/map_placement.h"

#include <gtest/gtest.h>

TEST(IconView, BoxFitsABlockAtEachQuarterTurn)
{
    const auto corners = GmBoxAligned{ { 16, 8, 16 }, { 16, 8, 16 } }.GetCorners();
    for (u32 turns = 0; turns < 4; ++turns) {
        const GmVec3 half = GetIconView(corners, {}, turns, 128).Box.HalfDiag;
        // The width decides: (16 + 16) / sqrt(2) = 22.627, times 129 / 128 is 22.804. The height,
        // 48 / sqrt(6) = 19.596, is smaller and gets the same value. The depth is 40 / sqrt(3) =
        // 23.094, times 1.1.
        EXPECT_NEAR(half.x, 22.804f, 0.001f);
        EXPECT_NEAR(half.y, 22.804f, 0.001f);
        EXPECT_NEAR(half.z, 25.403f, 0.001f);
    }
}

TEST(IconCapture, KeepsTheOldIconIfThereIsNoDisplay)
{
    SPlacementStage stage;
    CGameCtnBlockInfo& house = *stage.Environment.House;
    const CMwNodRef<CPlugFileTga> icon = new CPlugFileTga;
    icon->SetPixels({ .Format = EPlugImgFormat::Bgra, .NbComp = 4, .Width = 1, .Height = 1 }, { 1, 2, 3, 255 });
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"House.tga", *icon, CSystemEngine::s_Instance->GetUserFolder()));
    stage.Edit->BlockEditor2_BlockInfo = &house;
    for (const bool hasFile : { false, true }) {
        if (hasFile) house.IconFid.Set(icon.Get());
        const CLogCapture log;
        CIconCapture capture(*stage.Edit);
        // Four turns lead back to 0.
        for (u32 i = 0; i < 4; ++i) capture.Rotate();
        EXPECT_EQ(house.IconQuarterRotationY, 0u);
        capture.Store();
        EXPECT_NE(log.Text.find("no display"), std::string::npos);
        EXPECT_FALSE(house.IconCache);
        EXPECT_EQ(house.IconFid.Nod.Nod(), hasFile ? icon.Nod() : nullptr);
    }
}
