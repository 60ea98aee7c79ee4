/*
 * Lays out models made of unit or scaled squares and looks at the texture coordinates that result.
 * MakeModel builds a root with evenly spaced parts, and LayOut clones it with its instances, runs
 * the layout and reduces each mesh to the rectangle it covers. The tests cover sprite cells,
 * packing at equal density, a root that cannot set the density, and equal results from repeated
 * generation.
 */
#include "plug/model/conversion/instance_light_maps.h"

#include "core/log.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/model/conversion/model_tree_copy.h"
#include "plug/model/model.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/shading/material.h"
#include "tests/light_mapped.h"
#include "tests/meshes.h"

#include <gtest/gtest.h>

namespace {

// Returns a model with a square and `partCount` instances of `part`. The square has sides of length `size`, and covers
// the whole texture of `sampler`.
CMwNodRef<CPlugModel> MakeModel(const char* sampler, float size, CMwNodRef<CPlugModel> part = {}, u32 partCount = 0)
{
    const CMwNodRef<CPlugModelMesh> mesh = MakeSquare();
    mesh->SetPolyFormat({ .UvLayerIds = { CMwId() } });
    mesh->PolyFormat.IsMaterialIndex = true;
    mesh->PolyMaterialIndices = { 0, 0 };
    mesh->Materials = { { {}, new CPlugMaterial(MakeLightMappedShader(0, sampler).Get()) } };
    // The square is two triangles. Corners 0 and 2 of the first are opposite corners of the
    // texture, and LayOut relies on that to read the rectangle.
    mesh->PolyGroups[0].UvsByCorner = { { 0, 0 }, { 1, 0 }, { 1, 1 }, { 0, 0 }, { 1, 1 }, { 0, 1 } };
    // Only the positions grow, not the coordinates, so `size` alone sets the density.
    for (GmVec3& position : mesh->Positions) position *= size;

    const CMwNodRef<CPlugModel> model = new CPlugModel;
    model->ModelTree = new CPlugModelTree;
    model->ModelTree->LodMeshes.push_back({ new CPlugModelLodMesh(mesh.Get()), {} });
    for (u32 i = 0; i < partCount; ++i)
        model->ModelTree->ChildGens.push_back({ part.Get(), { {}, { 9.f * float(i + 1), 0, 0 } }, {} });
    return model;
}

// Lays out the light maps. Returns what the coordinates of each mesh cover afterwards.
std::vector<GmRect> LayOut(const CPlugModel& model)
{
    const CMwNodRef<CPlugModelTree> tree = CloneModelTreeWithInstances(*model.ModelTree);
    LayoutInstanceLightMapUvs(*tree);
    std::vector<GmRect> rects;
    for (const auto& [mesh, location] : CollectModelTreeMeshes(*tree)) {
        const std::vector<GmVec2>& uvs = mesh->PolyGroups[0].UvsByCorner;
        // All corners of a sprite have the same coordinates, so its rectangle has no size: the
        // cell (1, 0) reads as { 1, 0, 1, 0 }.
        rects.push_back({ uvs[0].x, uvs[0].y, uvs[2].x, uvs[2].y });
    }
    return rects;
}

constexpr GmRect kWhole = { 0, 0, 1, 1 };

} // namespace

TEST(InstanceLightMaps, SpritesGetACellEach)
{
    // The root has no sprite sampler and stays whole. Its five parts need a square of 3 by 3
    // cells, so the fourth part starts the second row.
    const std::vector<GmRect> cells = { kWhole,         { 0, 0, 0, 0 }, { 1, 0, 1, 0 },
                                        { 2, 0, 2, 0 }, { 0, 1, 0, 1 }, { 1, 1, 1, 1 } };
    const auto bush = MakeModel("PreLightGenSprite", 1);
    EXPECT_EQ(LayOut(*MakeModel("Diffuse", 1, bush, 5)), cells);
    EXPECT_EQ(LayOut(*bush), std::vector{ GmRect() });
}

TEST(InstanceLightMaps, DoNotOverlapAndHaveTheDensityOfTheRoot)
{
    // The parts are twice as long as the root but have the same coordinates, so equal density
    // means that their rectangles become 2 units wide while that of the root stays 1.
    const auto model = MakeModel("PreLightGen", 1, MakeModel("PreLightGen", 2), 3);
    const std::vector<GmRect> rects = LayOut(*model);
    ASSERT_EQ(rects.size(), 4u);
    for (u32 i = 0; i < 4; ++i) {
        EXPECT_FLOAT_EQ(rects[i].GetSize().x, i ? 2 : 1);
        for (u32 k = 0; k < i; ++k) EXPECT_FALSE(rects[i].Overlaps(rects[k])) << i << ' ' << k;
    }
    EXPECT_NE(rects[0], kWhole);
    EXPECT_EQ(LayOut(*model), rects); // the first call has not changed the model
}

TEST(InstanceLightMaps, StayUnchangedIfTheRootHasNoLightMap)
{
    const auto part = MakeModel("PreLightGen", 1);
    const CLogCapture log;
    // Three rectangles: the root and its two parts, all as they were made.
    EXPECT_EQ(LayOut(*MakeModel("Diffuse", 1, part, 2)), std::vector(3, kWhole));
    EXPECT_EQ(log.Text, " while transforming TreeGen Solid's LightMapUVs: Root mesh has no LM UVs => abort !!\n");

    // Even if the surface of the root has no area, the light maps of its parts must not overlap.
    const std::vector<GmRect> rects = LayOut(*MakeModel("PreLightGen", 0, part, 2));
    EXPECT_FALSE(rects[1].Overlaps(rects[2]));
}

TEST(InstanceLightMaps, AreTheSameInEveryGeneratedTree)
{
    const auto model = MakeModel("PreLightGen", 1, MakeModel("PreLightGen", 2), 3);
    std::vector<GmVec2> uvs[2];
    for (std::vector<GmVec2>& made : uvs) {
        CPlugTree tree;
        model->Generate(tree);
        for (CPlugTree* each : tree.GetHierarchy())
            if (each->Visual)
                for (GmVec2 uv : each->Visual->FindVertexData<GmVec2>(TexCoordUsage(0))) made.push_back(uv);
    }
    // Four squares with four vertices each. The two triangles of a square share two of their
    // corners.
    ASSERT_EQ(uvs[0].size(), 16u);
    // Coordinates that occur twice would mean that two squares still share a corner of the light
    // map.
    for (const GmVec2& uv : uvs[0]) EXPECT_EQ(std::ranges::count(uvs[0], uv), 1);
    // The order counts as well, so two generations must agree vertex by vertex.
    EXPECT_EQ(uvs[0], uvs[1]);
}
