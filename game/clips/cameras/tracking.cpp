/*
 * Turns a camera smoothly towards a moving target. Each tracking step records the target's place,
 * may replace it by a prediction from a curve through earlier places, and converts the direction
 * to yaw and pitch. Held angles ignore small changes while the view rests, and springs pull the
 * actual angles towards the held ones. The plain spring and the zoom formula serve callers that
 * follow a distance or a field of view. Steps should be short and in order of time, after a
 * restart that sets the first angles.
 */
#include "game/clips/cameras/tracking.h"

#include "core/gm/gm_real.h"
#include "plug/anim/anim_pose.h"

#include <algorithm>

static constexpr float kDegree = kPi / 180;

void SSpringState::Step(const SSpringParams& spring, float target, float seconds)
{
    Value += Velocity * seconds;
    // Uses the value just moved, not the old one; this order keeps the spring steadier than
    // computing both from the old state.
    Velocity += seconds * ((target - Value) * spring.Stiffness - spring.Damping * Velocity) / spring.Mass;
}

void SSpringState::StepAngle(const SSpringParams& spring, float target, float seconds)
{
    Value = WrapAngle(Value + Velocity * seconds);
    // Wrapping the difference makes the spring turn the short way: from 3 to -3 it is pulled by
    // about 0.28, not by -6.
    const float pull = WrapAngle(target - Value) * spring.Stiffness - spring.Damping * Velocity;
    Velocity = std::clamp(Velocity + seconds * pull / spring.Mass, -spring.MaxSpeed, spring.MaxSpeed);
}

float SAutoZoomParams::GetFov(float distance) const
{
    // At a distance of 20 this is 45 degrees, and less farther away.
    const float fov = std::atan(20 / ClampReal(distance, MinDist, MaxDist)) / kDegree;
    return ClampReal(fov, MinFov, MaxFov);
}

float WeightedQuadFit(float x, std::span<const float> xs, std::span<const float> ys)
{
    if (xs.empty()) return 0;
    // Measures all points from the middle between the first and the last one, because sums of smaller numbers are more
    // exact.
    const double centerX = (double(xs.front()) + xs.back()) / 2, centerY = (double(ys.front()) + ys.back()) / 2;
    const double u = x - centerX;
    // Two points do not determine a parabola, so they get a straight line.
    if (xs.size() == 2 && xs[0] != xs[1]) return float(ys[0] + (ys[1] - ys[0]) * (x - xs[0]) / (xs[1] - xs[0]));
    double s[5] = {}, t[3] = {};
    for (size_t i = 0; i < xs.size(); ++i) {
        const double v = xs[i] - centerX, w = ys[i] - centerY;
        // Points near `x` count most: one at 0.1 weighs about 100, one at 1 about 1. The small
        // constant keeps the weight finite if `x` is one of the points.
        double weight = 1 / ((v - u) * (v - u) + 0.00001);
        // Multiplying the weight by `v` each time makes s[n] the weighted sum of v^n, and t[n]
        // that of v^n * w: the normal equations of a quadratic least-squares fit.
        for (u32 power = 0; power < 5; ++power, weight *= v) {
            s[power] += weight;
            if (power < 3) t[power] += weight * w;
        }
    }
    const auto det = [](const double(&a)[3], const double(&b)[3], const double(&c)[3]) {
        return a[0] * (b[1] * c[2] - b[2] * c[1]) - b[0] * (a[1] * c[2] - a[2] * c[1]) +
               c[0] * (a[1] * b[2] - a[2] * b[1]);
    };
    const double c0[] = { s[0], s[1], s[2] }, c1[] = { s[1], s[2], s[3] }, c2[] = { s[2], s[3], s[4] };
    const double whole = det(c0, c1, c2);
    // there are too few different `xs` to fit a curve
    if (!(std::fabs(whole) > 1e-12 * s[0] * s[2] * s[4])) return ys.back();
    // Cramer's rule gives the three coefficients; the curve is then evaluated at `u`, and the
    // centre is added back.
    return float(centerY + (det(t, c1, c2) + det(c0, t, c2) * u + det(c0, c1, t) * u * u) / whole);
}

// Fits each axis by itself. The order from oldest to newest matters, because the fit falls back to
// the last value. Without any place in the range the result is false and the position is zero.
bool CTrackedPlaces::Predict(float time, float from, float to, GmVec3* position) const
{
    std::array<float, 30> times, values[3];
    u32 count = 0;
    for (auto place = rbegin(); place != rend(); ++place) { // from the oldest place to the newest
        if (place->Time < from || place->Time > to) continue;
        times[count] = place->Time;
        for (u32 axis = 0; axis < 3; ++axis) values[axis][count] = place->Position[axis];
        ++count;
    }
    for (u32 axis = 0; axis < 3; ++axis)
        (*position)[axis] = WeightedQuadFit(time, { times.data(), count }, { values[axis].data(), count });
    return count > 0;
}

void CTrackingState::SHeldAngle::Update(const STrackingParams& params, float now, float limit, float targetAngle,
                                        float viewVelocity)
{
    // Written as a negation so that NaN counts as far.
    const bool isFar = !(std::fabs(WrapAngle(targetAngle - WantedAngle)) <= limit);
    const bool isMoving = isFar || viewVelocity > params.SettleSpeed;
    if (IsLocked && !isMoving) return;
    // A new rest has to wait until HoldDelay has passed since the last one began: after a rest
    // that began at 2 s, a delay of 0.5 s allows the next one after 2.5 s. Until then the wanted
    // angle follows the target.
    IsLocked = !isMoving && LockTime + params.HoldDelay < now;
    if (IsLocked)
        LockTime = now;
    else
        WantedAngle = targetAngle;
}

void CTrackingState::RestartFromCameraView(float now, const GmIso4& camera, const GmVec3& target)
{
    m_Places.clear();
    m_Places.PushFront({ now, target });
    const GmVec3 angles = GmQuat().SetFromMat3(camera).GetEuler();
    m_Yaw = { angles.x };
    m_Pitch = { angles.y };
    m_Roll = angles.z;
    for (SHeldAngle* const held : { &m_HeldPitch, &m_HeldYaw }) {
        held->IsLocked = false;
        held->LockTime = -1000; // long ago, so that the angle can rest at once, without waiting for HoldDelay
    }
}

void CTrackingState::Step(const STrackingParams& params, float now, float seconds, const GmVec3& camera, GmVec3 target,
                          float fov)
{
    // Skips places less than 5 ms after the last one, which would add almost nothing to the fit.
    if (m_Places.empty() || m_Places.front().Time <= now - 0.005f) m_Places.PushFront({ now, target });
    GmVec3 predicted;
    if (params.PredictionEnabled && m_Places.Predict(now + params.PredictionAhead, now - 2 * params.PredictionWindow,
                                                     now - params.PredictionWindow, &predicted))
        target = { predicted.x, target.y, predicted.z };

    const GmVec3 angles = GmQuat().SetFromMat3(GmMat3().SetFromDir(target - camera)).GetEuler(); // yaw, pitch, roll
    // With a field of view of 60 degrees and a factor of 0.1, the held pitch tolerates 6 degrees
    // and the yaw 8, as in a 4:3 picture.
    const float height = fov * kDegree * params.DeadZoneFactor, width = height * 4 / 3;
    m_HeldYaw.Update(params, now, width, angles.x, m_Yaw.Velocity);
    m_HeldPitch.Update(params, now, height, angles.y, m_Pitch.Velocity);
    m_Pitch.StepAngle(params.Spring, m_HeldPitch.WantedAngle, seconds);
    m_Yaw.StepAngle(params.Spring, m_HeldYaw.WantedAngle, seconds);
    // The roll is taken over at once, without a spring.
    m_Roll = angles.z;
}

GmMat3 CTrackingState::GetRotation() const
{
    return GmMat3().SetFromQuat(GmQuat().SetFromEuler(m_Yaw.Value, m_Pitch.Value, m_Roll));
}
