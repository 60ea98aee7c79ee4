#pragma once

#include "core/gm/gm.h"
#include "scene/manager.h"

class CSceneMobilClouds;

// One of several sources of lightning: periods of random length, with a flash in each. The random numbers of a period
// depend only on the seed and on the number of the period, so that replays that go back show the same flashes.
struct SLightningChannel {
    u32 Seed = 0;
    s32 PeriodIndex = 0;
    u32 State = 0;                      // the state of the random number generator in this period
    s64 PeriodStart = 0, PeriodEnd = 0; // the limits of this period, in ms; equal before the first call of Advance

    // Goes to the period that contains `now`. Returns how many ms have passed since its start.
    s64 Advance(s64 now, float minSeconds, float maxSeconds);

private:
    // Sets `PeriodIndex` and `State` for the period with this number, but not the limits. Returns its length in ms.
    s64 SetPeriod(s32 periodIndex, float minSeconds, float maxSeconds);
};

// The weather of a scene in each frame: the time of day, clouds, lightning, and the wind in trees and on decals.
class CSceneMgrWeather : public CSceneManager {
    MW_CLASS(CSceneMgrWeather, CSceneManager)

    // Sets the effects, which come from the mood of a map. Each of them may be null.
    void Setup(CPlugFxLightning* lightning, CPlugFxWindOnDecal* onDecal, CPlugFxWindOnTreeSprite* onTreeSprite);
    void UpdateVis() override;

private:
    void UpdateLightning(CSceneMobilClouds& clouds);
    void PlayThunderIfSeen(const GmVec3& flashPosition, float flashRadius);

    CMwNodRef<CPlugFxLightning> FxLightning; // null, or a lightning whose NodeList has curves and nothing else
    CMwNodRef<CPlugFxWindOnDecal> m_WindOnDecal;
    CMwNodRef<CPlugFxWindOnTreeSprite> m_WindOnTreeSprite;
    std::vector<SLightningChannel> m_Channels;
};
