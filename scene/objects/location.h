/*
 * Declares scene objects that are only a place, or a place with a lens. Entering a sector and
 * being moved both end in `SetLocation`, which changes the location and, if one is given, the
 * sector.
 */
#pragma once

#include "hms/view/camera.h"
#include "scene/objects/object.h"

// A named place in a sector.
class CSceneLocation : public CSceneObject {
    MW_CLASS(CSceneLocation, CSceneObject)

    CSceneSector* GetSector() const override;
    // The object has one location, so the sector that is asked for makes no difference.
    const GmIso4* GetLocationPtr(const CSceneSector*) const override { return &Location; }
    using CSceneObject::SetLocation;
    void SetLocation(const GmIso4& location, CSceneSector* sector) override;
    void GetBBox(GmBoxAligned* box) const override { *box = { {}, { 1, 1, 1 } }; }
    void AddToSector(CSceneSector& sector, const GmIso4& location) override { SetLocation(location, &sector); }
    // Leaves `Location` as it was, so the last place can still be read outside a sector.
    void RemoveFromSector(CSceneSector&) override { m_Sector.SetNod(nullptr); }

    GmIso4 Location;

private:
    CMwNodLink<CSceneSector> m_Sector;
};

// A place from which a camera looks.
class CSceneLocationCamera : public CSceneLocation {
    MW_CLASS(CSceneLocationCamera, CSceneLocation)

    SHmsCameraDesc GetCameraDesc() const;

    // The camera's values, except for `Lens.Location`: the object's own `Location` counts instead.
    SHmsCameraDesc Lens{ .Fov = 60, .DofFocusZ = 60, .DofLensSize = 3, .NearZ = 0.5f, .FarZ = 1500 };
    GmVec2 FovRectMin{ -1, -1 }, FovRectMax{ 1, 1 };

private:
    float GetStereoScreenDist() const { return Lens.StereoScreenDist; }
    void SetStereoScreenDist(float dist) { Lens.StereoScreenDist = dist; }
    void ReadFrustum(CClassicArchive& archive);
};
