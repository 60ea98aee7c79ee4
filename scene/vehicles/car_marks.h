#pragma once

#include "core/buffer.h"
#include "core/nod.h"
#include "core/text/text.h"

// The marks that tyres leave on the ground: their kinds, and those that a map keeps.

// When wheels leave one kind of marks, and how the marks look. No code uses this class; it is kept for files and tools.
class CSceneVehicleCarMarksModelSub : public CMwNod {
    MW_CLASS(CSceneVehicleCarMarksModelSub, CMwNod)

    bool Switch = false; // not used, but kept in files
    float SampleMinDist = 2;
    float Width = 0.3f, WidthCoefForceX = 0, WidthCoefForceZ = 0, WidthMax = 50;
    float Alpha = 1, AlphaCoefForceX = 0, AlphaCoefForceZ = 0, AlphaMax = 1;
    float GroundOffset = 0.1f, TexVPerMeter = 1, FadeDist = 1;
    CMwNodRef<CPlugMaterial> Material;
    bool CondGroundContact = true, CondSliding = true;
    u8 CondMaterialId = 28; // the id of the surface on which wheels leave these marks
    float CondForceXGreaterThan = 0, CondForceZGreaterThan = 0;
    bool DebugDisplay = false;

private:
    enum class EMaterialIdForTools : u32 {}; // tools see CondMaterialId as an enumeration without names
    EMaterialIdForTools GetMaterialIdForTools() const { return EMaterialIdForTools(CondMaterialId); }
    void SetMaterialIdForTools(EMaterialIdForTools id) { CondMaterialId = u8(id); }
    void ArchiveFields(CClassicArchive& archive, u32 chunk);
};

class CSceneVehicleCarMarksModel : public CMwNod {
    MW_CLASS(CSceneVehicleCarMarksModel, CMwNod)

    bool Disabled = false;
    CFastBuffer<CMwNodRef<CSceneVehicleCarMarksModelSub>> Models;
};

class CSceneVehicleCarMarksSamples : public CMwNod {
    MW_CLASS(CSceneVehicleCarMarksSamples, CMwNod)

    using SSample = std::array<u32, 10>; // a piece of the marks, as maps store it; no code looks into it

    CFastString Name;
    bool Disabled = false;
    CFastBuffer<u32> Stops;
    std::vector<SSample> Samples;

private:
    u32 GetByteSize() const { return u32(Stops.size() * sizeof(u32) + Samples.size() * sizeof(SSample)); }
};
