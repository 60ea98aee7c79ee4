/*
 * Tests a cone against a sphere and bounds it by an aligned box, using the cosine and sine of its
 * angle rather than the angle itself.
 */
#include "core/gm/gm_cone.h"

static float SinOf(float cos) { return std::sqrt(std::max(0.0f, 1 - cos * cos)); }

bool GmCone::IntersectsSphere(const GmVec3& center, float radius) const
{
    const float sin = SinOf(CosAngle);
    const GmVec3 toCenter = center - Apex;
    const float squared = SquaredLength(toCenter);
    // The sphere meets the cone where its centre lies in the cone grown by the radius.
    const GmVec3 toGrown = toCenter + Dir * (radius / sin);
    const float along = Dot(Dir, toGrown);
    const bool isWithinAngle = along * along >= SquaredLength(toGrown) * CosAngle * CosAngle;
    if (CosAngle > 0) {
        if (along <= 0 || !isWithinAngle) return false;
        const float behind = -Dot(Dir, toCenter);
        // Behind the apex, the grown cone comes to a point farther out than the radius, so there
        // the distance to the apex decides.
        if (behind > 0 && behind * behind >= sin * sin * squared) return squared <= radius * radius;
    } else if (along < 0 && isWithinAngle)
        return false;
    return squared <= (Range + radius) * (Range + radius);
}

GmBoxAligned GmCone::GetBoundingBox(float range) const
{
    const float sin = SinOf(CosAngle);
    const auto reach = [&](float along) {
        // An axis inside the cone gets the full range. Others get the cosine of their angle to the
        // nearest edge, but at least 0, as the box includes the apex.
        return along > CosAngle ? range : range * std::max(0.0f, SinOf(along) * sin + along * CosAngle);
    };
    const GmVec3 max = { reach(Dir.x), reach(Dir.y), reach(Dir.z) };
    const GmVec3 min = { reach(-Dir.x), reach(-Dir.y), reach(-Dir.z) };
    return GmBoxAligned().SetMinMax(Apex - min, Apex + max);
}
