#pragma once

#include "scene/effects/fx.h"

// Draws its shader over the whole picture.
class CSceneFxOverlay : public CSceneFx {
    MW_CLASS(CSceneFxOverlay, CSceneFx)

    bool CanBeActive() const override { return Shader && CSceneFx::CanBeActive(); }
    void Render(CSceneFxNod& nod, CHmsTextureTarget& target) override;

    CMwNodRef<CPlugShader> Shader;
};
