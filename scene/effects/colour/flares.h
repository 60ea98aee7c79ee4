#pragma once

#include "scene/effects/fx_compo.h"

// Finds the point that shines most in each part of the picture, so that a renderer can place flares there.
class CSceneFxFlares : public CSceneFxCompo {
    MW_CLASS(CSceneFxFlares, CSceneFxCompo)

    bool CanBeActive() const override;

protected:
    void CreateBitmaps() override;
    void CreateShaders() override;
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    u32 FlarePerBlock = 1; // tools can set it, but nothing uses it
};
