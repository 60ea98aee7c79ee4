#pragma once

#include "scene/manager.h"
#include "scene/vehicles/visuals/vehicle_vis.h"

enum class EVehicleReplayBlend : u32 { BlendTime, BlendConstant };
template <>
inline constexpr SMwEnum EnumOf<EVehicleReplayBlend> = { "EReplayStateType::", { "BlendTime", "BlendConstant" } };
enum class EVehicleExtrapolation : u32 { None, Basic, Continuous1, Continuous2, PHBDR, PHBInterpolation };
template <>
inline constexpr SMwEnum EnumOf<EVehicleExtrapolation> = {
    "EExtrapolation::", { "None", "Basic", "Continuous1", "Continuous2", "PHBDR", "PHBInterpolation" }
};

// Shows the cars of a scene, also those of the traffic.
class CSceneMgrVehicleVis : public CSceneManager {
    MW_CLASS(CSceneMgrVehicleVis, CSceneManager)

    ~CSceneMgrVehicleVis() override;
    void UpdateSim() override;
    void UpdateVis() override;
    void Detach() override;

    SVehicleVis* AddVehicle(const SVehicleVisDesc& desc);
    void RemoveVehicle(SVehicleVis*& vehicle); // the last vehicle of the list takes the place of the removed one
    std::span<const std::unique_ptr<SVehicleVis>> GetVehicles() const { return m_Vehicles; }

    void UpdateFromPhysics(u32 now, float dt); // CScenePhy calls this after each step
    void Update(u32 now, float dt);

    // AddModelHandle keeps a model in the scene until RemoveModelHandle, so that it is there before the first vehicle
    // that shows it.
    void AddModelHandle(const CSceneVehicleVisModelHandle& handle);
    void RemoveModelHandle(const CSceneVehicleVisModelHandle& handle);

    CHmsMgrVisDyna* GetVisDyna() const;
    CHmsCollZone* GetCollZone() const { return m_CollZone.Get(); }
    CHmsDynaZone* GetDynaZone() const { return m_DynaZone.Get(); }

    bool IsUpdateAsync = true;
    SVehiclePartSettings Parts;

    static inline EVehicleReplayBlend s_ReplayStateType = EVehicleReplayBlend::BlendTime;
    static inline float s_ReplayBlendVal = 0;
    static inline EVehicleExtrapolation s_Extrapolation = EVehicleExtrapolation::PHBInterpolation;
    static inline s32 s_BlendExtrapolateMs_Test = 100;
    static inline bool s_HermiteInterp = true;

private:
    void AdoptPhysicsZones(); // sets m_CollZone and m_DynaZone to the zones of the scene's physics
    void OnZoneEnds(CMwNod*);

    CMwNodWatch<CHmsCollZone> m_CollZone{ MwBind<&CSceneMgrVehicleVis::OnZoneEnds, CMwNod*>(*this) };
    CMwNodWatch<CHmsDynaZone> m_DynaZone{ MwBind<&CSceneMgrVehicleVis::OnZoneEnds, CMwNod*>(*this) };
    std::vector<std::unique_ptr<SVehicleVis>> m_Vehicles;
};
