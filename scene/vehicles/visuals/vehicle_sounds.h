#pragma once

#include "core/nod_link.h"
#include "plug/vehicle/vehicle_vis_model.h"
#include "scene/vehicles/visuals/vehicle_impacts.h"

#include <optional>

class CSceneSoundManager;

struct SVehicleSoundParams {
    float Priority = 1;
    bool UsesLowQuality = false;
    bool IsBasic = false; // the vehicle lacks some sounds, such as those of its brakes and gears
    float EngineVolume = 1;
    // The id that all sounds of a vehicle share. If it is the AudioGroupIdOfInterrest of a listener, the sounds can
    // have another volume than those of other vehicles. -1: a CSceneVehicleCar gets a new id when it enters a scene.
    u32 AudioGroupId = 0xFFFFFFFF;
};

// All sounds of a vehicle.
class CVehicleSounds {
public:
    CVehicleSounds(const CPlugVehicleVisModel& model, const SVehicleSoundParams& params, CSceneSoundManager& manager);
    CVehicleSounds(const CVehicleSounds&) = delete;
    ~CVehicleSounds();

    // What Update needs to know in each frame. If HasRecentState is false, the engine is silent.
    struct SFrame {
        const SVehicleVisState& State;
        const CPlugVehiclePhyModel* PhyModel;
        CSceneMobil& Mobil;
        u32 Now;
        float Period;
        bool HasRecentState, IsExtrapolated;
    };
    void Update(const SFrame& frame, CVehicleImpacts& impacts);
    void Stop();
    void Reset(); // stops all sounds, and forgets the gear and the braking of the last frame
    void PlayHorn();
    void PlayTurbo() { Play(CPlugVehicleVisModel::kTurbo); }
    CSceneSoundSource* GetSource(u32 sound) const;

private:
    // The impacts of an axle have a source of their own, because its tyres go on rolling.
    enum : u32 { kRearImpact = CPlugVehicleVisModel::kSoundCount, kFrontImpact, kSourceCount };
    const CPlugLocatedSound* FindSound(u32 source) const;
    void Play(u32 sound);
    void SetLooping(u32 sound, bool isOn);
    void UpdateWheels(const SFrame& frame, u8 wheelMaterial);
    void UpdateEngine(const SFrame& frame);
    void UpdateOneShots(const SVehicleVisState& state);
    void UpdateImpacts(const SFrame& frame, CVehicleImpacts& impacts);

    const CPlugVehicleVisModel& m_Model;
    const SVehicleSoundParams m_Params;
    CMwNodLink<CSceneSoundManager> m_Manager;
    std::array<CMwNodRef<CSceneSoundSource>, kSourceCount> m_Sources;
    float m_EngineVolume = 0;
    s32 m_LastGear = -1;
    bool m_WasRoaring = false, m_WasBraking = false;
    u32 m_HandledImpactsTime = 0;
    std::optional<u32> m_BodyImpactTime;
};
