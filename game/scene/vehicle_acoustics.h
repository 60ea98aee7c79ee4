#pragma once

#include "core/gm/gm.h"
#include "core/ring_buffer.h"
#include "game/scene/air_sounds.h"
#include "plug/sound/audio_environment.h"

class CGameCtnDecorationAudio;
class CHmsCollZone;
class CMapGrid;

// How far a place of the map is under ground, from 0 to 1. Most of what is around must be.
float EstimateUndergroundRatio(const CMapGrid& grid, const GmVec3& position);
float GetUndergroundRatio(float underground, float all); // by the weights of the samples

// How a vehicle sounds where it is. In each frame a few rays look for what is around it; together with those before
// they tell how enclosed it is.
class CVehicleAcoustics {
public:
    explicit CVehicleAcoustics(std::shared_ptr<CAirSounds> airSounds = {}) : AirSounds(std::move(airSounds)) {}

    struct SPlace {
        const CMapGrid& Grid;
        const CHmsCollZone& Zone;
        const CGameCtnDecorationAudio& Audio;
    };
    void Update(const SPlace& place, const GmIso4& location, const GmVec3& velocity, bool isClose, float seconds);

    CPlugAudioEnvironment* GetRoom() const { return m_Room.Get(); }
    float GetEnclosure() const { return m_Enclosure; } // from 0 to 1
    CAirSounds::SHeard GetAir() const;
    size_t GetProbeCount() const { return m_Probes.size(); }
    bool IsHeard() const { return m_Closeness > 0.01f; } // still, after one has left it

    const std::shared_ptr<CAirSounds> AirSounds; // of all that is heard; they end with the last one

private:
    struct SProbe {
        GmVec3 Way;
        float Gain;
    };
    struct SSurroundings {
        u32 Close = 0, Middle = 0, Far = 0;
        float Gain = 1, Enclosure = 0;
    };
    void Restart();
    void Probe(const SPlace& place, const GmIso4& location, float far);
    SSurroundings Sum(float near, float far) const;
    void UpdateRoom(const CGameCtnDecorationAudio& audio);

    CFastRingBuffer<SProbe> m_Probes{ 32 };
    GmVec3 m_Position;
    float m_Closeness = 0, m_Speed = 0, m_Gain = 0, m_Enclosure = 0, m_Underground = 0; // all follow slowly
    float m_Woosh = 0;
    bool m_IsWooshing = false;
    const CMwNodRef<CPlugAudioEnvironment> m_Room = new CPlugAudioEnvironment;
};
