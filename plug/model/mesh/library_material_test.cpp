/*
 * Prepares one triangle for each case and compares the message, the tangents and the remaining UV
 * layers with what is expected. The coordinates are chosen so that they show which layer of the
 * mesh each remaining layer came from.
 */
#include "plug/model/mesh/library_material.h"

#include "plug/model/model_mesh.h"

#include <gtest/gtest.h>

TEST(MeshLibraryMaterial, ReportsMissingMaterialsAndUvLayers)
{
    const std::vector<SLibraryMaterial> library{
        { CMwId("Glass"), {}, {}, {} },
        { CMwId("Light"), { { EUvLayer::Lightmap, 0 } }, {}, {} },
        { CMwId("TDSN"), { { EUvLayer::BaseMaterial, 0 }, { EUvLayer::Lightmap, 1 } }, {}, {} },
    };
    const struct {
        const char* Material;
        u32 UvLayerCount;
        std::vector<GmVec2> Uvs; // the texture coordinates of the first corner, for each layer that the mesh keeps
        const char* Error = "";
    } cases[] = {
        { "_TDSN_Rock_Grass", 3, { { 0, 0 }, { 1, 1 } } },
        { "TDSN", 1, {}, "Mesh : not enough UvLayers for material (1 < 2)" },
        { "Light", 2, { { 1, 1 } } },
        { "Glass", 0, {} },
        { "Glass", 1, {} },
        { "Foo", 2, {}, "Mesh : material not found : Foo" },
        { "_Foo_Rock", 2, {}, "Mesh : material not found : Foo" },
        { "_", 2, {}, "Mesh : material not found : " },
        { nullptr, 2, {}, "Mesh : no material !" },
    };
    for (const auto& [name, uvLayerCount, uvs, expectedError] : cases) {
        CPlugModelMesh mesh;
        mesh.SetVertexCount(3);
        mesh.PolyFormat.UvLayerIds.resize(uvLayerCount);
        mesh.AddPolygon(3);
        std::vector<GmVec2>& meshUvs = mesh.PolyGroups[0].UvsByCorner;
        // Layer k has the coordinates (k, k) at each corner, as the layers of a corner follow one
        // another in the list. With three layers, a corner holds (0, 0), (1, 1), (2, 2).
        for (u32 i = 0; i < meshUvs.size(); ++i) meshUvs[i] = GmVec2{ 1, 1 } * float(i % uvLayerCount);
        // A null name leaves the mesh without materials.
        if (name) mesh.Materials.push_back({ CMwId(name), {} });

        CFastStringInt error;
        const bool isPrepared = PrepareForLibraryMaterial(mesh, library, &error) != nullptr;
        EXPECT_EQ(isPrepared, error.empty());
        EXPECT_EQ(ToUtf8(error), expectedError);
        if (!error.empty()) continue;
        // "Glass" has no UV layers, so its meshes must not get tangents either.
        EXPECT_EQ(mesh.PolyFormat.IsVertexTangent, !uvs.empty());
        EXPECT_EQ(std::vector(meshUvs.begin(), meshUvs.begin() + mesh.PolyFormat.UvLayerCount()), uvs) << name;
    }
}
