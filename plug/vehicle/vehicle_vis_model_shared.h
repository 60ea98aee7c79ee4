#pragma once

#include "core/gm/gm.h"
#include "curve/keys.h"

#include <array>

// How a door, the hood or the trunk swings on its hinge and flies off. Angles are in radians.
struct SPlugVehiclePartMotion {
    CMwId PartName;
    GmVec3 Axis, Dir;
    GmVec3 ExpulsionVel;
    float ExpulsionAngularVel = 0;
    float MinAngle = 0, MinAngleRebound = 0;
    float MaxAngle = 0, MaxAngleRebound = 0;
    float RotationFriction = 0.3f;
    float AngularVelCoef = 1, LinearVelCoef = 0.01f, GravityCoef = 1;
};
enum EVehiclePart : u32 { kVehicleLDoor, kVehicleRDoor, kVehicleHood, kVehicleTrunk, kVehiclePartCount };

// The materials, lights and shadows that a car's body is dressed with.
struct SPlugVehicleLook {
    CMwNodRef<CPlugMaterial> MaterialSkin, MaterialGlass, MaterialDetails, MaterialPilot;
    CMwNodRef<CPlugMaterial> MaterialWheels, MaterialLightRear, MaterialBrakeDisc, MaterialGhost;
    CMwNodRef<CPlugLight> LightFront, LightFrontSmall, LightRear;
    CMwNodRef<CPlugLight> ProjShadow, ProjWheelShadow, ProjFront;
    float FakeShadBottom = -0.1f, FakeShadTop = 0.1f;
};

// What the joints and lights of a car's body stand for, at one level of detail.
struct SPlugVehicleRigNames {
    static constexpr u32 kNoWheel = 0xFFFFFFFF;

    struct SWheel {
        CMwId WheelJoint, SuspendedJoint, SteeredJoint, Projector, UnusedId;
        u32 PhysicsWheel = kNoWheel;
        bool IsSteerable = true;
    };
    struct SDamper {
        bool Stretches = false, Spins = false;
        u32 Wheel = kNoWheel;
        CMwId TopJoint, BottomJoint, DamperJoint;
    };
    struct SLight {
        CMwId Light;
        bool IsRear = false;
    };

    u32 DetailLevel = 0;
    CMwId MainLight, PilotHeadJoint, UnusedId;
    std::vector<SWheel> Wheels;
    std::vector<SDamper> Dampers;
    std::vector<SLight> Lights;
};

// What all cars of a kind share in how they look and sound, whatever skin they wear.
class CPlugVehicleVisModelShared : public CMwNod {
    MW_CLASS(CPlugVehicleVisModelShared, CMwNod)

    static constexpr u32 kDamageZoneCount = 9; // the last zone is the top of the body

    CPlugVehicleVisModelShared();
    void OnArchiveRead() override; // sets `Stretches` for the dampers of the suspensions, whatever the file says

    u32 FindEntryIndex(u32 detailLevel) const; // returns 0 if no entry has this level, even if the list is empty
    void UpdateDamageTables();

    float PilotHeadImpulseInMax = 10, PilotHeadImpulseOutMax = 15;
    float PilotHeadNormAngleMax = 1, PilotHeadNormAngleKi = 150, PilotHeadNormAngleKa = 8;

    float SoundEngineVolume = 1, SoundImpactVolume = 1, SoundSkidConcreteVolume = 1, SoundSkidSandVolume = 1;
    float SoundWheelImpact_Hard_Threshold = 20, SoundWheelImpact_Soft_Threshold = 5;
    float SoundBodyImpact_Hard_Threshold = 20, SoundBodyImpact_Soft_Threshold = 5;

    float DamageRelSpeedThreshold_Base = 15, DamageRelSpeedCoef_Base = 0.05f;
    float DamageRelSpeedThreshold_Top = 1, DamageRelSpeedCoef_Top = 0.05f;
    // For each damage zone, the speed above which a hit causes damage, and the factor that turns the speed of a hit
    // into damage. UpdateDamageTables copies both from the four values above: those with Top are for the car's top.
    std::array<float, kDamageZoneCount> DamageRelSpeedThresholds, DamageRelSpeedCoefs;
    float DamageWheelTwistAngleDeg = 1, DamageBodyTwistAngleDeg = 4;

    float ILightSelfIllum = 2, ILightRear = 1, ILightRearBrake = 20, ILightFront = 200;

    CCurveRef BrakeHeatSpeedFromFBrake = MakeCurve({ { 0, 0 }, { 20, 1 } });
    float BrakeCoolingSpeed = -0.3f;
    CCurveRef WaterSplashFromSpeed = MakeCurve({ { 0, 0 }, { 30, 0 }, { 100, 1 } });
    CCurveRef DirtSpeedFromVehicleSpeed = MakeCurve({ { 0, 0 }, { 30, 0.1f }, { 100, 0.3f } });
    CMwNodRef<CFuncNoise> JitterFunc;
    CCurveRef JitterDistFromSpeed = MakeCurve({ { 0, 0 } });
    CMwNodRef<CPlugParticleEmitterModel> ExplosionEmitterModel, GlassSmashParticleModel, WaterSplashParticleModel;

    SPlugVehicleLook Look;
    SPlugVehiclePartMotion PartMotions[kVehiclePartCount];
    std::vector<SPlugVehicleRigNames> SharedEntries;
    CFastBuffer<CMwNodRef<CPlugVehicleMaterialGroup>> MaterialGroups;
    CFastBuffer<CMwNodRef<CMwNod>> EmitterModels; // objects other than CPlugVehicleVisEmitterModel are skipped
};
