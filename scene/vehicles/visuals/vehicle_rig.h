#pragma once

#include "hms/solid_vis_cst.h"
#include "plug/anim/skel.h"
#include "plug/vehicle/vehicle_phy_model.h"
#include "plug/vehicle/vehicle_vis_model.h"
#include "scene/vehicles/visuals/vehicle_vis_state.h"

// Knows what the joints and lights of a vehicle's body stand for, and sets them as the state of the vehicle says. What
// the body lacks is left out.
class CVehicleRig {
public:
    // `model` must outlive the rig. `phyModel` need not, and may be null. `visual` is an instance of the body of
    // `model`.
    CVehicleRig(const CPlugVehicleVisModel& model, const CPlugVehiclePhyModel* phyModel, u32 detailLevel,
                const SHmsDynaVisual& visual);

    void Pose(const SVehicleVisState& state, SHmsDynaVisual& visual) const;
    void UpdateLights(const SVehicleVisState& state, bool isDisplayed, float dt, SHmsDynaVisual& visual);
    void UpdateLampsAndDirt(const SVehicleVisState& state, CHmsSolidVisCst_SkCar& body) const;

    // Parts and places, in the space of the vehicle.
    bool HasPart(u32 part) const { return m_Parts[part] != kNoJoint; }
    // returns the place of a part on its hinge
    GmIso4 GetPartPlaceInVehicle(u32 part, const SVehicleVisState& state) const;
    bool HasPane(u32 pane) const { return m_Panes[pane].Joint != kNoJoint; }
    GmIso4 GetPanePlaceInVehicle(u32 pane, const SVehicleVisState& state) const;
    // Returns how the pane has moved and turned from the place that it has in the mesh.
    GmIso4 GetPaneMovementFromRest(u32 pane, const SVehicleVisState& state) const;
    GmVec3 GetWheelBottomInVehicle(u32 wheel, const SVehicleVisState& state) const;
    bool HasLight(s32 light) const { return light >= 0 && size_t(light) < m_Lights.size(); }
    // `light` is the number of the light in the model's list.
    GmVec3 GetLightPlaceInVehicle(s32 light, const SHmsDynaVisual& visual) const;
    float GetWheelRadius(u32 wheel) const { return m_Wheels[wheel].Radius; }

private:
    struct SWheel {
        u16 Joint = kNoJoint, SuspendedJoint = kNoJoint, SteeredJoint = kNoJoint;
        s32 Projector = -1;
        bool IsSteerable = false;
        float Radius = 0;
    };
    struct SDamper {
        u16 Joint, Top, Bottom;
        GmVec3 TopPoint, BottomPoint; // the ends of the damper, in the spaces of the joints Top and Bottom
        float RestLength;
        bool Stretches, Spins;
        u32 Wheel;
    };
    struct SPane {
        u16 Joint = kNoJoint, Owner = kNoJoint;
    };
    struct SLight {
        s32 LightRecord; // index in the LightRecords of the car; -1: the car has no such light
        bool IsRear;
        GmVec3 Place; // the light's place on the body, if LightRecord is -1
    };

    u16 FindJoint(CMwId name) const;
    static s32 FindLightRecord(CMwId name, const SHmsDynaVisual& visual);
    void AddDamper(const SPlugVehicleRigNames::SDamper& damper);
    void PoseParts(const SVehicleVisState& state, SHmsDynaVisual& visual) const;
    void PoseWheels(const SVehicleVisState& state, SHmsDynaVisual& visual) const;
    void PoseDampers(const SVehicleVisState& state, SHmsDynaVisual& visual) const;

    const SPlugVehicleVisQuality& m_Body;
    const CMwNodRef<CPlugVehicleVisModelShared> m_Shared;
    const CMwNodRef<CPlugSkel> m_Skel;
    const bool m_HidesLostParts;
    u16 m_PilotHead = kNoJoint;
    s32 m_MainLight = -1;
    std::array<SWheel, 4> m_Wheels;
    std::array<u16, kVehiclePartCount> m_Parts;
    std::array<SPane, SVehicleVisState::kPaneCount> m_Panes;
    std::vector<SDamper> m_Dampers;
    std::vector<SLight> m_Lights;
    float m_BrakeLevel = 0;
};
