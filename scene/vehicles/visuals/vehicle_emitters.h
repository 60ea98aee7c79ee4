/*
 * Holds the particle emitters of one vehicle and drives them from its visual state. Each slot
 * pairs an emitter model with its emitter, which can be read back by index. Update takes a frame
 * that bundles state, body visual, lighting and time. BreakPane and SplashWater take the state and
 * time directly, so they need no frame, and a pane can break before the first Update.
 */
#pragma once

#include "core/nod_link.h"
#include "plug/vehicle/vehicle_vis_emitter_model.h"
#include "scene/particles/emitter.h"
#include "scene/vehicles/visuals/vehicle_rig.h"

class CSceneMgrParticle;

struct SVehicleEmitterParams {
    u32 DetailLevel = 0;
    bool UsesParticlesForVideos = false;
    GmColor TrailColour{ 1, 0, 0 };
};

// The dust, sparks, exhaust and trails of a vehicle.
class CVehicleEmitters {
public:
    CVehicleEmitters(const CPlugVehicleVisModel& model, const CVehicleRig* rig, const SVehicleEmitterParams& params,
                     CSceneMgrParticle& manager);
    // A copy would share the raw emitter pointers in m_Emitters with the original.
    CVehicleEmitters(const CVehicleEmitters&) = delete;
    ~CVehicleEmitters();

    // Refers to the state and the visual without owning them, so build one for the call and do not
    // store it.
    struct SFrame {
        const SVehicleVisState& State;
        const SHmsDynaVisual* Visual; // null for a vehicle without a body
        GmVec2 Lighting;
        u32 Now;
        bool IsExtrapolated;
    };
    void Update(const SFrame& frame);
    void Stop(const GmIso4& currentLocation); // switches all emitters off
    void BreakPane(u32 pane, const SVehicleVisState& state, const GmVec3& velocity, u32 now);
    void SplashWater(const SVehicleVisState& state, float waterTop, u32 now);
    size_t GetCount() const { return m_Emitters.size(); }
    // The index is not checked and must be below GetCount().
    const SSceneParticleEmitter& GetEmitter(size_t index) const { return *m_Emitters[index].Emitter; }

private:
    struct SEmitter {
        CMwNodRef<CPlugVehicleVisEmitterModel> Model;
        SSceneParticleEmitter* Emitter;
        u32 Exhaust = 0;
    };

    bool IsPossible(const CPlugVehicleVisEmitterModel& model) const;
    GmVec3 GetLightPlaceInVehicle(const SFrame& frame, s32 light) const;
    bool UpdateSparks(const SFrame& frame, SSceneParticleEmitter& emitter) const;
    bool UpdateLightTrail(const SFrame& frame, const SEmitter& slot) const;
    bool UpdateGround(const SFrame& frame, const SEmitter& slot) const;
    // Returns the factor for the BaseRate of the emitter, and nothing if the emitter is off.
    std::optional<float> GetEmissionFactor(const SVehicleVisState& state,
                                           const CPlugVehicleVisEmitterModel& model) const;

    // A reference, so the quality data it is bound to must outlive this object.
    const SPlugVehicleVisQuality& m_Body;
    const CMwNodRef<CPlugVehicleVisModelShared> m_Shared;
    const CVehicleRig* const m_Rig;
    const SVehicleEmitterParams m_Params;
    CMwNodLink<CSceneMgrParticle> m_Manager;
    std::vector<SEmitter> m_Emitters;
    std::vector<CMwNodRef<CPlugParticleEmitterModel>> m_Acquired;
    GmIso4 m_PrevLocation;
    s32 m_Gear = 0;
};
