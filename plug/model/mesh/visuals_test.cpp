/*
 * Checks the visuals built from small meshes through BuildVisualsOfOneKind. The triangle tests
 * start from a square of two triangles and look at how corners merge into vertices, at the second
 * side, and at skin and blend shape data. The others cover sprites and lines, including a bitmap
 * that is saved to disk so that sprite names can be looked up in its atlas.
 */
#include "plug/model/mesh/visuals.h"

#include "core/log.h"
#include "platform/files.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/geometry/visuals/blend_shapes.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/geometry/visuals/visual_lines.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/material.h"
#include "plug/shading/material_custom.h"
#include "system/archive_nod.h"
#include "tests/installation.h"
#include "tests/meshes.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

// The cast is unchecked, so T has to match what the mesh holds: polygons come before sprites, and
// sprites before lines.
template <class T = CPlugVisualIndexedTriangles>
CMwNodRef<T> Build(const CPlugModelMesh& mesh, bool isOptimized = false)
{
    const CVisualList visuals = BuildVisualsOfOneKind(mesh, { .IsOptimizeVertexOrder = isOptimized });
    EXPECT_EQ(visuals.size(), 1u);
    return static_cast<T*>(visuals[0].Get());
}

} // namespace

// Two triangles share an edge. All cases but the first give the corners of the second triangle another normal, texture
// coordinate or colour.
TEST(MeshVisuals, CornersShareVerticesWhenTheyNearlyAgree)
{
    const auto turned = [](float degrees) {
        const float angle = degrees / 180 * kPi;
        return GmVec3{ 0, std::sin(angle), std::cos(angle) };
    };
    // The pairs of cases enclose the limits for merging: between 8 and 10 degrees, between 0.003
    // and 0.004 in texture coordinates, and between 0.3 and 0.5 in a colour channel. Four vertices
    // mean that the triangles share both ends of their edge, six that they share neither.
    const struct {
        const char* What;
        GmVec3 Normal;
        GmVec2 Uv;
        GmVec4 Color;
        u32 VertexCount;
    } cases[] = {
        { "nothing", turned(0), {}, { 1, 0, 0, 1 }, 4 },
        { "a flat edge", turned(8), {}, { 1, 0, 0, 1 }, 4 },
        { "a sharp edge", turned(10), {}, { 1, 0, 0, 1 }, 6 },
        { "no direction", {}, {}, { 1, 0, 0, 1 }, 6 },
        { "nearly the same texture", turned(0), { 0.003f, 0 }, { 1, 0, 0, 1 }, 4 },
        { "a seam of the texture", turned(0), { 0.004f, 0 }, { 1, 0, 0, 1 }, 6 },
        { "nearly the same colour", turned(0), {}, { 0.7f, 0, 0, 1 }, 4 },
        { "another colour", turned(0), {}, { 0.5f, 0, 0, 1 }, 6 },
    };
    for (const auto& [what, normal, uv, color, vertexCount] : cases) {
        SCOPED_TRACE(what);
        const auto mesh = MakeSquare();
        SPlugModelMeshPolyFormat format;
        format.IsVertexNormal = format.IsVertexColor = true;
        format.UvLayerIds.resize(1);
        mesh->SetPolyFormat(format);
        SPlugModelMeshPolyGroup& triangles = mesh->PolyGroups[0];
        for (u32 corner = 0; corner < 6; ++corner) {
            triangles.Normals[corner] = corner < 3 ? turned(0) : normal;
            triangles.UvsByCorner[corner] = corner < 3 ? GmVec2() : uv;
            triangles.Colors[corner] = corner < 3 ? GmVec4{ 1, 0, 0, 1 } : color;
        }
        // Reordering the vertices must not change how many there are.
        for (const bool isOptimized : { false, true }) {
            const auto visual = Build(*mesh, isOptimized);
            EXPECT_EQ(visual->GetVertexCount(), vertexCount);
            EXPECT_EQ(visual->GetIndexCount(), 6u);
        }
        // Vertex 0 lies on the shared edge. If merged, it gets the mean of both colours, for
        // example (1 + 0.7) / 2 = 0.85; otherwise it keeps the first triangle's value of 1.
        const SPlugVisual3DVertex shared = Build(*mesh)->GetVertexArray()[0];
        EXPECT_EQ(shared.Color.x, vertexCount == 4 ? (1 + color.x) / 2 : 1);
    }
}

TEST(MeshVisuals, DoubleSidedMeshGetsTrianglesForBothSides)
{
    const auto mesh = MakeSquare();
    mesh->PolyFormat.IsDoubleSide = true;
    const auto visual = Build(*mesh);
    // The second side has vertices of its own, numbered 4 higher, because its normals are
    // opposite. Its triangles swap their last two corners to face the other way: (0, 1, 2) becomes
    // (4, 6, 5).
    EXPECT_EQ(std::vector(visual->GetIndices().begin(), visual->GetIndices().end()),
              (std::vector<u16>{ 0, 1, 2, 0, 2, 3, 4, 6, 5, 4, 7, 6 }));
    EXPECT_EQ(visual->GetVertexArray()[0].Normal, (GmVec3{ 0, 0, 1 }));
    EXPECT_EQ(visual->GetVertexArray()[4].Normal, (GmVec3{ 0, 0, -1 }));
}

TEST(MeshVisuals, KeepsSkinWeightsAndBlendShapes)
{
    const auto mesh = MakeSquare();
    mesh->InfluenceIds = { CMwId("Hip"), CMwId("Knee") };
    mesh->VertexInfluenceCount = 2;
    mesh->SetVertexCount(4);
    // With two bones per vertex, entry 3 is 1 * 2 + 1. The weights have one entry per vertex here,
    // so entry 1 also belongs to the second vertex.
    mesh->InfluenceIndices[3] = 1; // the second bone of the second vertex
    mesh->InfluenceWeights[1] = 0.75f;
    // Gives vertex 2 the target position (1, 1, 5), not an offset. At a value of 0.5 it moves
    // halfway, to z = 2.5, while x and y stay 1; an offset would have moved them to 1.5.
    mesh->BlendShapes = { { CMwId("Up"), { 2 }, { { 1, { { 1, 1, 5 } } } } } };
    const auto visual = Build(*mesh);
    const SPlugVisualSkin& skin = *visual->GetSkin();
    EXPECT_EQ(skin.Joints[1].Name.GetText(), "Knee");
    // A vertex takes 8 bytes in the skin: bone numbers from byte 0 and the weight from byte 4. The
    // second vertex therefore starts at byte 8.
    EXPECT_EQ(skin.Vertices[8 + 1], 1);
    float weight;
    // Copies the bytes because the weight is stored in an array of bytes, not of floats.
    std::memcpy(&weight, &skin.Vertices[8 + 4], sizeof weight);
    EXPECT_EQ(weight, 0.75f);

    visual->GetBlendShapes()->SetBlendVals({ 0.5f });
    EXPECT_EQ(visual->GetVertexArray()[2].Pos, (GmVec3{ 1, 1, 2.5f }));
    EXPECT_EQ(visual->GetVertexArray()[2].Normal, (GmVec3{ 0, 0, 1 }));
}

TEST(MeshVisuals, ConvertsSpritesAndLines)
{
    CPlugModelMesh mesh;
    EXPECT_TRUE(BuildVisualsOfOneKind(mesh, {}).empty());
    mesh.Positions = { { 1, 2, 3 }, { 4, 5, 6 } };
    mesh.Lines = { { 0, 1 } };
    mesh.LineColors.resize(1);
    const auto lines = Build<CPlugVisualLines>(mesh);
    EXPECT_EQ(lines->GetVertexArray()[1].Pos, (GmVec3{ 4, 5, 6 }));

    // The line stays in the mesh, so this also checks that sprites win over lines. Sprite 0 uses
    // vertex 1, which shows that positions go through the index.
    mesh.SpriteFormat.Flags.SpriteIsDiameter = true;
    mesh.SetSpriteCount(1);
    mesh.SpriteVertexIndices = { 1 };
    mesh.SpriteDiameters = { 7 };
    const auto sprites = Build<CPlugVisualSprite>(mesh);
    EXPECT_EQ(sprites->GetSprite(0).Position, (GmVec3{ 4, 5, 6 }));
    EXPECT_EQ(sprites->GetSprite(0).Size, 7);
}

TEST(MeshVisuals, SpritesFindTheirAtlasCellByName)
{
    CInstallation installation;
    ASSERT_TRUE(installation->GetUserFolder()->CreateOnDisk());
    const CMwNodRef<CSystemFid> file = installation->GetUserFolder()->GetOrCreateFidByPath(u"Leaves.Bitmap.kvz");
    const CMwNodRef<CPlugBitmap> bitmap(new CPlugBitmap);
    bitmap->Atlas = new CPlugBitmapAtlas;
    // Elm has index 1 and is found, while Fir, used by the second sprite below, is missing and
    // must give -1.
    bitmap->Atlas->Sprites = { { .Id = CMwId("Oak") }, { .Id = CMwId("Elm") } };
    // The material slot refers to the file and not to the bitmap in memory, so the bitmap has to
    // be on disk before the sprites are built.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(*file, *bitmap, kSaveWithoutEditorData, false));
    const CMwNodRef<CPlugMaterialCustom> custom(new CPlugMaterialCustom);
    custom->Bitmaps.push_back({ CMwId("Diffuse"), file });

    CPlugModelMesh mesh;
    mesh.Positions.resize(2);
    mesh.Materials = { { {}, new CPlugMaterial } };
    ASSERT_TRUE(mesh.Materials[0].Material->SetCustom(custom.Get()));
    mesh.SpriteFormat.Flags.SpriteIsTextureSubId = true;
    mesh.SetSpriteCount(2);
    mesh.SpriteTextureSubIds = { CMwId("Elm"), CMwId("Fir") };
    // Has to exist before the build, which logs the missing name.
    const CLogCapture log;
    const auto sprites = Build<CPlugVisualSprite>(mesh);
    EXPECT_TRUE(sprites->BitmapAtlas);
    EXPECT_EQ(sprites->GetSprite(0).CellIndex, 1);
    EXPECT_EQ(sprites->GetSprite(1).CellIndex, -1);
    const CFastString path = HostPath(file->GetFullFileName());
    EXPECT_NE(log.Text.find("\"Fir\" in atlas of texture \"" + path + '"'), std::string::npos);
}
