#pragma once

#include "plug/geometry/points_in_sphere_opt.h"
#include "scene/effects/fx_compo.h"

// Draws the darkness of corners into which little light comes. A shader finds these corners by comparing depths.
class CSceneFxOccZCmp : public CSceneFxCompo {
    MW_CLASS(CSceneFxOccZCmp, CSceneFxCompo)

    enum EBlend : u32 { Replace, Modulate };

protected:
    void CreateBitmaps() override;
    void CreateShaders() override;
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    void SetSpherePoints() const;

    bool UsePointsInSphere = true;
    float ImageRadius = 0.05f; // the radius on the screen within which depths are compared
    u32 BlurTexelCount = 5;
    CMwNodRef<CPlugShaderApply> Shader;
    CMwNodRef<CPlugPointsInSphereOpt> PointsInSphere;
    EBlend Blend = Replace;
};
template <> inline constexpr SMwEnum EnumOf<CSceneFxOccZCmp::EBlend> = { "", { "Replace", "Modulate" } };

// Returns what the shader needs to compare depths. If a picture is made of several samples, these differ in radius and
// offset.
SHmsOcclusionParams GetFxOcclusionParams(const CHmsCamera& camera, float imageRadius);
