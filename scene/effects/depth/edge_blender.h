#pragma once

#include "scene/effects/fx_compo.h"
#include "system/fid_nod_ref.h"

// Smooths the edges of what is drawn: one shader finds them, a second one widens them.
class CSceneFxEdgeBlender : public CSceneFxCompo {
    MW_CLASS(CSceneFxEdgeBlender, CSceneFxCompo)

    bool CanBeActive() const override { return GetDeviceLevel() >= 768; }

protected:
    void CreateBitmaps() override;
    void CreateShaders() override;
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    float EdgeDotMax = 0.85f; // normals that are more alike make no edge
    float EdgeDepthMax = 1;   // neighbouring points with a smaller difference in depth make no edge
    float GutterWeight = 0.38f;
    u32 GutterPassCount = 4;
    FidNodRef<CPlugShaderApply> ShaderEdgeDetect, ShaderEdgeGutter;
};
