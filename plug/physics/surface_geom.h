#pragma once

#include "plug/physics/gm_surf.h"
#include "plug/plug.h"

// Holds the shape of a surface, but only in older files. CPlugSurface takes the shape over.
class CPlugSurfaceGeom : public CPlug {
    MW_CLASS(CPlugSurfaceGeom, CPlug)

    GmSurfRef Surf;
};
