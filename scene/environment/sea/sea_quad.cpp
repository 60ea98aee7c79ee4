#include "scene/environment/sea/sea_quad.h"

#include "core/gm/gm_plane.h"

namespace {

constexpr GmVec3 kUp{ 0, 1, 0 };

struct SCorner {
    GmVec3 Dir, Point;
    // The distance along the ray to the lowest water: negative if the water is behind the camera, 0 if the ray does not
    // meet it.
    float Dist = 0;

    bool IsAhead() const { return Dist > 0; }
};

// Returns the horizontal direction ahead of the camera, or behind it if the camera is upside down. There is such a
// direction even if the camera looks straight down or lies on its side.
GmVec3 GetLevelForward(const GmIso4& camera)
{
    GmVec3 forward = Cross(camera.GetAxisX(), kUp);
    if (forward.Normalize()) return forward;
    forward = { camera.RotL3C1, 0, camera.RotL3C3 };
    return forward.Normalize() ? forward : GmVec3{ 0, 0, 1 };
}

} // namespace

std::array<GmVec3, 4> FindSeaInView(const SPlugTreeView& view, float farZ, float waveHeight)
{
    GmFrustum wider = view.Frustum;
    wider.ScaleWindow(1.02f, 1.02f);
    const GmVec3& eye = view.Camera.Transl;
    const GmVec3 forward = GetLevelForward(view.Camera);
    const GmPlane lowest{ kUp, waveHeight / 2 }, highest{ kUp, -std::min(waveHeight / 2, eye.y) };

    const std::array inView = wider.GetCornersAtDepth(wider.ZNear);
    constexpr u32 kRound[] = { 0, 2, 3, 1 }; // puts the corners into the order in which one walks round the view
    std::array<SCorner, 4> corners;
    for (u32 i = 0; i < 4; ++i) {
        SCorner& corner = corners[i];
        corner.Dir = GmVec3(inView[kRound[i]]).MultMat3(view.Camera);
        corner.Dir.Normalize();
        corner.Point = eye;
        if (lowest.IntersectRay(eye, corner.Dir, &corner.Dist)) corner.Point += corner.Dir * corner.Dist;
    }

    // Moves corner `i` to the line along which the left or the right side of the view meets the water, `distance` ahead
    // of the eye.
    const auto setToSide = [&](u32 i, float distance) {
        const GmPlane across{ forward, -Dot(forward, eye) - distance };
        GmPlane side;
        GmLine edge;
        float along;
        if (side.SetFromPoints(eye, eye + corners[i].Dir, eye + corners[i ^ 1].Dir) &&
            side.IntersectPlane(lowest, &edge) && across.IntersectRay(edge.Point, edge.Dir, &along))
            corners[i].Point = edge.Point + edge.Dir * along;
        else
            corners[i].Point = eye + forward * distance;
    };
    // A near corner lies as far ahead as the place where its ray meets the highest or the lowest waves, whichever is
    // nearer. If the ray does not meet the lowest waves within `farZ`, the corner lies 0 m ahead of the eye.
    for (u32 i : { 0, 3 }) {
        SCorner& corner = corners[i];
        float dist;
        if (!corner.IsAhead() || corner.Dist > farZ)
            setToSide(i, 0);
        else if (highest.IntersectRay(eye, corner.Dir, &dist))
            corner.Point += forward * std::min(Dot(corner.Dir, forward) * (dist - corner.Dist), 0.f);
    }
    // With the horizon in view the water ends at the far distance.
    if (!corners[1].IsAhead() || !corners[2].IsAhead())
        for (u32 i : { 1, 2 }) setToSide(i, farZ);
    return { corners[0].Point, corners[1].Point, corners[2].Point, corners[3].Point };
}
