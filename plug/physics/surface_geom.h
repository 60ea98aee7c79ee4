#pragma once

#include "plug/physics/gm_surf.h"
#include "plug/plug.h"

// Only for older files, in which it holds the shape of a surface. CPlugSurface takes the shape over.
class CPlugSurfaceGeom : public CPlug {
    MW_CLASS(CPlugSurfaceGeom, CPlug)

    GmSurfRef Surf;
};
