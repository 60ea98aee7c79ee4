#pragma once

#include "plug/physics/gm_surf_query.h"

#include <algorithm>
#include <optional>

// A sphere, or those of a multi-sphere, in the world. An ellipsoid counts as the sphere around it.
class GmPlacedSpheres {
public:
    explicit GmPlacedSpheres(const SGmSurfPlaced& placed)
    {
        if (placed.Surf->Type == EGmSurfType::MultiSphere) {
            for (const SSphere& sphere : placed.As<GmSurfMultiSphere>().Spheres)
                if (m_Count < m_Spheres.size())
                    m_Spheres[m_Count++] = { sphere.Radius, GmVec3(sphere.Center).MultIso4(placed.Location) };
        } else if (placed.Surf->Type == EGmSurfType::Ellipsoid) {
            const GmVec3& radii = placed.As<GmSurfEllipsoid>().Radii;
            m_Spheres[m_Count++] = { std::max({ radii.x, radii.y, radii.z }), placed.Location.Transl };
        } else {
            m_Spheres[m_Count++] = { placed.As<GmSurfSphere>().Radius, placed.Location.Transl };
        }
    }
    const auto* begin() const { return m_Spheres.data(); }
    const auto* end() const { return m_Spheres.data() + m_Count; }

private:
    using SSphere = GmSurfMultiSphere::SSphere;
    std::array<SSphere, GmSurfMultiSphere::kMaxCount> m_Spheres;
    u32 m_Count = 0;
};

struct SGmSphereTouch {
    GmVec3 Depth, Normal, Point; // Point lies on the triangle that the sphere touches
    bool IsOnFace = false;
};
// Returns how a sphere in front of a triangle touches it: at its face, an edge or a corner. Returns nothing if it does
// not.
std::optional<SGmSphereTouch> GmTouchTriangle(const GmVec3& center, float radius, const std::array<GmVec3, 3>& corners,
                                              const GmVec3& normal);
