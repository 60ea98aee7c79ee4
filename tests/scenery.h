#pragma once

#include "hms/item.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/zone.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"

#include <random>

inline GmIso4 PlaceAt(const GmVec3& position, float turn = 0)
{
    GmIso4 location;
    location.RotateY(turn);
    location.Transl = position;
    return location;
}

inline GmVec3 RandomPoint(std::mt19937& random, float reach)
{
    std::uniform_real_distribution<float> any(-reach, reach);
    return { any(random), any(random), any(random) };
}

// Returns random triangles around the origin, which share no corners. The texture coordinates follow x and z.
inline CMwNodRef<CPlugVisualIndexedTriangles> RandomMesh(u32 vertexCount, float reach = 1, u32 seed = 1)
{
    std::mt19937 random(seed);
    const CMwNodRef<CPlugVisualIndexedTriangles> mesh = new CPlugVisualIndexedTriangles;
    mesh->SetVertexCount(vertexCount);
    mesh->AddTexCoordLayer();
    const auto uvs = mesh->FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
    for (u32 i = 0; i < vertexCount; ++i) {
        const GmVec3 position = RandomPoint(random, reach);
        mesh->GetVertexArray()[i] = { position, { 0, 1, 0 }, { 1, 0, 0, 1 } };
        uvs[i] = GmVec2{ position.x / reach + 1, position.z / reach + 1 } * 0.5f;
        if (i < vertexCount / 3 * 3) mesh->GetIndices().push_back(u16(i));
    }
    mesh->ComputeBBox();
    return mesh;
}

inline CMwNodRef<CPlugTree> NodeOf(const CMwNodRef<CPlugVisualIndexedTriangles>& mesh, CPlugShader& shader)
{
    const CMwNodRef<CPlugTree> node = new CPlugTree;
    node->SetVisual(mesh.Get(), &shader);
    return node;
}

inline CMwNodRef<CHmsItem> StaticItemOf(const CMwNodRef<CPlugTree>& root)
{
    const CMwNodRef<CHmsItem> item = new CHmsItem;
    item->SetSolid(new CPlugSolid);
    item->GetSolid()->SetTree(root.Get());
    item->SetVisionStatic(true);
    return item;
}

// A map from -64 to 64 along each axis, in cells with sides of 16.
inline const SHmsVPackerParams kSmallMapCells = { { 3, 3, 3 }, { {}, { 64, 64, 64 } } };

// Stands in for a light map. The image of the light map is red: bright in the left half, dark in the right one.
struct SStandInLightMap : CHmsVPackerLightMap {
    bool CanComputeOnDevice(const CHmsZone*) const override { return true; }
    void AddReceiver(CHmsCorpus&) override { ++ReceiverCount; }
    void RemoveReceiver(CHmsCorpus&) override { --ReceiverCount; }
    bool CanLight(const CHmsCorpus&) const override { return CanLightCorpora; }
    void OnUnlitNode(CPlugTree&, const GmIso4&, u32 layer) override { Layers.push_back(layer); }
    std::optional<u32> SampleImage(GmVec2 uv) const override
    {
        if (!HasLight) return std::nullopt;
        return uv.x < 0.5f ? 0xFFFF0000 : 0xFF100000;
    }

    bool CanLightCorpora = true, HasLight = true;
    int ReceiverCount = 0;
    std::vector<u32> Layers;
};
