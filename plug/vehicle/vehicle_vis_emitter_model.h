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
    // An emitter of the kind Ground is at this wheel or light, a LightTrail at this light; -1: at none. A wheel must
    // touch ground of this material group; -1: it need not.
    s32 MaterialGroup = -1, Wheel = -1, Light = -1;
    bool NeedsSkid = false, NeedsForcedSkid = false;

    GmIso4 Location;
    // With AlignToVelocity, the emitter of a moving vehicle points along the vehicle's velocity and is at Offset, which
    // loading usually takes from Location.
    bool AlignToVelocity = false;
    GmVec3 PositionIfAligned, BoxHalfSize;

    float BaseRate = 1;
    GmVec3 RateFactor;
    float AddsRateInForcedSkid = 0;
    GmVec3 ParticleVelocity, VelocityFactor, ForcedSkidVelocityFactor;

private:
    enum class ELayout { PositionOnly, OneModel, Current };
    void ArchiveSettings(CClassicArchive& archive, ELayout layout);
};
