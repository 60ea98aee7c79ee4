#include "plug/model/instance_merging.h"

#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/surface.h"

namespace {

bool IsMergeable(const CPlugTree* tree)
{
    if (tree->Surface && !dynamic_cast<GmSurfMesh*>(tree->Surface->GetGmSurf())) return false;
    const CPlugVisual* const visual = tree->Visual.Get();
    if (!visual) return true;
    const bool hasTriangles = visual->IsKindOf(ClassIdOf<CPlugVisual3D>) && visual->GetIndexCount() > 0;
    const bool hasFrames = !visual->FrameIndexRanges.empty();
    return !hasFrames && (hasTriangles || visual->IsKindOf(ClassIdOf<CPlugVisualSprite>));
}

CMwNodRef<CPlugSurface> MergeSurface(const CPlugSurface& source, std::span<const GmIso4> places)
{
    std::vector<GmSurfMesh::SPlacedMesh> parts;
    for (const GmIso4& place : places) parts.push_back({ static_cast<GmSurfMesh*>(source.GetGmSurf()), place });
    const auto mesh = std::make_shared<GmSurfMesh>();
    mesh->BuildFromPlaced(parts);
    const CMwNodRef<CPlugSurface> merged = new CPlugSurface;
    merged->Materials = source.Materials;
    merged->SetGmSurf(mesh);
    return merged;
}

CMwNodRef<CPlugVisual> MergeVisual(CPlugVisual3D& source, std::span<const GmIso4> places)
{
    std::vector<SPlugVisualMergeEntry> entries;
    for (const GmIso4& place : places) entries.push_back({ &source, place });
    auto* const sprites = dynamic_cast<CPlugVisualSprite*>(&source);
    if (!sprites) {
        const CMwNodRef<CPlugVisualIndexedTriangles> merged = new CPlugVisualIndexedTriangles;
        return merged->MergeVisuals(entries) ? merged.Get() : nullptr;
    }

    // a copy of `source`, so that the merged sprites are drawn in the same way
    const CMwNodRef<CPlugVisualSprite> merged = sprites->NewInstance();
    if (!merged->MergeVisuals(entries)) return {};
    merged->SetIsGeometryStatic(sprites->GetFlags().IsGeometryStatic);
    for (size_t i = 1; i < places.size(); ++i)
        std::ranges::copy(sprites->SecondTexCoords, std::back_inserter(merged->SecondTexCoords));
    return merged.Get();
}

// Removes all but the lights and the nodes that place them. Returns false if there are no lights. Lights below a
// CPlugTreeVisualMip do not count.
bool KeepLightsAlone(CPlugTree& tree)
{
    if (tree.IsKindOf(ClassIdOf<CPlugTreeVisualMip>)) return false;
    tree.Visual = nullptr;
    tree.Surface = nullptr;
    for (const auto& child : CFastBuffer<CMwNodRef<CPlugTree>>(tree.GetChilds()))
        if (!KeepLightsAlone(*child)) tree.DeleteChild(child.Get());
    return tree.IsKindOf(ClassIdOf<CPlugTreeLight>) || !tree.GetChilds().empty();
}

} // namespace

bool HasOnlyMergeableKinds(CPlugTree& source) { return std::ranges::all_of(source.GetHierarchy(), IsMergeable); }

CMwNodRef<CPlugTree> MergeInstances(const CPlugTree& source, std::span<CPlugTree* const> instances,
                                    const CPlugTree& holder)
{
    const CMwNodRef<CPlugTree> merged = source.DeepCopy();
    if (!HasOnlyMergeableKinds(*merged)) return {}; // DeepCopy runs the generators again, so the copy may differ
    for (CPlugTree* tree : merged->GetHierarchy()) {
        // removes the generator, because it would replace the meshes that are merged here
        if (tree->GetGenerator()) tree->SetGenerator(nullptr, false);
        if (!tree->Visual && !tree->Surface) continue;

        // `tree` keeps its location within the merged copy, so the geometry of each instance is placed relative to
        // `tree`.
        const GmIso4 inCopy = tree->GetLocationToAncestor();
        GmIso4 fromTop = GmIso4(inCopy).MultLeft(holder.GetLocationToAncestor());
        if (!fromTop.InvertAffine()) return {};
        std::vector<GmIso4> places;
        for (const CPlugTree* instance : instances)
            places.push_back(instance == &holder
                                 ? GmIso4()
                                 : GmIso4(inCopy).MultLeft(instance->GetLocationToAncestor()).MultLeft(fromTop));

        if (tree->Surface) tree->Surface = MergeSurface(*tree->Surface, places);
        if (!tree->Visual) continue;
        tree->Visual = MergeVisual(static_cast<CPlugVisual3D&>(*tree->Visual), places);
        if (!tree->Visual) return {};
    }
    return merged;
}

CMwNodRef<CPlugTree> CopyLights(const CPlugTree& tree)
{
    const CMwNodRef<CPlugTree> copy = tree.Copy(true);
    return KeepLightsAlone(*copy) ? copy : nullptr;
}
