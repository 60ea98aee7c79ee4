// Computes where a bullet is at a time by a formula, without steps.
#include "plug/weapon/bullet_model.h"

namespace {

// Returns how far a start velocity of 1 carries a bullet. The result is also the speed that an acceleration of 1 gives
// a bullet. Without drag, the result is `time`.
double SlowedTime(double drag, double time) { return drag == 0 ? time : -std::expm1(-drag * time) / drag; }

// Returns how far an acceleration of 1 carries a bullet. With little drag, `time` and SlowedTime are so nearly equal
// that their difference is inexact even in double precision. The first terms of a power series are used instead.
double SlowedFall(double drag, double time)
{
    if (std::fabs(drag * time) < 1e-4) return time * time / 2 * (1 - drag * time / 3);
    return (time - SlowedTime(drag, time)) / drag;
}

} // namespace

GmVec3 GetBulletPosition(const GmVec3& start, const GmVec3& startVelocity, const GmVec3& acceleration, float drag,
                         float time)
{
    return start + acceleration * float(SlowedFall(drag, time)) + startVelocity * float(SlowedTime(drag, time));
}

GmVec3 GetBulletVelocity(const GmVec3& startVelocity, const GmVec3& acceleration, float drag, float time)
{
    return startVelocity * float(std::exp(-double(drag) * time)) + acceleration * float(SlowedTime(drag, time));
}

CPlugBulletModel::SFlightState CPlugBulletModel::GetLocationAtTime(bool isFixed, const GmVec3& start,
                                                                   const GmVec3& startVelocity, float time,
                                                                   float timeFactor) const
{
    if (isFixed) return { { GmMat3().SetFromDir(startVelocity), start }, {} };

    const float turnTime = TrajectoryUTurnDistance / Speed;
    if (TrajectoryUTurnDistance > 0 && time > turnTime) time = std::max(2 * turnTime - time, 0.f);
    time *= timeFactor;

    const GmVec3 gravity{ 0, -Mass, 0 };
    SFlightState state;
    state.Location.Transl = GetBulletPosition(start, startVelocity, gravity, FluidFriction, time);
    state.Velocity = GetBulletVelocity(startVelocity, gravity, FluidFriction, time) * (1 / timeFactor);
    if (SquaredLength(state.Velocity) > 1e-10f) state.Location.SetFromDir(state.Velocity);
    return state;
}
