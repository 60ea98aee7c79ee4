#pragma once

#include "plug/shading/gpu/file_hlsl.h"
#include "scene/effects/fx_compo.h"
#include "system/fid_nod_ref.h"

// Blurs what is out of focus. ELevel tells which picture is blurred. The GPU programs for this are loaded from files.
class CSceneFxDepthOfField : public CSceneFxCompo {
    MW_CLASS(CSceneFxDepthOfField, CSceneFxCompo)

    // What is blurred: the scene as it is without the effects further down the chain, or the picture that these effects
    // have made.
    enum ELevel : u32 { SceneAlone, AfterOtherEffects };

    void SetLens(float focusZ, float size); // replaces the camera's lens until the effect is switched off
    bool CanBeActive() const override;
    void OnActiveChanged(bool isActive) override;
    void CopySettingsFrom(const CSceneFx& other) override;

    FidNodRef<CPlugFilePHlsl> Programs[2]; // one for each ELevel
    FidNodRef<CPlugBitmap> DepthBitmap;    // the depth of the scene, for AfterOtherEffects

protected:
    std::span<const u32> GetLeastDeviceLevels() const override;
    void OnLevelChanged(u32, u32) override { Rebuild(); }
    void CreateBitmaps() override;
    void CreateShaders() override;
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    struct SLens {
        float FocusZ, Size;
    };
    SLens GetLens(const CHmsTextureTarget& target) const;
    void PrepareBlurOfSceneAlone(CSceneFxNod& nod, CHmsTextureTarget& target);
    void PrepareBlurAfterOtherEffects(CSceneFxNod& nod, CHmsTextureTarget& target);

    bool m_UsesCamera = true;
    SLens m_Lens{ 10, 0.05f };
    float m_BlurAmount = 0.7f;
};

// Returns the offsets at which the program samples the picture around each pixel, multiplied by `scale`.
std::array<GmVec4, 12> GetFxBlurTaps(GmVec2 scale);
