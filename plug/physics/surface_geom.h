#pragma once

#include "plug/physics/gm_surf.h"
#include "plug/plug.h"

// Held the shape of a surface in older files. A CPlugSurface takes it over.
class CPlugSurfaceGeom : public CPlug {
    MW_CLASS(CPlugSurfaceGeom, CPlug)

    GmSurfRef Surf;
};
