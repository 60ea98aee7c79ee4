/*
 * Holds the place of a scene object without a shape, and turns such a place into the description
 * of a camera. The lens and the place are kept apart, and `GetCameraDesc` joins them.
 */
#include "scene/objects/location.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_angles.h"
#include "scene/sector.h"

// clang-format off
MW_CLASS_TABLE(CSceneLocation) = {
    .ClassId = 0x0A007000,
    .Factory = MwNew<CSceneLocation>,
    .Members = {FIELD(Location)},
};

MW_CLASS_TABLE(CSceneLocationCamera) = {
    .ClassId = 0x0A036000,
    .Factory = MwNew<CSceneLocationCamera>,
    .Members = {
        VALUE(float, StereoScreenDist, GET(GetStereoScreenDist), SET(SetStereoScreenDist)),
        FIELD(FovRectMin),
        FIELD(FovRectMax),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadFrustum(archive))},
        {0x001, kReadOnly, STORES(it.Lens.Fov, it.Lens.DofFocusZ, it.Lens.DofLensSize, it.Lens.NearZ, it.Lens.FarZ)},
        {0x002, kSaved, STORES(it.FovRectMin, it.FovRectMax)},
        {0x003, kSaved, STORES(u8(), it.Lens.Fov, it.Lens.DofFocusZ, it.Lens.DofLensSize, it.Lens.StereoScreenDist,
                               it.Lens.NearZ, it.Lens.FarZ)},
    },
};
// clang-format on

CSceneSector* CSceneLocation::GetSector() const { return m_Sector.Get(); }

void CSceneLocation::SetLocation(const GmIso4& location, CSceneSector* sector)
{
    Location = location;
    // Null means that the object stays in its sector, so only the location changes.
    if (sector) m_Sector = sector;
}

SHmsCameraDesc CSceneLocationCamera::GetCameraDesc() const
{
    SHmsCameraDesc desc = Lens;
    desc.Location = Location;
    return desc;
}

// Old files store the view as a box: by its centre and half diagonal, or by two corners.
void CSceneLocationCamera::ReadFrustum(CClassicArchive& archive)
{
    bool isCentered = false;
    GmVec3 a, b;
    DoFields(archive, isCentered, a, b);
    // For example, corners at y = -1 and y = 1 give 2 * atan(1), which is 90 degrees.
    Lens.Fov = 2 * std::atan((b.y - a.y) * 0.5f) * (180 / kPi);
    Lens.DofFocusZ = 60;
    Lens.DofLensSize = 3;
    // A centre at z = 10 with a half depth of 4 gives 6 and 14, the same as corners at 6 and 14.
    Lens.NearZ = isCentered ? a.z - b.z : a.z;
    Lens.FarZ = isCentered ? a.z + b.z : b.z;
}
