#pragma once

#include "hms/zone_elem.h"

// Fog that lies on one side of a plane. Only renderers know what its modes and its value mean.
class CHmsFogPlane : public CHmsZoneElem {
    MW_CLASS(CHmsFogPlane, CHmsZoneElem)

    float GetPlaneScale() const; // the factor from `Plane` to `ScaledPlane`

    u32 ModeA = 4, ModeB = 5;
    GmVec4 Plane{ 0, 1, 0, 0 }, ScaledPlane{ 0, 1, 0, 0 }; // normal and constant
    GmColor Color{ 1, 1, 1 };
    float PlaneValue = 1;

private:
    void ArchivePlane(CClassicArchive& archive);
};
