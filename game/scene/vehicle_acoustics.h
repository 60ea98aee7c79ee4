#pragma once

#include "core/gm/gm.h"
#include "core/ring_buffer.h"
#include "game/scene/air_sounds.h"
#include "plug/sound/audio_environment.h"

class CGameCtnDecorationAudio;
class CHmsCollZone;
class CMapGrid;

// Returns how far a place of the map is under ground, from 0 to 1. It is 0 unless most of the surroundings are under
// ground.
float EstimateUndergroundRatio(const CMapGrid& grid, const GmVec3& position);
// Computes how far a place is under ground, from 0 to 1. The arguments are the total weight of the samples under
// ground, and that of all samples.
float ComputeUndergroundRatio(float underground, float all);

// How a vehicle sounds in its surroundings. In each frame a few rays look for what is around the vehicle. These rays
// and those of earlier frames tell how enclosed the vehicle is.
class CVehicleAcoustics {
public:
    explicit CVehicleAcoustics(std::shared_ptr<CAirSounds> airSounds = {}) : AirSounds(std::move(airSounds)) {}

    struct SPlace {
        const CMapGrid& Grid;
        const CHmsCollZone& Zone;
        const CGameCtnDecorationAudio& Audio;
    };
    void Update(const SPlace& place, const GmIso4& location, const GmVec3& velocity, bool isFollowed, float seconds);

    CPlugAudioEnvironment* GetRoom() const { return m_Room.Get(); }
    float GetEnclosure() const { return m_Enclosure; } // from 0 to 1
    CAirSounds::SHeard GetAir() const;
    size_t GetKeptProbeCount() const { return m_Probes.size(); }
    bool IsHeard() const { return m_Audibility > 0.01f; } // also for a while after the camera has left the vehicle

    // `AirSounds` is shared by all vehicles that are heard, and deleted with the last of them
    const std::shared_ptr<CAirSounds> AirSounds;

private:
    struct SProbe {
        GmVec3 ToHit;
        float Gain;
    };
    struct SSurroundings {
        u32 Close = 0, Middle = 0, Far = 0;
        float Gain = 1, Enclosure = 0;
    };
    void Restart();
    void SendProbes(const SPlace& place, const GmIso4& location, float far);
    SSurroundings Sum(float near, float far) const;
    void UpdateRoom(const CGameCtnDecorationAudio& audio);

    CFastRingBuffer<SProbe> m_Probes{ 32 };
    GmVec3 m_Position;
    // all these values but m_Underground change gradually
    float m_Audibility = 0, m_WeightedSpeed = 0, m_Gain = 0, m_Enclosure = 0, m_Underground = 0;
    float m_Woosh = 0;
    bool m_IsWooshing = false;
    const CMwNodRef<CPlugAudioEnvironment> m_Room = new CPlugAudioEnvironment;
};
