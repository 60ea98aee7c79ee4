/*
 * Finds the surface that a decal lies on, by casting a ray along the decal's z axis.
 * ProjectBitmapDecal asks the zone's packer for geometry near the ray, RayCastStaticGeometry picks
 * the hit nearest to the start of the ray, and FindLightMapUv reads the light map coordinates
 * there.
 */
#include "scene/decals/decal_projection.h"

#include "core/gm/gm_triangle.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/zone.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"

namespace {

struct SSegment {
    GmVec3 Start, Direction; // Direction has the length 1
    float Length;

    // Abs is needed because a direction may be negative: from the origin along (0, -1, 0) with
    // length 4, the centre is (0, -2, 0) and the half size (0, 2, 0).
    GmBoxAligned GetBox() const
    {
        const GmVec3 half = Direction * (Length / 2);
        return { Start + half, Abs(half) };
    }
};

struct SHit {
    SPlugVisualRayHit Point;
    CPlugTree* Tree;
    CPlugVisual3D* Visual;
    GmIso4 Location; // the location of the visual
    CHmsCorpus* Corpus;
};

std::optional<SHit> RayCastStaticGeometry(const SSegment& segment, const CHmsVPackerOutput& candidates)
{
    std::optional<SHit> nearest;
    for (const CHmsVPackerOutput::SRecord& record : candidates.GetRecords()) {
        CPlugTree& tree = *record.Tree;
        auto* const visual = dynamic_cast<CPlugVisual3D*>(tree.Visual.Get());
        const bool isPickable = tree.Flags.IsPickable || (tree.GetParent() && tree.GetParent()->Flags.IsPickable);
        // Sprites are skipped, so a decal does not land on the sprites of other decals.
        if (!visual || !isPickable || visual->IsKindOf(ClassIdOf<CPlugVisualSprite>)) continue;
        const GmIso4 location =
            tree.Flags.UseLocation ? GmIso4(tree.Location).MultLeft(record.Location) : record.Location;
        // The transposed matrix and the unchanged length are right only for a location without
        // scale. Dist can then be compared between visuals.
        const SSegment local{ GmVec3(segment.Start).InverseTransform(location),
                              GmVec3(segment.Direction).MultMat3Transposed(location), segment.Length };
        if (!local.GetBox().Intersects(visual->GetBBox())) continue;
        const auto point = visual->RayIntersect({ .Origin = local.Start,
                                                  .Direction = local.Direction,
                                                  .UseTriangleTree = true,
                                                  .MaxDist = segment.Length });
        // At equal distances the earlier record wins.
        if (point && point->Dist <= segment.Length && (!nearest || point->Dist < nearest->Point.Dist))
            nearest = SHit{ *point, &tree, visual, location, record.Corpus };
    }
    return nearest;
}

std::optional<GmVec2> FindLightMapUv(const SHit& hit)
{
    const CPlugShader* const shader = hit.Tree->GetShader();
    const CPlugBitmapApply* const sampler = shader ? shader->GetPreLightGenSampler() : nullptr;
    // The sign is tested before the cast, which would turn a negative index into a huge one.
    if (!sampler || sampler->TexCoordIndex < 0 || u32(sampler->TexCoordIndex) >= kMaxTexCoordLayers)
        return std::nullopt;
    const auto uvs = hit.Visual->FindVertexData<GmVec2>(TexCoordUsage(u32(sampler->TexCoordIndex)));
    if (!uvs) return std::nullopt;
    const auto& [a, b, c] = hit.Point.Vertices;
    const GmVec2 uv = GmTriangleInterpolate(uvs[a], uvs[b], uvs[c], hit.Point.U, hit.Point.V);
    // Without a transform, the coordinates of the mesh are returned as they are.
    const auto toAtlas = hit.Corpus && hit.Corpus->VisCst ? hit.Corpus->VisCst->GetLightMapTransform() : std::nullopt;
    return toAtlas ? toAtlas->Map(uv) : uv;
}

} // namespace

std::optional<SDecalSurface> ProjectBitmapDecal(const CHmsZone& zone, const SBitmapDecal& decal)
{
    constexpr SHmsVIdFilter kEverything = { 0, 0 };
    CHmsZoneVPacker* const packer = zone.GetVertexPacker();
    GmVec3 direction = decal.Location.GetAxisZ();
    // Has to be computed before Normalize, which removes the scale of the axis. With Size.z = 2
    // and an axis of length 3, the ray starts 6 before the decal's position and is 12 long.
    const float depth = decal.Size.z * Length(direction);
    // The negated comparison also refuses a depth that is NaN.
    if (!packer || !(depth > 0) || !direction.Normalize()) return std::nullopt;
    const SSegment segment{ decal.Location.Transl - direction * depth, direction, 2 * depth };
    CHmsVPackerOutput candidates;
    packer->QueryBox(true, candidates, segment.GetBox(), kEverything);
    const std::optional<SHit> hit = RayCastStaticGeometry(segment, candidates);
    if (!hit) return std::nullopt;
    GmVec3 normal = hit->Visual->InterpolateVertex(hit->Point).Normal;
    return SDecalSurface{ segment.Start + direction * hit->Point.Dist, normal.MultMat3(hit->Location),
                          FindLightMapUv(*hit) };
}
