#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// Particles that a vehicle gives off, where and when: the dust of a wheel, sparks, exhaust, the trail of a light.
class CPlugVehicleVisEmitterModel : public CMwNod {
    MW_CLASS(CPlugVehicleVisEmitterModel, CMwNod)

    // files may hold other values, which count as Ground
    enum EKind : u32 { Ground, Sparks, Off, LightTrail = 4, Exhaust = 10 };

    EKind Kind = Ground;
    std::array<CMwNodRef<CPlugParticleEmitterModel>, 3> ParticleModels; // one for each level of detail
    CMwNodRef<CPlugParticleEmitterModel> VideoParticleModel;
    // An emitter of the kind Ground can be at a wheel or a light, and a LightTrail at a light. `Wheel` and `Light` are
    // their indices; -1: none. With a MaterialGroup other than -1, an emitter at a wheel works only while the wheel
    // touches a surface of this group.
    s32 MaterialGroup = -1, Wheel = -1, Light = -1;
    bool NeedsSkid = false, NeedsForcedSkid = false;

    GmIso4 Location;
    // If AlignToVelocity is set, the emitter of a moving vehicle points along the vehicle's velocity, and is at
    // PositionIfVelocityAligned. Loading usually sets PositionIfVelocityAligned to the position in Location.
    bool AlignToVelocity = false;
    GmVec3 PositionIfVelocityAligned, BoxHalfSize;

    float BaseRate = 1;
    GmVec3 RateFactor;
    float AddsOneToRateInForcedSkid = 0;
    GmVec3 ParticleVelocity, VelocityFactor, ForcedSkidVelocityFactor;

private:
    enum class ELayout { PositionOnly, OneModel, Current };
    void ArchiveSettings(CClassicArchive& archive, ELayout layout);
};
