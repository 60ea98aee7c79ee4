#pragma once

#include "core/gm/gm.h"
#include "curve/func.h"

enum class EFuncShiverType : u32 { Normal, Axis };
template <> inline constexpr SMwEnum EnumOf<EFuncShiverType> = { "EShiverType", { "Normal", "Axis" } };

// Vertices of a shivering visual keep still if they are nearer than MinDist to this plane.
struct SFuncShiverPlane {
    bool IsUsed = false;
    float MinDist = 0;
    GmVec3 Point, Normal{ 0, 1, 0 };

    bool operator==(const SFuncShiverPlane&) const = default;
};

// Lets the vertices of a visual wave like those of a flag. Each vertex moves along its normal, or all vertices move
// along one axis.
class CFuncVisualShiver : public CFuncVisual {
    MW_CLASS(CFuncVisualShiver, CFuncVisual)

    // Works once a frame for each visual: further calls do nothing.
    void Apply(float x, CPlugVisual& visual, CFuncStateRef& state) override;

    EFuncShiverType ShiverType = EFuncShiverType::Normal;
    GmVec3 Axis{ 0, 0, 1 };
    float Amplitude = 0.1f;
    GmVec3 OffsetPlane{ 0, 0, 1 }; // the axis along which the wave runs; the longer it is, the shorter the waves
    SFuncShiverPlane Planes[2];

private:
    void SetPlaneNormal(const GmVec3& normal);
    void SetPlane2Normal(const GmVec3& normal);
    void ArchivePlane(CClassicArchive& archive, u32 plane);
    void ArchiveWave(CClassicArchive& archive);
};

// Changes the weights of a visual's blend shapes over time.
class CFuncVisualBlendShapeSequence : public CFuncVisual {
    MW_CLASS(CFuncVisualBlendShapeSequence, CFuncVisual)

    CFuncVisualBlendShapeSequence();
    void Apply(float x, CPlugVisual& visual, CFuncStateRef& state) override;

    const CMwNodRef<CFuncKeysReals> Keys; // a blend value for each shape
};
