/*
 * Tests map colouring from the states that callers set to the values that are shown or stored. The
 * first two tests fill the states, run UpdateVis and read back the lighting groups of the zone or
 * the constants of a mobil. The last one needs no scene, because blending and storing are static
 * functions.
 */
#include "scene/map_coloring.h"

#include "hms/item.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/file/file_gen.h"
#include "system/fid.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

TEST(MapColoring, GivesEachBaseItsHue)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    auto& manager = static_cast<CSceneMgrMapColoring&>(*scene->CreateManager(ClassIdOf<CSceneMgrMapColoring>));
    // Two more bases than there are hues, so bases 15 and 16 show that the list starts again.
    manager.Init(17, {});
    manager.AssignDefaultHues();
    EXPECT_EQ(manager.BaseStates[15].Hue, 1 / 3.f);
    EXPECT_EQ(manager.BaseStates[16].Hue, 2 / 3.f);

    SHmsLightingState& shown = scene->GetDefaultZone()->LightingState;
    shown.GroupCount = 4;
    scene->UpdateVis();
    // Group 3 shows base 2, which has the third hue. Group 4 is beyond GroupCount and must stay
    // untouched.
    EXPECT_EQ(shown.Groups[3].Hue, 1 / 6.f);
    EXPECT_EQ(shown.Groups[4].Intensity, 0);
    shown.GroupCount = 100; // more groups than `Groups` has room for
    scene->UpdateVis();
    EXPECT_EQ(shown.Groups[15].Intensity, 1);
    scene->Update(10, 0.01f); // nobody sets colours in this frame, so the bases lose theirs
    EXPECT_EQ(shown.Groups[3].Hue, 0);
}

TEST(MapColoring, PutsEmblemsOnCapturableMobils)
{
    CInstallation files;
    CPlugBitmap pictures;
    for (const char16_t* path : { u":user:\\Red.tga", u":user:\\Blue.tga" }) {
        pictures.InitAsGenerated(4, 4, EPlugImgFormat::Bgra, 4);
        ASSERT_TRUE(pictures.SaveImageToFile(path));
    }
    files.Restart();

    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneMobil> mobil = NewMobil();
    scene->AddObject(*mobil);
    auto& manager = static_cast<CSceneMgrMapColoring&>(*scene->CreateManager(ClassIdOf<CSceneMgrMapColoring>));
    // The null entry checks that UpdateVis passes over a missing mobil.
    CSceneMobil* const capturables[] = { mobil.Get(), nullptr };
    manager.Init(0, capturables);

    // Calls UpdateVis directly, without BeginFrame, which would reset the state just set. A
    // missing constant is returned as a zero vector.
    const auto show = [&](u16 emblem, bool isMirrored) {
        manager.CapturableStates[0] = { 0.25f, 0.75f, emblem, isMirrored };
        manager.UpdateVis();
        const auto shown = mobil->Item->GetCorpora()[0]->GetVisCst().FindConstant(EGpuConstant::BoPoleEmblemTcSxyTzw);
        return shown.empty() ? GmVec4() : shown[0];
    };
    // There is no atlas yet, so the constant must not be created, not even for the mirroring.
    EXPECT_EQ(show(1, true), GmVec4());
    CSystemFid* const emblems[] = { files->GetFidByPath(u":user:\\Red.tga"), files->GetFidByPath(u":user:\\Blue.tga") };
    manager.SetEmblems(emblems);
    // Holding the first atlas keeps its address in use, so a new atlas could not pass for it in
    // the comparison below.
    const CMwNodRef<CPlugBitmapAtlas> atlas = manager.EmblemBitmap->Atlas;
    ASSERT_TRUE(atlas);
    manager.SetEmblems(emblems);
    EXPECT_EQ(manager.EmblemBitmap->Atlas, atlas); // the atlas is not made again for the same emblems

    const GmVec4 first = show(0, false), second = show(1, false);
    // The product of the two scales is the share of the area, so the check holds whether the
    // emblems lie side by side or one above the other.
    EXPECT_EQ(first.x * first.y, 0.5f); // each emblem takes half of the bitmap
    EXPECT_FALSE(first == second);
    EXPECT_EQ(show(1, true).x, -second.x);
    manager.EmblemBitmap = nullptr;
    // Without the bitmap the old coordinates stay. Several frames are needed to show that the sign
    // does not change from one to the next.
    for (u32 frame = 0; frame < 3; ++frame) EXPECT_EQ(show(1, true).x, -second.x);

    const CHmsSolidVisCst_Static& constants = mobil->Item->GetCorpora()[0]->GetVisCst();
    // These values come from the last state set by `show`: the hue as it was, and 1 - 0.75 for the
    // energy.
    EXPECT_EQ(constants.SceneValue, 0.25f);
    EXPECT_EQ(constants.FindConstant(EGpuConstant::BoPoleEnergyTcSxyTzw)[0], (GmVec4{ 1, 1, 0, 0.25f }));
    scene->RemoveObject(*mobil);
    manager.UpdateVis(); // a mobil that has left the scene is skipped
}

TEST(MapColoring, InterpolatesAndStoresStates)
{
    // The emblem must come from the first state, although the second differs in it and in its
    // mirroring.
    SSceneMapColoringState state = CSceneMgrMapColoring::LerpState({ 0.2f, 0, 7 }, { 0.6f, 1, 8, true }, 0.5f);
    EXPECT_NEAR(state.Hue, 0.4f, 1e-6f);
    EXPECT_EQ(state.EmblemIndex, 7);
    // The two bytes of 0x102 differ, so the stored order can be seen.
    state = { 1, 2, 0x102, true };
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    CSceneMgrMapColoring::ArchiveState(state, archive);
    // Two floats, 1 and 2, then the emblem with its low byte first, then the byte for the
    // mirroring: 11 bytes.
    EXPECT_EQ(ToHex(buffer.Bytes), ToHex(Hex("0000803F 00000040 0201 01")));
}
