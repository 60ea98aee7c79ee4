#pragma once

#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/surface_id.h"

inline GmSurfRef Ball(float radius, ESurfaceId id = ESurfaceId::Concrete)
{
    const auto ball = std::make_shared<GmSurfSphere>();
    ball->Radius = radius;
    ball->SurfaceId = u8(id);
    return ball;
}

// Returns a square floor of two triangles that faces up. The triangles meet where x equals z.
inline GmSurfRef Floor(float half, ESurfaceId id = ESurfaceId::Concrete)
{
    const auto floor = std::make_shared<GmSurfMesh>();
    floor->Vertices = { { -half, 0, -half }, { half, 0, -half }, { half, 0, half }, { -half, 0, half } };
    floor->Triangles = { { {}, { 0, 2, 1 } }, { {}, { 0, 3, 2 } } };
    floor->Rebuild();
    floor->SetSurfaceId(u8(id));
    return floor;
}
