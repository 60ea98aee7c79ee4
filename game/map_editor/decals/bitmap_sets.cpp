#include "game/map_editor/decals/bitmap_sets.h"

#include "game/map_editor/decals/decal_finder.h"

#include <algorithm>

// Places on the floor and on the bitmap. The bitmap's U runs against the x axis of the floor.

bool SDecalPlane::Contains(const GmVec3& point) const
{
    return std::fabs(point.x - Center.x) <= kWidth / 2 && std::fabs(point.z - Center.z) <= Length / 2;
}

SDecalPlacement SDecalPlane::GetPlacementOnBitmap(const SBitmapDecal& decal) const
{
    const GmVec3 at = decal.Location.Transl - Center;
    SDecalPlacement placement{ decal, 1 - (at.x / kWidth + 0.5f), at.z / Length + 0.5f, decal.Location };
    placement.Size = decal.Size / std::sqrt(kWidth * Length);
    return placement;
}

SBitmapDecal SDecalPlane::GetDecalOnPlane(const SDecalPlacement& placement) const
{
    const GmVec3 at = { (1 - placement.U - 0.5f) * kWidth, 0, (placement.V - 0.5f) * Length };
    SBitmapDecal decal{ placement, { placement.Orientation, Center + at } };
    decal.Size = placement.Size * std::sqrt(kWidth * Length);
    return decal;
}

// Returns the highest DecalMortonKey with which a decal is still shown. A lower `keptShare` gives a lower key, and so
// leaves out more decals.
static u32 GetLastKey(float keptShare)
{
    const u64 share = keptShare > 0 ? u64(std::min(keptShare, 1.f) * 65536) : 0;
    return u32(share * 0xFFFFFFFF >> 16);
}

std::vector<SBitmapDecal> LayDecalsOnPlane(const SDecalPlane& plane, const std::vector<SDecalPlacement>& set,
                                           float keptShare)
{
    const u32 lastKey = GetLastKey(keptShare);
    std::vector<SBitmapDecal> decals;
    for (const SDecalPlacement& placement : set)
        if (ValidateDecalPlacement(placement) == EDecalFault::None &&
            DecalMortonKey(placement.U, placement.V) <= lastKey)
            decals.push_back(plane.GetDecalOnPlane(placement));
    return decals;
}

std::vector<SDecalPlacement> MakeEditedDecalSet(const SDecalPlane& plane, const std::vector<SBitmapDecal>& decals,
                                                const std::vector<SDecalPlacement>& former)
{
    // `unknown`: decals that cannot be placed, for example because their picture is missing; they stay in the set
    std::vector<SDecalPlacement> known, unknown;
    for (const SDecalPlacement& placement : former)
        (ValidateDecalPlacement(placement) == EDecalFault::None ? known : unknown).push_back(placement);
    const std::vector<SBitmapDecal> loaded = LayDecalsOnPlane(plane, known);
    if (std::ranges::equal(decals, loaded, AreAlike)) return former;

    const CDecalFinder finder(loaded);
    std::vector<SDecalPlacement> stored;
    for (const SBitmapDecal& decal : decals) {
        const u32 place = finder.Find(decal);
        stored.push_back(place == CDecalFinder::kNone ? plane.GetPlacementOnBitmap(decal) : known[place]);
    }
    stored.insert(stored.end(), unknown.begin(), unknown.end());
    return stored;
}

void RemoveTooCloseDecals(std::vector<SDecalPlacement>& set, float distance)
{
    constexpr double kSmallestCell = 0.000001, kFarthest = 1e15;
    if (!(std::fabs(distance) > 0)) return;
    const double cellSize = std::max(double(std::fabs(distance)), kSmallestCell);
    const auto cellOf = [&](float at) { return s64(std::floor(std::clamp(at / cellSize, -kFarthest, kFarthest))); };
    const auto keyOf = [](s64 x, s64 y) { return u64(x) * 0x9E3779B97F4A7C15 + u64(y); };
    // The places of the sprites that stay, by cell. A cell is at least `distance` wide, so two sprites that are too
    // near to each other lie in the same cell or in neighbouring ones.
    std::unordered_multimap<u64, GmVec2> kept;
    std::erase_if(set, [&](const SDecalPlacement& placement) {
        const bool isSprite = placement.Model && !placement.Model->DiffuseA;
        if (!isSprite || !std::isfinite(placement.U) || !std::isfinite(placement.V)) return false;
        const GmVec2 at = { placement.U, placement.V };
        const s64 x = cellOf(at.x), y = cellOf(at.y);
        for (s64 dx = -1; dx <= 1; ++dx)
            for (s64 dy = -1; dy <= 1; ++dy)
                for (auto [near, end] = kept.equal_range(keyOf(x + dx, y + dy)); near != end; ++near)
                    if (const GmVec2 way = at - near->second; Dot(way, way) < distance * distance) return true;
        kept.emplace(keyOf(x, y), at);
        return false;
    });
}
