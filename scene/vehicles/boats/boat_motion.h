#pragma once

#include "scene/vehicles/boats/boat_hull.h"
#include "scene/vehicles/boats/boat_param.h"
#include "scene/vehicles/boats/sail_state.h"

// What drives a boat at the moment.
struct SBoatRig {
    CBoatSailState *Main = nullptr, *Head = nullptr; // null: no such sail is up
    const CManoeuvre* Manoeuvre = nullptr;           // the crew's work, which can slow the boat down
    float GamePlaySpeedFactor = 1;                   // from the boat's GamePlayCoef members

    CBoatSailState* GetDriving() const { return Head ? Head : Main; }
};

// How strongly boats answer when they touch something.
struct SBoatContactTuning {
    float FluidFriction = 0.1f, ReplacementStep = 0.015f, RotationImpulse = 0.03f, RelSpeedMult = 0.4f;
};

// How a sailing boat moves: through the winds, over the sea, and away from what it touches.
//
// A vector of length r and direction a is x = -r sin a, z = r cos a. The heading is the direction of the bow. The
// direction of the wind is where the wind comes from. The direction of the stream is where the stream flows to.
class CBoatMotion {
public:
    struct SWeather {
        float WindSpeed = 0, WindDirection = 0;
        float StreamSpeed = 0, StreamDirection = 0;
    };
    struct STurn {
        float Yaw = 0;
        GmVec2 Movement; // how far the boat moves during the turn, along the x and z of the world
    };
    static STurn ComputeTurn(float dt, float speed, float radius, float heading, float streamDirection,
                             float streamSpeed);
    static float GetTurnRadius(const CBoatParam& param, float tiller); // above 0 if the boat turns to starboard
    static float GetHeading(const GmMat3& boat) { return std::atan2(-boat.RotL3C1, boat.RotL3C3); }

    // A step of the boat calls these functions in this order.
    void UpdateWindsAndAverages(float dt);
    void MoveTiller(const CBoatParam& param, float target, float dt);
    void Float(const CBoatParam& param, SBoatHull& hull, CSceneToySea* sea, GmIso4& boat, float dt);
    void HeelAndLuff(const CBoatParam& param, const SBoatRig& rig, bool hasSea, GmIso4& boat, float dt);
    void Sail(const CBoatParam& param, const SBoatRig& rig, const SBoatHull& hull, GmIso4& boat, float dt);

    bool IsValid(const GmIso4& boat) const; // false if a number of the boat's place or motion is infinite or NaN

    // Functions for contacts with other bodies. Push changes the velocity at once.
    GmVec3 GetVelocity(const GmIso4& boat) const { return boat.GetAxisZ() * Speed + m_PushVelocity; }
    void Push(const GmIso4& boat, const GmVec3& impulse, const GmVec3& point);
    void MoveAwayInNextStep(const GmVec3& way);

    bool IsOnStarboardTack() const { return Wind.Twa >= 0; }
    bool IsUpwind() const { return std::fabs(Wind.Twa) < kPi / 2; }

    SWeather Weather;
    SBoatWind Wind;
    float TrueWindDirection = 0; // where the true wind of `Wind` comes from
    float Heading = 0, Speed = 0, TargetSpeed = 0;
    float Tiller = 0, Heel = 0;
    float AverageSpeed = 0, AverageSpeedOverGround = 0, AverageCourseOverGround = 0;

    static inline SBoatContactTuning s_Contacts; // shared by all boats

private:
    // The stronger the wind, the more the boat swings, and the faster.
    float GetSwingCoefFromWind() const { return float(0.02 * kKnotsPerMps * Wind.Tws + 0.4); }
    float Swing(float speed, float size) const;
    float GetTargetSpeed(const CBoatParam& param, const SBoatRig& rig) const;
    void MoveByForces(const CBoatParam& param, const SBoatHull& hull, GmIso4& boat, float acceleration, float dt);
    void AnswerTouches(GmIso4& boat, float dt);

    GmVec3 m_VelocityByForces; // the boat's velocity; not used without IsNewSeaPhysics
    float m_SpeedByForces = 0; // the part of `m_VelocityByForces` that goes ahead
    double m_SwingTime = 0;    // the clock for Swing, which runs faster in strong wind
    float m_HeelRate = 0, m_Pitch = 0, m_PitchRate = 0;
    float m_HeelLift = 0; // how far the last step has raised the boat because it heels; the next step takes this back

    GmVec3 m_PushVelocity, m_Displacement;
    float m_PushSpin = 0;
    bool m_IsTouched = false;

    std::array<GmVec2, 20> m_VelocitySamples; // the latest velocities, as a ring
    u32 m_TakenSampleCount = 0;
    float m_UntilSample = 0;
};
