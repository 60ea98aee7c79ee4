#pragma once

#include "curve/func.h"
#include "motion/tracks/track.h"

// Runs a function over a light: one that it is given, or that of its owner.
class CMotionLight : public CMotionTrack {
    MW_CLASS(CMotionLight, CMotionTrack)

    CMotionLight() { AddFastCall(MwBind<&CMotionLight::Run>(*this), kMomentFunctions); }

    void SetLight(GxLight* light);
    void SetOwner(SMotionOwner* owner) override;
    std::optional<float> GetPeriod() const override;

    CMwNodRef<CFuncLight> FuncLight;

private:
    void Run();

    CFuncStateRef m_State;
};
