#pragma once

#include "core/nod_link.h"
#include "hms/config.h"
#include "plug/shading/device_level.h"

// How a viewport runs while it shows a scene.
class CSceneConfigVision : public CMwNod {
    MW_CLASS(CSceneConfigVision, CMwNod)

    ~CSceneConfigVision() override { Unapply(); }
    void OnCreate() override { HmsConfig->OnCreate(); }

    void ApplyTo(CHmsViewport& viewport);
    void Unapply(); // gives the viewport the configuration of the engine again

    const CMwNodRef<CHmsConfig> HmsConfig = new CHmsConfig;

private:
    CHmsConfig* GetHmsConfig() const { return HmsConfig.Get(); }

    CMwNodLink<CHmsViewport> m_ConfiguredViewport;
};

// The configurations of a scene: one for each level of graphics devices, as far as the scene has them.
class CSceneConfig : public CMwNod {
    MW_CLASS(CSceneConfig, CMwNod)

    // Applies the configuration for `level`, or that of the next lower level that has one.
    void ApplyVision(CHmsViewport& viewport, u32 level = SPlugDeviceLevel::GetCurrent().Major) const;
    void UnapplyAll();

    CMwNodRef<CSceneConfigVision> VisionPC0, VisionPC1, VisionPC2, VisionPC3;

private:
    std::array<CSceneConfigVision*, 4> GetVisionsByDeviceLevel() const;
};
