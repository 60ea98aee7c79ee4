#pragma once

#include "core/gm/gm.h"
#include "scene/manager.h"

class CSceneMobilClouds;

// One of several sources of lightning: periods of random length, with a flash in each. What a period brings depends on
// the seed and its number alone, so that replays that go back show the same flashes.
struct SLightningChannel {
    u32 Seed = 0;
    s32 Period = 0;
    u32 State = 0;          // for the draws of the period
    s64 Start = 0, End = 0; // in ms; the same before the first frame

    // Goes to the period of a time; answers how far that is from its start.
    s64 Advance(s64 now, float minSeconds, float maxSeconds);

private:
    s64 SetPeriod(s32 period, float minSeconds, float maxSeconds); // its length
};

// The weather of a scene in each frame: the time of day, clouds, lightning, and the wind in leaves and on decals.
class CSceneMgrWeather : public CSceneManager {
    MW_CLASS(CSceneMgrWeather, CSceneManager)

    // From the mood of a map; null: none.
    void Setup(CPlugFxLightning* lightning, CPlugFxWindOnDecal* onDecal, CPlugFxWindOnTreeSprite* onTreeSprite);
    void UpdateVis() override;

private:
    void UpdateLightning(CSceneMobilClouds& clouds);
    void Thunder(const GmVec3& position, float radius);

    CMwNodRef<CPlugFxLightning> FxLightning; // never without curves
    CMwNodRef<CPlugFxWindOnDecal> m_WindOnDecal;
    CMwNodRef<CPlugFxWindOnTreeSprite> m_WindOnTreeSprite;
    std::vector<SLightningChannel> m_Channels;
};
