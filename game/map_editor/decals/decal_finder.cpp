/*
 * Finds a decal in a list without comparing it with each one. The finder files the index of every
 * decal under a hash, and Find runs the full comparison of AreAlike only on decals with an equal
 * hash. Decals that are alike must therefore always have equal hashes.
 */
#include "game/map_editor/decals/decal_finder.h"

#include <bit>

bool AreAlike(const SBitmapDecal& a, const SBitmapDecal& b)
{
    constexpr float kTolerance = 0.00001f;
    const GmVec3 difference = Abs(a.Size - b.Size);
    return IsSameDecalModelFile(a.Model.Get(), b.Model.Get()) && a.Id == b.Id && a.FlipU == b.FlipU &&
           difference.x <= kTolerance && difference.y <= kTolerance && difference.z <= kTolerance &&
           std::fabs(a.Opacity - b.Opacity) <= kTolerance && a.Location == b.Location;
}

static u64 HashDecal(const SBitmapDecal& decal)
{
    // Size and Opacity must stay out of the hash: AreAlike lets them differ by a small tolerance,
    // while their bits, and so the hash, would differ.
    u64 hash = decal.Id.Value;
    for (const GmVec3& part :
         { decal.Location.Transl, decal.Location.GetAxisX(), decal.Location.GetAxisY(), decal.Location.GetAxisZ() })
        for (const float number : { part.x, part.y, part.z })
            // Adding 0 makes 0 of -0, because 0 and -0 must have the same hash.
            hash = (std::rotl(hash, 5) ^ std::bit_cast<u32>(number + 0.f)) * 0x9E3779B97F4A7C15;
    return hash;
}

CDecalFinder::CDecalFinder(const std::vector<SBitmapDecal>& decals) : m_Decals(decals)
{
    m_IndicesByHash.reserve(decals.size());
    for (u32 i = 0; i < decals.size(); ++i) m_IndicesByHash.emplace(HashDecal(decals[i]), i);
}

u32 CDecalFinder::Find(const SBitmapDecal& decal) const
{
    u32 first = kNone;
    // Entries with equal hashes come in no promised order, so the lowest index is sought. kNone is
    // the highest u32, and any match replaces it.
    for (auto [place, end] = m_IndicesByHash.equal_range(HashDecal(decal)); place != end; ++place)
        if (AreAlike(m_Decals[place->second], decal)) first = std::min(first, place->second);
    return first;
}
