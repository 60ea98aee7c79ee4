// The operations of meshes in memory.
#include "plug/model/model_mesh.h"

#include "core/gm_triangle.h"

#include <algorithm>

CMwNodRef<CPlugModelMesh> CPlugModelMesh::Copy() const
{
    const CMwNodRef<CPlugModelMesh> copy(new CPlugModelMesh);
    static_cast<SPlugModelMeshData&>(*copy) = *this;
    return copy;
}

void CPlugModelMesh::SetVertexCount(u32 count)
{
    Positions.resize(count);
    InfluenceIndices.resize(size_t(count) * VertexInfluenceCount);
    if (VertexInfluenceCount) InfluenceWeights.resize(size_t(count) * (VertexInfluenceCount - 1));
    for (SPlugModelMeshVertexStream& stream : VertexStreams) stream.Data.resize(size_t(count) * stream.BytesPerVertex);
}

u32 CPlugModelMesh::AddVertex()
{
    SetVertexCount(GetVertexCount() + 1);
    return GetVertexCount() - 1;
}

u32 CPlugModelMesh::GetPolyCountOfSize(u32 cornerCount) const
{
    const auto group = std::ranges::find(PolyGroups, cornerCount, &SPlugModelMeshPolyGroup::CornerCount);
    return cornerCount && group != PolyGroups.end() ? group->PolyCount() : 0;
}

// Calls for each corner list that the format asks for, with the number of its values per corner.
template <class Do>
static void ForCornerLists(SPlugModelMeshPolyGroup& group, const SPlugModelMeshPolyFormat& format, Do call)
{
    if (format.IsVertexNormal) call(group.Normals, 1);
    if (format.IsVertexColor) call(group.Colors, 1);
    if (format.UvLayerCount()) call(group.Uvs, format.UvLayerCount());
    if (format.IsVertexTangent) call(group.Tangents, 1);
}

u32 CPlugModelMesh::AddPolygons(u32 cornerCount, u32 count)
{
    auto group = std::ranges::find(PolyGroups, cornerCount, &SPlugModelMeshPolyGroup::CornerCount);
    if (group == PolyGroups.end()) {
        group = PolyGroups.emplace(group);
        group->CornerCount = cornerCount;
    }

    const u32 first = GetPolyCount();
    const SPlugModelMeshPolyPlace place{ u32(group - PolyGroups.begin()), group->PolyCount() };
    for (u32 i = 0; i < count; ++i) PolyMap.push_back({ place.Group, place.Index + i });
    if (PolyFormat.IsSmoothingGroup) PolySmoothingGroups.resize(GetPolyCount());
    if (PolyFormat.IsMaterialIndex) PolyMaterialIndices.resize(GetPolyCount());

    const size_t corners = size_t(group->PolyCount() + count) * cornerCount;
    group->VertexIndices.resize(corners);
    ForCornerLists(*group, PolyFormat, [&](auto& list, u32 perCorner) { list.resize(corners * perCorner); });
    return first;
}

void CPlugModelMesh::ClearPolygons()
{
    PolyMap.clear();
    PolySmoothingGroups.clear();
    PolyMaterialIndices.clear();
    PolyGroups.clear();
}

void CPlugModelMesh::SetPolyFormat(const SPlugModelMeshPolyFormat& format)
{
    const u32 oldLayers = PolyFormat.UvLayerCount(), layers = format.UvLayerCount();
    for (SPlugModelMeshPolyGroup& group : PolyGroups) {
        const size_t corners = group.VertexIndices.size();
        group.Normals.resize(format.IsVertexNormal ? corners : 0, { 1, 0, 0 });
        group.Colors.resize(format.IsVertexColor ? corners : 0, { 1, 1, 1, 1 });
        group.Tangents.resize(format.IsVertexTangent ? corners : 0);
        if (layers == oldLayers) continue;
        std::vector<GmVec2> uvs(corners * layers, { 1, 0 });
        for (size_t corner = 0; corner < corners; ++corner)
            std::copy_n(group.Uvs.data() + corner * oldLayers, std::min(oldLayers, layers),
                        uvs.data() + corner * layers);
        group.Uvs = std::move(uvs);
    }
    PolyFormat.IsVertexNormal = format.IsVertexNormal;
    PolyFormat.IsVertexColor = format.IsVertexColor;
    PolyFormat.IsVertexTangent = format.IsVertexTangent;
    PolyFormat.UvLayerIds = format.UvLayerIds;
}

void CPlugModelMesh::RemapUvLayers(std::span<const u32> layers)
{
    const u32 oldLayers = PolyFormat.UvLayerCount();
    for (SPlugModelMeshPolyGroup& group : PolyGroups) {
        std::vector<GmVec2> uvs;
        uvs.reserve(group.VertexIndices.size() * layers.size());
        for (size_t first = 0; first < group.Uvs.size(); first += oldLayers)
            for (u32 layer : layers) uvs.push_back(group.Uvs[first + layer - 1]);
        group.Uvs = std::move(uvs);
    }
    PolyFormat.UvLayerIds.resize(layers.size());
}

void CPlugModelMesh::ComputeTangents()
{
    SPlugModelMeshPolyFormat format = PolyFormat;
    format.IsVertexTangent = true;
    SetPolyFormat(format);
    const u32 layers = format.UvLayerCount();
    for (SPlugModelMeshPolyGroup& group : PolyGroups) {
        if (group.CornerCount < 3) continue;
        for (u32 first = 0; first < group.VertexIndices.size(); first += group.CornerCount) {
            std::array<GmVec3, 3> positions;
            std::array<GmVec2, 3> uvs;
            for (u32 i = 0; i < 3; ++i) {
                positions[i] = Positions[group.VertexIndices[first + i]];
                if (layers) uvs[i] = group.Uvs[(first + i) * layers];
            }
            GmUvGradients gradients;
            SPlugModelMeshTangent tangent{ {}, {}, 0 };
            if (GmTriangleUvGradients(positions, uvs, &gradients))
                tangent = { gradients.AlongU, gradients.AlongV, gradients.IsDirect };
            std::fill_n(&group.Tangents[first], 3, tangent);
        }
    }
}

void CPlugModelMesh::SetSpriteCount(u32 count)
{
    const auto& flags = SpriteFormat.Flags;
    SpriteVertexIndices.resize(count);
    if (flags.SpriteIsMaterialIndex) SpriteMaterialIndices.resize(count);
    if (flags.SpriteIsDiameter) SpriteDiameters.resize(count);
    if (flags.SpriteIsColor) SpriteColors.resize(count);
    if (flags.SpriteIsRotAngle) SpriteRotAngles.resize(count);
    if (flags.SpriteIsXYRatio) SpriteXYRatios.resize(count);
    if (flags.SpriteIsTextureAtlas) SpriteTextureAtlases.resize(count);
    if (flags.SpriteIsTextureSubId) SpriteTextureSubIds.resize(count);
}
