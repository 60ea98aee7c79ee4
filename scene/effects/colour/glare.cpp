#include "scene/effects/colour/glare.h"

#include "core/gm/gm_mat4.h"

#include <algorithm>

namespace {

// Returns where the eye sees a point. A point behind the eye is treated as if it lay as far in front of it.
GmVec2 Project(const GmVec3& point, const GmMat4& projection)
{
    const GmVec4 place = GmVec4().SetMultMat4({ point.x, point.y, point.z, 1 }, projection);
    const float depth = std::max(std::fabs(place.w), 1e-7f);
    return { place.x / depth, place.y / depth };
}

GmVec2 ToScreen(GmVec2 place) { return { 0.5f - 0.5f * place.x, 0.5f - 0.5f * place.y }; }

} // namespace

SFxGlare ProjectGlare(const GmVec3& center, float radius, const GmFrustum& frustum, u32 quality)
{
    constexpr float kNearlyInside = 0.9999f, kNearestZ = 1e-7f;
    const float distance = Length(center);
    const float ratio = std::min(radius / std::max(distance, 1e-7f), kNearlyInside);
    const float angle = std::asin(ratio);
    SFxGlare glare{ .Radius = 2 * std::tan(angle) / (frustum.YMax - frustum.YMin) };
    if (center.z < kNearestZ) return glare;
    const GmMat4 projection = GmMat4().SetProjection(frustum, true);
    glare.Center = ToScreen(Project(center, projection));
    if (quality == 0) return glare;

    // The outline of a sphere is a circle across the line of sight, nearer to the eye than the sphere's centre.
    const GmVec3 sight = center / distance, middle = center - sight * (radius * ratio);
    GmVec3 side = Cross({ 0, 1, 0 }, sight);
    side.Normalize();
    GmVec3 up = Cross(sight, side);
    up.Normalize();
    const float reach = radius * std::cos(angle);
    const GmVec2 right = Project(middle + side * reach, projection), left = Project(middle - side * reach, projection);
    const GmVec2 top = Project(middle + up * reach, projection), bottom = Project(middle - up * reach, projection);
    const GmVec2 across = (right + left) * 0.5f, along = (top + bottom) * 0.5f;
    glare.Radius = std::fabs(top.y - bottom.y) / 2;
    if (quality == 1)
        glare.Center = ToScreen({ across.x, along.y });
    else if (quality == 2)
        glare.Center = ToScreen((across + along) * 0.5f);
    else
        glare.Center = ToScreen(std::fabs(center.y) < std::fabs(center.x) ? across : along);
    return glare;
}
