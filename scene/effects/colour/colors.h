#pragma once

#include "plug/shading/material.h"
#include "scene/effects/colour/color_params.h"
#include "scene/effects/fx_compo.h"
#include "system/fid_nod_ref.h"

// Changes the colours of the picture, and those of distant parts in another way. A material holds the program for this.
class CSceneFxColors : public CSceneFxCompo {
    MW_CLASS(CSceneFxColors, CSceneFxCompo)

    bool CanBeActive() const override;

    SSceneFxColorParams UserParams; // set from outside, for example by a cut scene
    bool ParamUserEnable = true;
    float UserIntensity = 0;
    SSceneFxColorParams FarParams;
    float ZFarIntensity = 0, ParamZFar_StartZ = 100, ParamZFar_StopZ = 1000;

protected:
    void CreateBitmaps() override;
    void CreateShaders() override;
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    void UpdateParams(const CHmsZone* zone);
    void ArchiveBitmapSbch(CClassicArchive& archive);

    SSceneFxColorParams m_Params; // how colours are changed in this frame
    CMwNodRef<CPlugMaterial> MaterialColors;
    FidNodRef<CPlugBitmap> BitmapDepth;

    // The shader and the values below are only kept: nothing is drawn with them.
    CMwNodRef<CPlugShaderApply> ShaderAutoSaturateWithLight;
    float CloudsIntensity = 1;
    CMwNodRef<CPlugBitmap> BitmapSbch;
    GmVec2 BitmapTcScale{ 0.01f, 0.01f }, BitmapTcPeriod{ 30, 30 };
    GmVec2 BitmapRangeR, BitmapRangeG, BitmapRangeB, BitmapRangeA;
};

// Returns the scale and the offset that turn a depth, 0 at the near plane and 1 at the far one, into 0 at `startZ` and
// 1 at `stopZ`.
GmVec4 GetFxDepthScale(const GmFrustum& frustum, float startZ, float stopZ);
