#include "scene/pocs/listener.h"

#include "core/commands/cmd_buffer_core.h"

#include <algorithm>

MW_CLASS_TABLE(CSceneListener) = { .ClassId = 0x0A00D000, .Factory = MwNew<CSceneListener> };

constexpr float kSmall = 0.00001f;

void CSceneListener::SetVelocity(const GmVec3& velocity)
{
    if (SquaredLength(velocity) > kSmall) return CScenePoc::SetVelocity(velocity);
    Sample();
    CScenePoc::SetVelocity(GetEstimate());
}

void CSceneListener::Sample()
{
    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    if (!core) return;
    const u32 now = core->GetGameTime();
    const GmIso4& location = *GetLocationPtr(nullptr);
    if (core->GetSimulationRelativeSpeed() <= kSmall)
        m_Samples.PushFront({});
    else if (m_LastTime != 0 && m_HadSector && now != m_LastTime)
        m_Samples.PushFront((location.Transl - m_LastLocation.Transl) * (1000 / float(s32(now - m_LastTime))));
    m_LastTime = now;
    m_HadSector = GetSector();
    if (m_HadSector) m_LastLocation = location;
}

// The mean without the sample that stands out most: a camera that jumps is not heard.
GmVec3 CSceneListener::GetEstimate() const
{
    if (m_Samples.size() < 2) return m_Samples.empty() ? GmVec3() : m_Samples[0];
    const GmVec3& largest = *std::ranges::max_element(m_Samples, {}, SquaredLength);
    GmVec3 sum;
    for (const GmVec3& sample : m_Samples)
        if (&sample != &largest) sum += sample;
    return sum / float(m_Samples.size() - 1);
}
