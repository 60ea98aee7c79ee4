#pragma once

#include "core/buffer.h"
#include "core/gm/gm_2d.h"
#include "core/nod.h"

// How a vehicle drives on one kind of surface.
class CPlugVehicleMaterial : public CMwNod {
    MW_CLASS(CPlugVehicleMaterial, CMwNod)

    u8 MaterialId = 0; // the surface's id
    float Speed = 1, AccelerationCoef = 1, BrakeCoef = 1, Grip = 1;
    float VibrationMax = 0.5f, VibrationSpeedCoef = 0; // used, but no longer saved: only older files hold them
    CMwNodRef<CPlugBitmap> MaterialHeightDetailBitmap;
    GmVec2 MaterialHeightDetailBitmapScale{ 32, 32 };
    float Rumble_BumpsSpacing = 2.5f, Rumble_VibrationCorrection = 1;
    float M7_BumpReplacementMax = 0, M7_BumpReplacementMin = 0;
    float M7_BumpCellSize = 0;
    float M7_BumpReplacementSpeedCoef = 0.05f;

private:
    enum class EMaterialIdForTools : u32 {}; // for tools, which see MaterialId as an enumeration without names
    EMaterialIdForTools GetMaterialIdForTools() const { return EMaterialIdForTools(MaterialId); }
    void SetMaterialIdForTools(EMaterialIdForTools id) { MaterialId = u8(id); }

    void DoFactors(CClassicArchive& archive);
    void ReadVibration(CClassicArchive& archive, u32 skippedNodCount);
};

// Surfaces that a vehicle's effects treat alike.
class CPlugVehicleMaterialGroup : public CMwNod {
    MW_CLASS(CPlugVehicleMaterialGroup, CMwNod)

    void AddMaterialId() { MaterialIds.push_back(0); }

    CFastBuffer<u32> MaterialIds;
};
