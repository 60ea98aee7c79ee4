#pragma once

#include "core/nod_link.h"

class CAudioSound;
class CGameCtnDecorationAudio;

// The wind, and the woosh of air between walls, as who is heard from close drives through it. A map has one of each,
// and whoever is followed next takes them over.
class CAirSounds {
public:
    CAirSounds() = default;
    CAirSounds(const CAirSounds&) = delete;
    ~CAirSounds();

    struct SHeard {
        float Closeness = 0; // 0 to 1
        float Speed = 0;     // m/s
        float Woosh = 0;     // how loud
        bool IsWooshing = false;

        SHeard& operator+=(const SHeard& other);
    };
    void Update(const CGameCtnDecorationAudio& audio, SHeard heard); // each frame

private:
    bool m_IsWooshing = false;
    CMwNodLink<CAudioSound> m_Woosh, m_Wind;
};
