/*
 * Checks the painter's calculations with cases small enough to work out by hand. The brush and
 * sticker tests send a point of the model through a projection and expect it at the origin, which
 * is the middle of the image. The solid test builds one-triangle parts with SPaintedModel and
 * looks at which of them BuildPaintSolid takes over and where a vertex lands. The last test
 * switches one SPaintToolValues between modes, and its steps build on each other, so their order
 * matters.
 */
#include "core/gm/gm_real.h"
#include "game/asset_editors/painter/paint_solid.h"
#include "game/asset_editors/painter/projection.h"
#include "game/asset_editors/painter/tool_values.h"
#include "game/menus/painter_setting.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/shader_apply.h"

#include <gtest/gtest.h>

TEST(PaintProjection, ImagesKeepTheirProportions)
{
    // At 200 by 100 the longer side takes the whole scale, 0.5, and the shorter one half of it,
    // 0.25. Their inverses are the 2 and 4 below, and the centre becomes 0.1 / 0.5 = 0.2 and -0.2
    // / 0.25 = -0.8.
    const SPaintImage wide = { .CenterOnPlane = { 0.1f, 0.2f }, .Scale = 0.5f, .Width = 200, .Height = 100 };
    const float expected[] = { 2, 0, 0, 4, 0.2f, -0.8f };
    for (u32 i = 0; i < 6; ++i) EXPECT_FLOAT_EQ(wide.GetPlaneToImageTransform()[i], expected[i]);
    // The transform divides by the scale, so zero has to be replaced before that.
    for (const float number : SPaintImage{ .Scale = 0 }.GetPlaneToImageTransform()) EXPECT_TRUE(IsRealValid(number));
}

// A brush paints the middle of its image under the pointer. On the other side of the model, it paints the middle at the
// mirrored point.
TEST(PaintProjection, BrushesPaintUnderThePointer)
{
    const GmFrustum view = GmFrustum().SetPerspectiveFovY(60, 16.f / 9, 0.5f, 100);
    const GmIso4 eye = GmIso4().SetLookAt({ 3, 2, -4 }, { 0, 1, 0 });
    const GmVec3 point = { 0.5f, 1.2f, 0.3f }, seen = GmVec3(point).InverseTransform(eye);
    // x and y have the same unit: half the height of the view
    const GmVec2 pointer = { seen.x / seen.z / view.YMax, seen.y / seen.z / view.YMax };
    // The image turns about its own middle, so the angle must not move the point away from the
    // origin.
    for (const float angle : { 0.f, 1.f }) {
        const SPaintImage image = {
            .CenterOnPlane = pointer, .Scale = 0.1f, .Angle = angle, .Width = 64, .Height = 32
        };
        const GmMat4 projection = GetBrushProjection(view, GmIso4(eye).Invert());
        const GmVec3 hit = GmVec3().SetProjected(point, GmMat4().SetMult(image.GetPlaneToImageMatrix(), projection));
        EXPECT_NEAR(hit.x, 0, 1e-4f);
        EXPECT_NEAR(hit.y, 0, 1e-4f);
        const GmVec3 mirrored = GmVec3().SetProjected(
            { -point.x, point.y, point.z }, GmMat4().SetMult(image.GetPlaneToImageMatrix(), GetMirrored(projection)));
        EXPECT_NEAR(mirrored.x, 0, 1e-4f);
    }
}

TEST(PaintProjection, StickersFollowTheSurface)
{
    GmIso4 sticker = { GetStickerAxes({ 0, 1, 0 }), {} };
    EXPECT_EQ(sticker.GetAxisZ(), (GmVec3{ 0, -1, 0 }));
    // Both normals have x = 0, so the shortest turn between them is about the x axis and leaves
    // the sticker's own x axis level.
    MoveSticker(&sticker, { 1, 2, 3 }, { 0, 0.6f, -0.8f });
    EXPECT_TRUE(sticker.GetAxisZ().IsNearlyEqual({ 0, -0.6f, 0.8f }));
    EXPECT_NEAR(Dot(sticker.GetAxisX(), { 0, 1, 0 }), 0, 1e-5f) << "it does not roll";
    const GmVec3 middle = GmVec3().SetProjected({ 1, 2, 3 }, GetStickerProjection(sticker, {}));
    EXPECT_NEAR(Length(middle), 0, 1e-5f);
    // With an angle of 0.4 the image's top measures about 0.39 along x, 0.74 along y and 0.55
    // along z, so y becomes the new up.
    AlignSticker(&sticker, 0.4f, {});
    EXPECT_NEAR(std::fabs(sticker.GetAxisX().x), 1, 1e-5f) << "it lies along an axis of the model again";
}

namespace {

// The corners of a part's triangle all get the same texture coordinate, so a test can tell from
// that one coordinate where a vertex must land.
struct SPaintedModel {
    explicit SPaintedModel(u32 width, u32 height) { Painted->InitAsRenderTarget(width, height, true, false); }

    CPlugTree& Add(CPlugTree& parent, GmVec2 uv, bool isPainted = true)
    {
        const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
        visual->SetVertexCount(3);
        visual->AddTexCoordLayer();
        for (GmVec2& each : visual->FindVertexData<GmVec2>(TexCoordUsage(0))) each = uv;
        visual->GetVertexArray()[0].Pos = { 1, 2, 3 };
        visual->GetIndices() = { 0, 1, 2 };
        const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
        shader->AddBitmapApply(isPainted ? Painted : nullptr, CPlugBitmapApply::Replace, 0);
        CPlugTree& tree = *parent.AddVisualChild(visual.Get());
        tree.Shader = shader.Get();
        return tree;
    }

    const CMwNodRef<CPlugBitmap> Painted = new CPlugBitmap;
    const CMwNodRef<CPlugTree> Root = new CPlugTree;
};

} // namespace

TEST(PaintSolid, SpreadsTheModelOutOverItsTexture)
{
    SPaintedModel model(512, 256);
    CPlugTree& first = model.Add(*model.Root, { 0.25f, 0.5f });
    first.SetLocation({ {}, { 10, 0, 0 } });
    CPlugTree& named = model.Add(*model.Root, {});
    named.Name = CMwId("Door");
    CPlugTree& hidden = model.Add(*model.Root, {});
    hidden.Flags.IsVisible = false;
    CPlugTree& glass = model.Add(*model.Root, {}, false);
    model.Add(first, {});

    const CMwNodRef<CPlugSolid> solid = BuildPaintSolid(*model.Root, *model.Painted);
    std::string names;
    for (const auto& child : solid->GetTree()->GetChilds()) names += child->Name.GetText() + ' ';
    // The part nested in the first one comes right after its parent, as PaintTree2. The hidden
    // part and the one without the painted texture are left out.
    EXPECT_EQ(names, "PaintTree1 PaintTree2 Door ");
    EXPECT_TRUE(first.Flags.IsPickable && first.Flags.IsPickableVisual);
    EXPECT_FALSE(hidden.Flags.IsPickable || glass.Flags.IsPickableVisual);

    auto& visual = static_cast<CPlugVisual3D&>(*solid->GetTree()->GetChilds()[0]->Visual);
    // These are 0.5 + 1/512 and 0 + 1/256. One over the texture's width or height is half a texel
    // where the whole texture spans 2 units.
    EXPECT_EQ(visual.GetVertexArray()[0].Pos, (GmVec3{ 0.501953125f, 0.00390625f, 0 }));
    EXPECT_EQ(visual.GetVertexArray()[0].Color, (GmVec4{ 0, 0, 1, 1 }));
    EXPECT_EQ(visual.FindVertexData<GmVec3>(TexCoordUsage(1))[0], (GmVec3{ 11, 2, 3 })) << "its place on the model";
}

TEST(PaintTools, EachModeKeepsItsOwnScale)
{
    const CMwNodRef<CGameCtnPainterSetting> setting = new CGameCtnPainterSetting;
    SPaintToolValues tool;
    tool.SetMode(EPaintMode::Brush);
    tool.SetScaleNormalized(*setting, 0.5f);
    EXPECT_FLOAT_EQ(tool.GetBrushScaleOnModel(), 0.205f);
    EXPECT_FLOAT_EQ(tool.GetScaleNormalized(*setting), 0.5f);
    tool.SetIsImageText(true);
    EXPECT_FLOAT_EQ(tool.GetBrushScaleOnModel(), 0.2f) << "texts have a size of their own";
    tool.SetMode(EPaintMode::Sticker);
    EXPECT_FLOAT_EQ(tool.Scale, 0.25f);
    // The change is a share of the present scale: 0.25 * (1 - 0.05) = 0.2375.
    tool.ChangeScale(*setting, -0.05f);
    EXPECT_FLOAT_EQ(tool.Scale, 0.2375f);
    tool.SetIsImageText(true);
    EXPECT_FLOAT_EQ(tool.Scale, 0.49f);
    tool.SetMode(EPaintMode::Fill);
    tool.ChangeScale(*setting, -0.05f);
    EXPECT_FLOAT_EQ(tool.Scale, 0.05f);
    // Set in Fill mode, this value must not reach Sticker mode, which is expected to show 0.65.
    tool.Shininess = 0.1f;
    tool.SetMode(EPaintMode::Sticker);
    EXPECT_FLOAT_EQ(tool.Scale, 0.2375f) << "that of the text is forgotten";
    EXPECT_FLOAT_EQ(tool.Shininess, 0.65f);

    // 3.2 lies just past half a turn, so even a turn by 0 takes a whole turn off and leaves about
    // -3.083.
    tool.Angle = 3.2f;
    tool.RotateAngle(0);
    EXPECT_FLOAT_EQ(tool.Angle, 3.2f - 2 * kPi);
}
