/*
 * Rewrites texture coordinates so that the instances in one model tree no longer share an area of
 * the light map. The nodes are first grouped by instance, with the group of the root at the front.
 * GiveSpriteCells then numbers the groups that are lit by sprite cells, and PackLightMaps measures
 * the others, scales them to a common density and moves them to the places the packer chose. Both
 * find the coordinates through FindCorners and change them through ChangeUvs, which copies the lod
 * meshes first.
 */
#include "plug/model/conversion/instance_light_maps.h"

#include "core/gm/gm_rect_packer.h"
#include "core/gm/gm_rect_tree.h"
#include "core/log.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "plug/model/model_tree.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"

#include <algorithm>
#include <cfloat>
#include <map>

namespace {

constexpr float kSpacing = 0.015f;

using FSampler = const CPlugBitmapApply* (*)(const CPlugShader&);
const CPlugBitmapApply* GetLightMap(const CPlugShader& shader) { return shader.GetPreLightGenSampler(); }
const CPlugBitmapApply* GetSpriteCells(const CPlugShader& shader) { return shader.FindSampler("PreLightGenSprite"); }
// Decides which groups get a cell. SetSpriteCell writes through GetSpriteCells instead, so in a
// chosen group a shader that has both samplers gets the cell too.
const CPlugBitmapApply* GetSpriteCellsAlone(const CPlugShader& shader)
{
    return GetLightMap(shader) ? nullptr : GetSpriteCells(shader);
}

// The first three corners of a polygon.
struct SCorners {
    std::array<GmVec3, 3> Positions;
    // These point into the texture coordinates of the mesh, so they are good only while that mesh
    // lives and its list is not resized.
    std::array<GmVec2*, 3> Uvs;
};

// Adds the first three corners of each polygon whose material has the wanted sampler, with the texture coordinates that
// the sampler uses.
void AddSampledCorners(CPlugModelMesh& mesh, FSampler getSampler, std::vector<SCorners>& found)
{
    const u32 layerCount = mesh.PolyFormat.UvLayerCount();
    std::vector<u32> layers; // the texture layer for each material
    for (const auto& [name, material] : mesh.Materials) {
        const CPlugShader* const shader = material ? material->GetShader() : nullptr;
        const CPlugBitmapApply* const sampler = shader ? getSampler(*shader) : nullptr;
        // `layerCount` is one past the last layer and stands for "no wanted sampler". The test
        // below drops it together with samplers that use a layer the mesh lacks.
        layers.push_back(sampler ? u32(sampler->TexCoordIndex) : layerCount);
    }
    for (u32 polygon = 0; polygon < mesh.PolyMaterialIndices.size(); ++polygon) {
        const u32 material = mesh.PolyMaterialIndices[polygon];
        if (material >= layers.size() || layers[material] >= layerCount) continue;
        const auto poly = mesh.GetPoly(polygon);
        if (poly.Lists.CornerCount < 3) continue;
        SCorners& corners = found.emplace_back();
        for (u32 i = 0; i < 3; ++i) {
            corners.Positions[i] = mesh.Positions[poly.Lists.VertexIndices[poly.First + i]];
            // The layers of one corner lie side by side. With 2 layers, First = 4, i = 1 and layer
            // 1, the index is (4 + 1) * 2 + 1 = 11.
            corners.Uvs[i] = &poly.Lists.UvsByCorner[(poly.First + i) * layerCount + layers[material]];
        }
    }
}

// The nodes of one instance, or all nodes that belong to none.
struct SInstanceGroup {
    std::vector<SCorners> FindCorners(FSampler getSampler) const
    {
        std::vector<SCorners> found;
        for (const CPlugModelTree* node : Nodes)
            for (const auto& [lodMesh, lodLocation] : node->LodMeshes)
                for (const SPlugModelLodLevel& level : lodMesh->Levels)
                    for (const auto& [mesh, location] : level.Meshes)
                        if (mesh) AddSampledCorners(*mesh, getSampler, found);
        return found;
    }

    template <class F> void ChangeUvs(FSampler getSampler, F change)
    {
        // Without this test, groups that have nothing to change would get copies of their meshes
        // for no gain.
        if (FindCorners(getSampler).empty()) return;
        for (CPlugModelTree* node : Nodes)
            for (auto& [lodMesh, location] : node->LodMeshes) lodMesh = lodMesh->DeepCopy();
        // The corners must be searched again, because those found before the copy point into the
        // old, shared meshes.
        for (const SCorners& corners : FindCorners(getSampler))
            for (GmVec2* uv : corners.Uvs) *uv = change(*uv);
    }

    void SetSpriteCell(GmVec2 cell)
    {
        ChangeUvs(GetSpriteCells, [cell](GmVec2) { return cell; });
    }

    // Borrowed from the tree, which must outlive the group.
    std::vector<CPlugModelTree*> Nodes;
};

// Returns at least the group of the root, which is the first because the walk begins there. A node
// without an index of its own takes the instance of its parent: with root -1, child A -1, child B
// 0 and a node below B with -1, the groups are { root, A } and { B, the node below B }.
std::vector<SInstanceGroup> CollectInstanceGroups(CPlugModelTree& root)
{
    std::vector<SInstanceGroup> groups;
    std::map<s32, size_t> places;
    std::map<const CPlugModelTree*, s32> instances;
    SPlugModelTreeIterator walk(root);
    while (CPlugModelTree* node = walk.Next()) {
        const bool inherits = node->InstanceIndex < 0 && node != &root;
        // The parent must have been visited already. Otherwise the map would create an entry with
        // 0 and put the node into the wrong instance.
        const s32 instance = instances[node] = inherits ? instances[node->Parent] : node->InstanceIndex;
        const auto [place, isNew] = places.try_emplace(instance, groups.size());
        if (isNew) groups.emplace_back();
        groups[place->second].Nodes.push_back(node);
    }
    return groups;
}

struct SLightMapMeasure {
    // Starts inside out, so that the first point replaces all four limits.
    GmRect Bounds{ FLT_MAX, FLT_MAX, -FLT_MAX, -FLT_MAX };
    float UvArea = 0, SurfaceArea = 0;
};

SLightMapMeasure MeasureInstanceGroup(const SInstanceGroup& group)
{
    SLightMapMeasure measure;
    for (const auto& [positions, uvs] : group.FindCorners(GetLightMap)) {
        for (const GmVec2* uv : uvs) measure.Bounds = Union(measure.Bounds, { uv->x, uv->y, uv->x, uv->y });
        measure.SurfaceArea += Length(Cross(positions[1] - positions[0], positions[2] - positions[0])) / 2;
        // The area has a sign that depends on the winding, and mirrored charts would cancel the
        // others without fabs.
        measure.UvArea += std::fabs(GmPolygonArea2(std::array{ *uvs[0], *uvs[1], *uvs[2] }));
    }
    return measure;
}

// Gives a cell of its own to each group with a shader that has the sampler PreLightGenSprite instead of a light map:
// the texture coordinates for this sampler become the column and the row of the cell. The cells lie row by row in the
// smallest square that holds them all.
void GiveSpriteCells(std::span<SInstanceGroup> groups)
{
    std::vector<SInstanceGroup*> lit;
    for (SInstanceGroup& group : groups)
        if (!group.FindCorners(GetSpriteCellsAlone).empty()) lit.push_back(&group);
    // For 5 groups the root is about 2.24, so the side is 3: group 3 gets the cell (0, 1) and
    // group 4 gets (1, 1). Without groups the side is 0, but then the loop that divides by it does
    // not run.
    const u32 side = u32(std::ceil(std::sqrt(double(lit.size()))));
    for (u32 i = 0; i < lit.size(); ++i) lit[i]->SetSpriteCell({ float(i % side), float(i / side) });
}

void PackLightMaps(std::span<SInstanceGroup> groups)
{
    // `groups` must have at least two entries, the first being that of the root. The caller
    // handles a single group itself.
    if (MeasureInstanceGroup(groups[0]).UvArea == 0) {
        if (MeasureInstanceGroup(groups[1]).UvArea > 0)
            Log(" while transforming TreeGen Solid's LightMapUVs: Root mesh has no LM UVs => abort !!");
        return;
    }
    GmRectPacker packer{ {}, kSpacing };
    std::vector<std::pair<SInstanceGroup*, float>> packed; // each packed group, and how much its coordinates are scaled
    float firstLength = 0;
    for (SInstanceGroup& group : groups) {
        auto [bounds, uvArea, surfaceArea] = MeasureInstanceGroup(group);
        // A root square of 1 m that fills the texture has length 1. A part of 2 m with the same
        // coordinates has sqrt(4 / 1) = 2, so it is scaled by 2 and takes an area of 2 by 2.
        const float length = std::sqrt(surfaceArea / uvArea); // the length of one UV unit on the surface
        // Drops groups without any light map and those whose surface or texture area is 0, as the
        // division then gives 0, infinity or NaN. The first group that passes sets the density,
        // even if it is not that of the root.
        if (!std::isnormal(length)) continue;
        if (packed.empty()) firstLength = length;
        const float scale = length / firstLength;
        packed.emplace_back(&group, scale);
        // Must stay in step with `packed`, because the placements are matched to the groups by
        // index.
        packer.RectsToPack.push_back(bounds.Map({ { scale, scale }, {} }));
    }
    const std::vector<GmIso3> placements = packer.Pack();
    // Scales about the origin just as the packed rectangle was scaled, and only then applies the
    // placement. The other order would miss the reserved area.
    for (size_t i = 0; i < packed.size(); ++i)
        packed[i].first->ChangeUvs(GetLightMap,
                                   [&](GmVec2 uv) { return (uv * packed[i].second).MultIso3(placements[i]); });
}

} // namespace

void LayoutInstanceLightMapUvs(CPlugModelTree& root)
{
    std::vector<SInstanceGroup> groups = CollectInstanceGroups(root);
    // A model without instances has nothing to keep apart: its light map stays as it is, and its
    // sprites use the cell (0, 0).
    if (groups.size() == 1) return groups[0].SetSpriteCell({});
    GiveSpriteCells(groups);
    PackLightMaps(groups);
}
