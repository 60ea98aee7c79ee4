/*
 * Checks that values and atlas rows stay matched through edits and loading, and that
 * CreateValueQuad picks the right part of a texture at the right size. The picture tests share a
 * bitmap of known size, so that the expected coordinates can be given in texels. Each way of
 * showing a value has its case: grid cell, default icon, named picture and solid.
 */
#include "function/enum.h"

#include "core/members/member_path.h"
#include "plug/engine.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/sprite_tree.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"
#include "tests/surfaces.h"

#include <gtest/gtest.h>

TEST(FuncEnum, ValuesKeepTheirAtlasRows)
{
    CFuncEnum func;
    for (u32 i = 0; i < 3; ++i) {
        func.AddValue(new CPlugBitmap);
        func.ValuesAtlasYs[i] = i;
    }
    func.RemoveValue(0);
    EXPECT_EQ(func.ValuesAtlasYs, (CFastArray<u32>{ 1, 2 }));

    // Going from two values to one drops the last. From here on the length is fixed, so adding
    // does nothing and removing only empties the entry.
    func.SetMemberText("WantedCount", u"1");
    func.AddValue(CMwNodRef<CPlug>(new CPlugBitmap).Get()); // adds nothing, because WantedCount is set
    EXPECT_EQ(func.Values.size(), 1u);
    func.RemoveValue(0);
    EXPECT_TRUE(func.IsValueEmpty(0));
    EXPECT_EQ(func.Values.size(), 1u);
    // A count above kMaxCount is ignored rather than clamped, so the old one remains.
    func.SetWantedCount(0xFFFFFFFF);
    EXPECT_EQ(func.WantedCount, 1u);
}

TEST(FuncEnum, ReadsTheOldestFileFormat)
{
    CFuncEnum func;
    ASSERT_TRUE(
        Load(func, "00 E0 00 05  02 00 00 00  FF FF FF FF  FF FF FF FF  03 E0 00 05  00 00 00 00  01 DE CA FA"));
    EXPECT_EQ(func.ValuesAtlasYs, (CFastArray<u32>{ CFuncEnum::kNoRow, CFuncEnum::kNoRow }));
    EXPECT_EQ(func.AtlasX, 1u);
}

// Returns a bitmap of 8 by 4 texels.
static CMwNodRef<CPlugBitmap> MakeBitmap()
{
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->SetImage(new CPlugFileImg);
    bitmap->Image->SetPixels({ EPlugImgFormat::Bgra, 4, 8, 4 }, std::vector<u8>(8 * 4 * 4));
    return bitmap;
}

// Turns the coordinates of two opposite corners into texels. The factors are the size of the
// picture from MakeBitmap, so this suits only quads that show a picture of 8 by 4.
static GmRect GetTexels(const CPlugTree& quad, u32 layer = 0)
{
    const auto uvs = quad.Visual->FindVertexData<GmVec2>(TexCoordUsage(layer));
    return { uvs[0].x * 8, uvs[0].y * 4, uvs[3].x * 8, uvs[3].y * 4 };
}

TEST(FuncEnum, ShowsTheAtlasCellOfAValue)
{
    CFuncEnum func;
    func.AtlasX = 4;
    func.AtlasY = 2;
    func.AddValue(MakeBitmap().Get());
    func.ValuesAtlasYs[0] = 1;
    CMwNodRef<CPlugTree> tree;
    ASSERT_TRUE(func.CreateValueQuad(&tree, 0, { .Cell = 1 }));
    // A grid of 4 by 2 on 8 by 4 texels has cells of 2 by 2. Cell 1 of row 1 spans 2 to 4 in both
    // directions, and half a texel is taken off each side.
    EXPECT_NEARLY(GetTexels(*tree), (GmRect{ 2.5f, 2.5f, 3.5f, 3.5f }));

    // A value without a picture shows the engine's default icon, if there is one.
    EXPECT_FALSE(func.CreateValueQuad(&tree, 9, {}));
    struct CQuietEngine : CPlugEngine {
        // Does nothing, because CPlugEngine::OnRegistered changes static lists, which other tests use.
        void OnRegistered() override {}
    };
    CMwEngineMain engines;
    engines.RegisterEngine(std::make_unique<CQuietEngine>()).DefaultSpritePicture.Nod = MakeBitmap().Get();
    ASSERT_TRUE(func.CreateValueQuad(&tree, 9, {}));
    // Cell 0 is not drawn in here: the value is missing, so its size would have to come from
    // TexSize, which is not set.
    EXPECT_NEARLY(GetTexels(*tree), (GmRect{ 0, 0, 2, 2 }));
}

TEST(FuncEnum, ShowsANamedPictureInItsProportions)
{
    const auto bitmap = MakeBitmap();
    bitmap->Atlas = new CPlugBitmapAtlas;
    bitmap->Atlas->Sprites = { { CMwId("Wide"), {}, 0, 0, 4, 1 }, { CMwId("Tall"), {}, 6, 0, 2, 4 } };
    CPlugShaderApply* const shader = new CPlugShaderApply;
    // The first bitmap has no atlas, so the search has to go on to the second.
    shader->AddBitmapApply(new CPlugBitmap, CPlugBitmapApply::Modulate, 0);
    shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 1);
    CFuncEnum func;
    func.AddValue(new CPlugMaterial(shader));
    func.DefaultSpriteName = CMwId("Wide");

    const struct {
        CMwId Name;
        GmRect Texels;
        GmVec3 HalfSize;
    } cases[] = { { {}, { 0, 0, 4, 1 }, { 1, 0.25f, 0 } }, { CMwId("Tall"), { 6, 0, 8, 4 }, { 0.5f, 1, 0 } } };
    CMwNodRef<CPlugTree> tree;
    for (const auto& [name, texels, halfSize] : cases) {
        ASSERT_TRUE(func.CreateValueQuad(&tree, 0, { .Size = { 2, 2 } }, name));
        ASSERT_EQ(tree->Visual->GetTexCoordLayerCount(), 2u);
        EXPECT_NEARLY(GetTexels(*tree, 1), texels);
        tree->Visual->ComputeBBox();
        EXPECT_NEARLY(tree->Visual->GetBBox().HalfDiag, halfSize);
    }
}

TEST(FuncEnum, ScalesACopyOfASolidToTheWantedSize)
{
    const auto solid = CreateSolidFromVisual(*MakeSurface(4, 4, TorusAt), *new CPlugShaderApply);
    // The quarter turn swaps the x and z axes of the solid, so scaling along its own axes would
    // stretch the wrong side.
    solid->GetTree()->SetLocation({ GmMat3().SetRotYQuarterTurns(1), {} });
    CFuncEnum func;
    func.AddValue(solid.Get());
    CMwNodRef<CPlugTree> tree;
    ASSERT_TRUE(func.CreateValueQuad(&tree, 0, { .Size = { 4, 1 } }));
    EXPECT_NE(tree.Get(), solid->GetTree());
    // The wanted 4 by 1 gives half extents of 2 and 0.5, while the depth keeps its own.
    EXPECT_NEARLY(tree->BBox.HalfDiag, (GmVec3{ 2, 0.5f, 4 }));
}
