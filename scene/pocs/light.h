#pragma once

#include "hms/light.h"
#include "scene/pocs/poc.h"

// A light in a scene. It is active from the start.
class CSceneLight : public CScenePoc {
    MW_CLASS(CSceneLight, CScenePoc)

    CSceneLight();

    CHmsLight& GetHmsLight() const { return static_cast<CHmsLight&>(GetHmsPoc()); }
    GxLight* GetGxLight() const { return GetHmsLight().GetMainGxLight(); }
    void SetGxLight(GxLight* light) { GetHmsLight().SetMainGxLight(light); }
    GxLight::EKind GetLightKind() const;

    // Each Create function gives this object a new GxLight in place of the one that it has.
    void CreateAmbient(const GmColor& color);
    void CreateDirectional(const GmColor& color);
    void CreateBall(const GmColor& color);
    void SetRadius(float radius); // does nothing unless the light is a GxLightBall

    void AddToSector(CSceneSector& sector, const GmIso4& location) override;
    void RemoveFromSector(CSceneSector& sector) override;
    GxLight* GetLight() const override { return GetGxLight(); }
};
