#pragma once

#include "scene/effects/fx_compo.h"
#include "system/fid_nod_ref.h"

// Draws outlines, as cartoons have them. A shader finds the edges by the normals and the depth of the scene.
class CSceneFxCellEdge : public CSceneFxCompo {
    MW_CLASS(CSceneFxCellEdge, CSceneFxCompo)

    CSceneFxCellEdge() { m_CreatesDeviceResourcesEarly = false; }
    bool CanBeActive() const override { return GetDeviceLevel() >= 768; }
    bool IsAllowedWithoutVisVolume() const override { return CanBeActive(); }

protected:
    void CreateBitmaps() override;
    void CreateShaders() override;
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    u32 BlurTexelCount = 11;
    float BlurCenterOverEdges = 50;
    FidNodRef<CPlugShaderApply> ShaderEdgeDetect;
};

// Returns the factor by which a blur of `texelCount` texels is strengthened, so that the middle of an edge stays as
// dark as it was.
float GetOutlineBlurGain(u32 texelCount, float centerOverEdges);
