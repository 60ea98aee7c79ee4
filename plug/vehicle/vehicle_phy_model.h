#pragma once

#include "core/gm/gm_rigid_body.h"
#include "core/id.h"
#include "core/nod.h"
#include "plug/physics/gm_surf_compound.h"
#include "plug/physics/surface_id.h"

#include <array>

// A wheel. `Center` and `GroundPoint` are in the vehicle's frame. Files hold only the first three fields.
struct SPlugVehicleWheel {
    static constexpr s32 kNoPart = -1;

    CMwId WheelSurfaceTreeId; // the solid's tree whose shape is this wheel
    bool WheelIsDriving = false, WheelIsSteering = false;
    float Radius = 0, HalfWidth = 0;
    GmVec3 Center, GroundPoint;
    s32 SurfacePartIndex = kNoPart;

    void Archive(CClassicArchive& archive);
};

// A vehicle as the simulation knows it: wheels, the shape that it collides with, materials and tunings.
class CPlugVehiclePhyModel : public CMwNod {
    MW_CLASS(CPlugVehiclePhyModel, CMwNod)

    static constexpr u32 kNoWheel = 0xFFFFFFFF;

    void OnCreate() override; // gives a new model one material for all surfaces
    void OnArchiveRead() override { UpdateCache(); }

    // Call this after a change of the solid, the wheels, their layout or the selected tuning's TireMaterial. The solid
    // itself stays as it is.
    void UpdateCache();
    static constexpr u32 kSimplifiedWheelCount = 4;
    void SetSimplifiedWheels();
    void RebuildMaterialIndex();

    const CPlugVehicleCarPhyTuning* GetCarTuning() const; // null unless the selected tuning is one for cars
    u32 GetWheelCount() const { return u32(Wheels.size()); }
    bool IsWheelDriving(u32 wheel) const;
    bool IsWheelSteering(u32 wheel) const { return Wheels[wheel].WheelIsSteering; }
    u32 CountDrivingWheels() const;

    u32 GetMaterialCount() const;
    // The material of a surface, or the first material if the surface has none of its own. Null without materials.
    const CPlugVehicleMaterial* GetMaterial(u32 surfaceId) const;

    std::vector<SPlugVehicleWheel> Wheels;
    GmBoxAligned BBox;

    // Collisions of traffic. Only CollisionVsBBox and the two lowest speeds (...MinRelVelToPhysicallize) have an
    // effect.
    GmBoxAligned CollisionVsBBox{ { 0, 0.6f, 0.1f }, { 1, 0.6f, 2.1f } };
    float PlayerAgstTrafficMinRelVelToPhysicallize = 40, TrafficAgstTrafficMinRelVelToPhysicallize = 0;
    bool DoCreateForcesInCollisionResponse = true;
    bool UsePenetration_InSpringCompute = true;
    float SmallCollisionSpringStiffness = 600, BigCollisionSpringStiffness = 1000;
    bool UseRelVel_InSpringCompute = false;
    float ImpactRelVelDtCoeff = 5000;
    bool DoLimitPenetration = true;
    float PenetrationDepthMax = 0.05f;
    bool DoRestituteMTV = false; // not saved in files
    bool DoApplyFriction = false;
    float FrictionCoeff = 0.4f;

    // Measures for the first four wheels, if m_UseSimplifiedCarModel is set: front left and right, then back right and
    // left. The other wheels take their measures from their shapes in the solid.
    bool m_UseSimplifiedCarModel = true;
    float GroundY = 0, OffsetX = 0;
    float FrontWheelX = 1, FrontWheelZ = 1, FrontWheelRadius = 0.5f, FrontWheelHalfWidth = 0.5f;
    float BackWheelX = 1, BackWheelZ = -1, BackWheelRadius = 0.5f, BackWheelHalfWidth = 0.5f;

    CMwNodRef<CMwRefBuffer> Materials;
    CMwNodRef<CPlugVehiclePhyTunings> Tunings;
    CMwNodRef<CPlugSolid> SurfSolid;

    // Computed from the other fields.
    std::array<u32, kSurfaceNames.size()> MaterialIndexBySurfaceId{};
    std::shared_ptr<GmSurfCompoundInstance> Surface; // null when the solid has nothing to collide with
    std::vector<u32> WheelOfSurfacePart;             // kNoWheel for parts of the body

private:
    const CPlugVehicleMaterial* MaterialAt(u32 index) const;
    u32 FindWheel(CMwId treeId) const;
    void ArchiveCollisionSettings(CClassicArchive& archive);
};

// Computes the rigid body of a car. A mass or size in `tuning` that is not above 0 is replaced by the default, with a
// line in the log.
GmRigidBodyParams ComputeCarRigidBody(const CPlugVehiclePhyModel& model, const CPlugVehicleCarPhyTuning& tuning);
