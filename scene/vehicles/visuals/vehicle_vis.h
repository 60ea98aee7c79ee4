#pragma once

#include "hms/physics/vehicle_state_track.h"
#include "scene/objects/mobil.h"
#include "scene/vehicles/physics/vehicle_car_phy.h"
#include "scene/vehicles/visuals/car_samples.h"
#include "scene/vehicles/visuals/vehicle_emitters.h"
#include "scene/vehicles/visuals/vehicle_impacts.h"
#include "scene/vehicles/visuals/vehicle_parts.h"
#include "scene/vehicles/visuals/vehicle_sounds.h"
#include "scene/vehicles/visuals/vehicle_vis_model_handle.h"
#include "scene/vis_item_flags.h"

class CSceneMgrVehicleVis;
struct SHmsDynaInstance;
struct SSceneFlockEmitter;

struct SVehicleVisParams {
    // The level of detail, from 0 to 2, which has the most details. At level 0, the vehicle is shown with all doors,
    // panes and other parts, even if they have broken or come off.
    u32 DetailLevel = 0;
    bool LightsOn = false;
    bool UsesParticlesForVideos = false;
    GmColor TrailColour{ 1, 0, 0 };
    SVehicleSoundParams Sound;
};

struct SVehicleVisDesc {
    const SVehicleVisParams& Params;
    CSceneVehicleVisModelHandle* Handle; // null: the vehicle cannot be seen or heard
    CPlugVehiclePhyModel* PhyModel;
    CSceneVehicleCarPhy* CarPhy; // null if the vehicle is not simulated
    CSceneMobil::EControl Control;
    CSceneMobil& Mobil;
    GmIso4 Location;
};

// How a vehicle shows in a scene. Physics, recordings or other players give its states. The vehicle's body, lights,
// particles and sounds follow from these states in each frame.
class SVehicleVis final : public CVehiclePhyWatcher {
public:
    // The samples that show a vehicle without physics. Times are in milliseconds.
    struct SSampler {
        static constexpr u32 kNone = 0xFFFFFFFF;
        struct SPlace {
            GmIso4 Location;
            GmVec3 Velocity;
        };

        u32 Times[2] = { 0, kNone }; // kNone: there is only one sample
        SPlace Places[2];
        float BlendFactor = -1; // where the frame is between the two samples, 0 to 1; -1: there is only one sample
        SVehicleStateTrack ReceivedStates;
    };
    struct SDisplay : SSceneVisItemFlags {
        SDisplay() { HasFakeShadow = HasShadow = true; }
        bool IsActive() const { return IsVisible || HasFakeShadow || HasShadow; }
        bool HasSounds = true;
    };

    SVehicleVis(CSceneMgrVehicleVis& manager, const SVehicleVisDesc& desc);
    ~SVehicleVis();

    void Reset(bool isFull); // `isFull`: repairs the vehicle, too
    void SetLocation(const GmIso4& location);
    void SetCarPhy(CSceneVehicleCarPhy* car); // null: the vehicle is no longer simulated
    void FillFromPhysics(u32 now, float dt);
    void Update(u32 now, float dt);
    void ApplyDisplayToItem() const;
    void RemovePartBodies(CHmsCollZone* collZone, CHmsDynaZone* dynaZone);

    // Samples of a recording.
    bool WriteSample(CClassicBufferMemory& buffer, ECarSampleFormat format);
    bool ReadSamples(const CSceneMobil::SSample& first, const CSceneMobil::SSample* second, u64 nowNs, u32 version);
    bool HasMovedSinceSample() const;

    void RequestHorn();
    void OnContact(const SHmsCollContactInfo& contact, s32 wheel) override;
    void OnWaterBounce(const GmVec3& worldVelocity) override;
    void OnTurbo() override { QueueEvent(EEvent::Turbo); }
    void OnPhyGone() override { CarPhy = nullptr; }

    const CVehicleRig* GetRig() const { return m_Rig ? &*m_Rig : nullptr; }
    const CVehicleSounds* GetSounds() const { return m_Sounds ? &*m_Sounds : nullptr; }
    const CVehicleEmitters* GetEmitters() const { return m_Emitters ? &*m_Emitters : nullptr; }
    SHmsDynaInstance* GetBody() const;
    const SPlugVehicleVisQuality* GetModelBody() const { return m_Model ? &m_Model->InstanceQuality : nullptr; }

    SVehicleVisState PrevState, NextState, CurState;
    std::unique_ptr<SSampler> Sampler;
    SDisplay Display;
    bool IsDisplayed = true;
    bool NoDamage = false; // shows no damage, whatever its recording tells
    CSceneVehicleCarPhy* CarPhy = nullptr;
    u32 LiveIndex = 0;
    SVehicleVis** Slot = nullptr; // the owner's pointer to this object; it becomes null when this object is destroyed

    // The player's settings say whether horns are unlimited. The server can turn horns off.
    static inline bool s_IsHornUnlimited = true, s_AreHornsOff = false;

private:
    enum class EEvent : u8 { PaneBreaks, Horn, Turbo, WaterSplash };
    struct SEvent {
        EEvent Kind;
        u8 Pane;
    };

    void CreateBodyAndEffects(const GmIso4& location);
    void AddDirtFromGround(const CPlugVehicleVisModelShared& shared, float dt);
    void UpdateBody(SHmsDynaInstance& body, float dt);
    void UpdateEmitters(const SHmsDynaInstance* body, u32 now);
    void QueueEvent(EEvent kind, u32 pane = 0);
    void QueueBrokenPanes(const SVehicleVisState& before, const SVehicleVisState& after);
    void PlayFrameEvents(u32 now);
    void PlayPaneBreak(u32 pane, u32 now);
    // An invisible vehicle that follows samples ignores the horn and the impacts of its recording.
    bool IsSampledButInvisible() const { return Sampler && !Display.IsVisible; }
    void NoteTeleport(const GmIso4& location);
    void ApplySample(const SCarSample& sample, const SSampler::SPlace& place, bool hasEvents, SVehicleVisState* state);
    void AddRecordedImpacts(const std::array<u8, 3>& levels, const std::array<u8, 2>& materials);
    SCarRpmRange GetRpmRange() const;
    void RefillHorn(u32 now);

    void ComputeCurrentState(u32 now);
    SVehicleVisState Blend(float t, u32 spanMs) const;
    void ExtrapolatePlace(u32 now);
    void TurnWheels(float dt);
    void ProbeWater();

    CSceneMgrVehicleVis& m_Manager;
    const CMwNodRef<CSceneVehicleVisModelHandle> m_Handle;
    const CPlugVehicleVisModel* const m_Model; // null if m_Handle is null
    const SVehicleVisParams m_Params;
    const CMwNodRef<CPlugVehiclePhyModel> m_PhyModel;
    CSceneMobil& m_Mobil;
    const bool m_IsExtrapolated;

    CMwNodLink<CHmsMgrVisDyna> m_VisDyna;
    u32 m_Body = kNoPlace;
    std::optional<CVehicleRig> m_Rig;
    std::optional<CVehicleParts> m_Parts;
    std::optional<CVehicleSounds> m_Sounds;
    std::optional<CVehicleEmitters> m_Emitters;
    CVehicleImpacts m_Impacts;
    CMwNodLink<CSceneMgrFlock> m_Flocks;
    const SSceneFlockEmitter* m_Repulsor = nullptr; // makes birds flee the vehicle

    float m_Throttle = 0;
    u32 m_HornCount = 1, m_WaterBounceCount = 1;
    static constexpr u32 kMaxHornCredits = 3;
    u32 m_HornCredits = kMaxHornCredits, m_NextHornCredit = 0;
    std::optional<u8> m_LastShownTeleportCount;
    std::vector<SEvent> m_FrameEvents; // events since the last Update; the next one shows them and plays their sounds
    SCarSampleEvents m_SampleEvents;
    u32 m_SampledImpulseCount = 0;
    std::optional<u32> m_LastHornCount, m_LastImpulseCount;
    std::optional<u32> m_NextTeleportTime; // if the vehicle jumps to its next sample: the time of this sample
    GmIso4 m_SampledLocation;
    GmVec3 m_SentVelocity; // the velocity in the last message, if the car is that of another player
};
