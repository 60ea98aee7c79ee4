#pragma once

#include "plug/geometry/solid.h"
#include "scene/effects/fx_compo.h"
#include "system/fid_nod_ref.h"

// Distorts the picture: each pixel gets the colour of another point. BitmapDistor holds the offsets to these points.
class CSceneFxDistor2d : public CSceneFxCompo {
    MW_CLASS(CSceneFxDistor2d, CSceneFxCompo)

    bool CanBeActive() const override;
    // Sets a model that is drawn over the distorted picture, or null for none.
    void SetSolid(CPlugSolid* solidOnTop) { SetPart<&CSceneFxDistor2d::m_SolidOnTop>(solidOnTop); }

protected:
    std::span<const u32> GetLeastDeviceLevels() const override;
    void CreateBitmaps() override;
    void CreateShaders() override;
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    FidNodRef<CPlugBitmap> BitmapDistor;
    float DistorScale = 1;
    CMwNodRef<CPlugSolid> m_SolidOnTop; // its shaders can read the picture through a sampler named "ToDistor"
};
