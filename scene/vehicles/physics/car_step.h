#pragma once

#include "hms/physics/contact_response.h"
#include "scene/vehicles/physics/vehicle_car_phy.h"

// One sub-step of a car, and the state in which it began. Vectors are in the car's own space.
struct SCarPhyStep {
    CSceneVehicleCarPhy& Car;
    s64 NowNs;
    s64 TimeMs; // the time of the step to which this sub-step belongs
    float Dt;
    GmVec3 Gravity, Velocity, AngularVelocity;
};

// The steps of the gameplay models, and the contacts of "07". StepModel01 also runs "02" and "03".
void StepModel01(const SCarPhyStep& step);
void StepModel04(const SCarPhyStep& step);
void StepModel05(const SCarPhyStep& step);
void StepModel06(const SCarPhyStep& step);
void StepModel07(const SCarPhyStep& step);
void OnBodyContact07(CSceneVehicleCarPhy& car, s64 nowNs, SHmsCollContactInfo& contact, SCarPhyWheel* wheel);

// Returns the impulse along `normal` for a body that meets something. `arm` leads from the body's centre of mass to the
// point of contact. `velocity` is the velocity of the body at this point, relative to what the body meets.
GmVec3 ComputeContactImpulse(const SHmsDynaParams& body, float restitution, const GmVec3& velocity,
                             const GmVec3& normal, const GmVec3& arm, float rotationCoef = 1);

// Returns a share that rises from 0 at `low` to 1 at `high`. If `low` equals `high`, the share jumps from 0 to 1.
inline float Ramp(float x, float low, float high)
{
    if (!(x >= low)) return 0;
    return x >= high ? 1 : (x - low) / (high - low);
}
inline float NonZeroSignOf(float x) { return std::signbit(x) ? -1.f : 1.f; }
// Whether the driver steers into a turn about the y axis, or against it. A positive `steer` turns the car at a negative
// `rate`.
inline bool SteersInto(float steer, float rate) { return (steer > 1e-5f && rate < 0) || (steer < -1e-5f && rate > 0); }
inline bool SteersAgainst(float steer, float rate) { return SteersInto(-steer, rate); }
inline GmVec3 NormalizedOr(GmVec3 v, const GmVec3& otherwise) { return v.Normalize() ? v : otherwise; }
