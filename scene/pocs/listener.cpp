#include "scene/pocs/listener.h"

#include "scene/scene.h"
#include "scene/sector.h"

#include <algorithm>

MW_CLASS_TABLE(CSceneListener) = { .ClassId = 0x0A00D000, .Factory = MwNew<CSceneListener> };

constexpr float kSmall = 0.00001f;

void CSceneListener::SetVelocity(const GmVec3& velocity)
{
    if (SquaredLength(velocity) > kSmall) return CScenePoc::SetVelocity(velocity);
    SampleVelocity();
    CScenePoc::SetVelocity(EstimateVelocity());
}

void CSceneListener::SampleVelocity()
{
    // In ms. Over a shorter time, the velocity cannot be measured exactly. Frames are this short in slow motion, and in
    // videos with motion blur, which combine many frames into one picture.
    constexpr s32 kLeastMs = 10;
    const CSceneSector* const sector = GetSector();
    const CScene* const scene = sector ? sector->Scene : nullptr;
    const u32 now = scene ? scene->GetTime() : 0;
    const s32 ms = s32(now - m_LastTime);
    const GmIso4& location = *GetLocationPtr(nullptr);
    if (IsSimulationPaused())
        m_VelocitySamples.PushFront({});
    else if (m_HadSector && std::abs(ms) < kLeastMs)
        return; // too little time has passed, for example because a cut scene stands still: the velocity stays
    else if (m_HadSector)
        m_VelocitySamples.PushFront((location.Transl - m_LastLocation.Transl) * (1000 / float(ms)));
    m_LastTime = now;
    m_HadSector = scene;
    if (m_HadSector) m_LastLocation = location;
}

// Returns the mean of the measured velocities without the largest one, so that a jump of the camera is not heard.
GmVec3 CSceneListener::EstimateVelocity() const
{
    if (m_VelocitySamples.size() < 2) return m_VelocitySamples.empty() ? GmVec3() : m_VelocitySamples[0];
    const GmVec3& largest = *std::ranges::max_element(m_VelocitySamples, {}, SquaredLength);
    GmVec3 sum;
    for (const GmVec3& sample : m_VelocitySamples)
        if (&sample != &largest) sum += sample;
    return sum / float(m_VelocitySamples.size() - 1);
}
