#pragma once

#include "scene/effects/fx_compo.h"

// Lays the last picture that it has captured over the live one, to fade from one camera to another.
class CSceneFxCameraBlend : public CSceneFxCompo {
    MW_CLASS(CSceneFxCameraBlend, CSceneFxCompo)

    void SetCaptureEnable(bool isEnabled);
    void OnActiveChanged(bool) override { m_CapturedGpuCount = 0; }

    bool CaptureEnable = true;
    float CaptureWeight = 1; // the opacity of the captured picture
    // True: in this frame, the last captured picture lies over the live one. False: a new picture is captured.
    // CScene::BeginFrame sets it to false.
    bool ShowsCapture = false;

protected:
    void CreateBitmaps() override;
    void CreateShaders() override;
    void OnViewportResized() override { m_CapturedGpuCount = 0; }
    bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) override;

private:
    u32 m_CapturedGpuCount = 0; // how many graphics processors have captured a picture; each needs its own
};
