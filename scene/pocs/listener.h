#pragma once

#include "core/ring_buffer.h"
#include "hms/sound_source.h"
#include "scene/pocs/poc.h"

// An ear in a scene, as a rule that of a camera.
class CSceneListener : public CScenePoc {
    MW_CLASS(CSceneListener, CScenePoc)

    CSceneListener() : CScenePoc(new CHmsListener) {}

    CHmsListener& GetHmsListener() const { return static_cast<CHmsListener&>(GetHmsPoc()); }
    void SetVelocity(const GmVec3& velocity) override; // if `velocity` is 0, estimates it from the latest places

private:
    void SampleVelocity();
    GmVec3 EstimateVelocity() const;

    CFastRingBuffer<GmVec3> m_VelocitySamples{ 5 };
    // when `m_LastLocation` was set, in the scene's time, which cut scenes can slow down or stop
    u32 m_LastTime = 0;
    GmIso4 m_LastLocation;
    bool m_HadSector = false;
};
