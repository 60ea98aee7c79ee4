#pragma once

#include "core/gm/gm.h"
#include "core/ring_buffer.h"

// Helpers for a camera that follows a player with inertia, like an operator who waits, turns, zooms and focuses.

struct SSpringParams {
    float Stiffness = 40, Damping = 7, Mass = 0.6f;
    float MaxSpeed = 500; // only for StepAngle, in radians a second
};

// A value that a spring pulls to a target. Steps must not be longer than 0.05 seconds.
struct SSpringState {
    void Step(const SSpringParams& spring, float target, float seconds);
    void StepAngle(const SSpringParams& spring, float target, float seconds); // for angles: goes the shorter way round

    float Value = 0, Velocity = 0;
};

struct SAutoZoomParams {
    float GetFov(float distance) const; // in degrees

    float MaxFov = 20, MaxDist = 400, MinFov = 2, MinDist = 100;
    SSpringParams Spring;
};

struct STrackingParams {
    bool PredictionEnabled = false;
    float PredictionWindow = 0.2f, PredictionAhead = 0.2f; // in seconds
    // how far the player may get away from the middle of the view, as a part of the field of view
    float DeadZoneFactor = 0.3f;
    // In radians a second. While yaw or pitch increases faster than this, it keeps following the player, even if the
    // player is near the middle of the view.
    float SettleSpeed = 10 * kPi / 180;
    // In seconds. After yaw or pitch has stopped following the player, it cannot stop again before this time has
    // passed.
    float HoldDelay = 3;
    SSpringParams Spring{ .MaxSpeed = kPi / 3 };
};

// Where the followed player was at one time. CTrackedPlaces has the newest place in front.
struct STrackedPlace {
    float Time = 0;
    GmVec3 Position;
};
class CTrackedPlaces : public CFastRingBuffer<STrackedPlace> {
public:
    CTrackedPlaces() : CFastRingBuffer(30) {}
    // Extends the curve through the samples between `from` and `to`, and sets `position` to the point of the curve at
    // `time`. Samples near `time` count most. Returns false if there are no samples between `from` and `to`.
    bool Predict(float time, float from, float to, GmVec3* position) const;
};

// Returns the value at `x` of the parabola that comes nearest to the points. Points near `x` count most.
float WeightedQuadFit(float x, std::span<const float> xs, std::span<const float> ys);

class CTrackingState {
public:
    void RestartFromCameraView(float now, const GmIso4& camera, const GmVec3& target);
    void Step(const STrackingParams& params, float now, float seconds, const GmVec3& camera, GmVec3 target, float fov);
    GmMat3 GetRotation() const;

private:
    // Lets one angle of the view rest while the target stays near the middle of the picture.
    struct SHeldAngle {
        void Update(const STrackingParams& params, float now, float limit, float targetAngle, float viewVelocity);

        float WantedAngle = std::numeric_limits<float>::quiet_NaN();
        bool IsLocked = false;
        float LockTime = 0;
    };

    CTrackedPlaces m_Places;
    SSpringState m_Pitch, m_Yaw;
    float m_Roll = 0;
    SHeldAngle m_HeldPitch, m_HeldYaw;
};
