#pragma once

#include "core/nod_link.h"

class CAudioSound;
class CGameCtnDecorationAudio;

// The sounds of the air around the vehicles that cameras follow: the wind, and the woosh between walls. There is one
// sound of each kind, which all these vehicles share.
class CAirSounds {
public:
    CAirSounds() = default;
    CAirSounds(const CAirSounds&) = delete;
    ~CAirSounds();

    struct SHeard {
        float Audibility = 0;    // rises to 1 while a camera follows the vehicle, and falls to 0 afterwards
        float WeightedSpeed = 0; // in m/s: the speed of the vehicle, times `Audibility`
        float WallWooshVolume = 0;
        bool IsWooshing = false;

        SHeard& operator+=(const SHeard& other);
    };
    // Called in each frame while vehicles are heard. `heard` is the sum of CVehicleAcoustics::GetAir over all of them.
    void Update(const CGameCtnDecorationAudio& audio, SHeard heard);

private:
    bool m_IsWooshing = false;
    CMwNodLink<CAudioSound> m_Woosh, m_Wind;
};
