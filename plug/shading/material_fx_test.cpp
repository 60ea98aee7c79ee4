/*
 * Checks how fur orders and colours its shells, and how a list of effects loses its nested lists
 * and its flags when its material is saved and loaded. The fur test calls BuildForTree on a small
 * hand-made mesh, while the other test sends a whole material through SaveFile and LoadFile.
 */
#include "plug/shading/material_fx.h"

#include "core/members/member_path.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(MaterialFxFur, DrawsInnerShellsFirst)
{
    const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
    const GmVec4 reds[] = { { 0.63f, 0, 0, 1 }, { 0.625f, 0, 0, 1 }, { 0.62f, 0, 0, 1 } };
    CFastBuffer<SPlugVisual3DVertex> vertices;
    for (const GmVec4& red : reds) vertices.push_back({ {}, {}, red });
    visual->SetVertexArray(vertices);
    // All three triangles use the same vertices, so their first index tells them apart in the
    // result. Those that start at 1 and 2 share a shell and must keep their order.
    visual->GetIndices() = { 0, 1, 2, 1, 2, 0, 2, 0, 1 };
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisual(visual.Get());

    const CMwNodRef<CPlugMaterialFxFur> fur = new CPlugMaterialFxFur;
    fur->BuildForTree(*tree);
    const std::vector<u16> expected = { 1, 2, 0, 2, 0, 1, 0, 1, 2 }; // the triangles are in the shells 2, 2 and 3
    EXPECT_TRUE(std::ranges::equal(visual->GetIndexArray(), expected));
    EXPECT_EQ(visual->GetVertexArray()[1].Color, GmVec4(0.625f, 0.625f, 0.625f, 1));

    const CMwNodRef<CPlugVisualIndexedTriangles> bare = new CPlugVisualIndexedTriangles;
    bare->GetIndices() = { 0, 1, 2 };
    tree->SetVisual(bare.Get());
    fur->BuildForTree(*tree); // does nothing, because the visual has no vertices

    fur->ShellCount = 0;
    EXPECT_EQ(fur->GetKindMask(), 0u);
}

TEST(MaterialFxs, LoadingMovesTheirFlagsToTheMaterial)
{
    const CMwNodRef<CPlugMaterialFxs> all = new CPlugMaterialFxs, inner = new CPlugMaterialFxs;
    const CMwNodRef<CPlugMaterialFxFlags> flags = new CPlugMaterialFxFlags;
    flags->FxFlags.SurfaceId = 7;
    flags->FxFlags.IsVisible = false;
    inner->MaterialFxs = { flags.Get() };
    all->MaterialFxs = { new CPlugMaterialFxFur, inner.Get() };
    // GetKindMask has to pass over the null entry and give just the 2 of the flags.
    inner->MaterialFxs.push_back(nullptr);
    EXPECT_EQ(inner->GetKindMask(), 2u);

    CPlugMaterialFxs byTools;
    SMwMemberPath list;
    ASSERT_EQ(list.SetFromText(byTools, "MaterialFxs"), kParamDone);
    // The fur gives 5 and the flags give 2, which makes the mask 7. The list between them is
    // refused.
    for (CMwNod* fx : { all->MaterialFxs[0].Nod(), inner.Nod(), flags.Nod() }) byTools.ParamAddByPath(list, fx);
    EXPECT_EQ(byTools.MaterialFxs.size(), 2u) << "no list";
    EXPECT_EQ(byTools.GetKindMask(), 7u);

    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial;
    material->MaterialFx = all.Get();
    const CMwNodRef<CPlugMaterial> loaded = LoadFile<CPlugMaterial>(SaveFile(*material));
    ASSERT_TRUE(loaded && loaded->MaterialFx);
    EXPECT_EQ(loaded->Flags.SurfaceId, 7u);
    EXPECT_FALSE(loaded->Flags.IsVisible);
    EXPECT_EQ(static_cast<CPlugMaterialFxs&>(*loaded->MaterialFx).MaterialFxs.size(), 1u) << "the fur";
}
