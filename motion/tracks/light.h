#pragma once

#include "curve/func.h"
#include "motion/tracks/track.h"

// Changes a light over time by a function. The light is that of the owner, or the one that SetLight was given.
class CMotionLight : public CMotionTrack {
    MW_CLASS(CMotionLight, CMotionTrack)

    CMotionLight() { AddFastCall(MwBind<&CMotionLight::Run>(*this), kMomentFunctions); }

    void SetLight(GxLight* light);
    void SetOwner(SMotionSceneObject* owner) override;
    std::optional<float> GetPeriod() const override;

    CMwNodRef<CFuncLight> FuncLight;

private:
    void Run();

    CFuncStateRef m_State;
};
