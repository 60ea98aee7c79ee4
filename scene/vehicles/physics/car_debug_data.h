#pragma once

#include "core/gm/gm.h"

#include <memory>

class CClassicBuffer;

// The kinds of forces on a car. The numbers are those in recordings.
enum class ECarForce : u32 {
    Gravity,
    Absorber,
    LateralContactSlowDown,
    Burnout,
    DonutYaw,
    Friction,
    SideFriction,
    MaxSideFriction,
    BackDirt,
    FrontDirt,
    SideSlip,
    SlopeGain,
    Water,
    Fake,
    Accel,
    External,
    Inertia,
    Brake,
    Tilt,
    Left,
    Front,
    SpeedLimit,
    Pending = 26,
};

// A ring buffer of the latest entries. The first entry is stored at index 1. Index 0 is only used once all others are
// full.
template <class T, u32 size> struct SCarDebugRing {
    u32 Last = 0, Count = 0;
    T Entries[size] = {};

    T& Add()
    {
        if (++Last >= size) Last = 0;
        if (Count < size) ++Count;
        return Entries[Last];
    }
    std::span<const T> GetEntries() const { return std::span(Entries).subspan(Count < size, Count); }
};

struct SCarDebugForce {
    u32 StepNumber;
    GmVec3 Force, Point;
    ECarForce Kind;
};

struct SCarDebugImpulse {
    u32 StepNumber;
    GmVec3 Point, Impulse;
    u32 Kind;
};

struct SCarDebugContact {
    u32 StepNumber;
    GmVec3 Point, Normal, PushOut;
    s32 Wheel; // -1 for the body
};

struct SCarDebugStepState {
    template <class T> struct SPerWheel {
        u32 WheelCount;
        T Of[4];
    };

    u32 StepNumber;
    GmIso4 Location;
    GmVec3 LinearVelocity, AngularVelocity;
    u32 GroundContact;
    GmVec3 GroundRight, GroundNormal, GroundForward;
    u32 Unused[6];
    float Acc, InputAccel, AccelBase, ClutchCoef2;
    u32 cRecentDrivingWheelGroundContact;
    SPerWheel<GmIso4> Wheels;
    SPerWheel<float> DamperLengths;
    SPerWheel<GmIso4> WheelOrientations; // the axes of each wheel in the world: sideways, up and forward
    SPerWheel<GmVec3> PointVelocities;
    SPerWheel<GmVec3> WheelForces; // x: lateral force, y: force of the damper, z: force of the brake
};

// What one car's physics did lately, for tools to draw. A recording on disk is this record as it is in memory.
struct SCarDebugData {
    // Returns an empty recording if the file is damaged. A file that is too short gives what it has.
    static std::unique_ptr<SCarDebugData> LoadOrCreateEmpty(CClassicBuffer& file);
    void Reset();

    // How many sub-steps of the simulation were recorded. Each sub-step begins with a record of the car's state, and
    // these records are numbered from 0. The forces and contacts of the same sub-step have a number higher by 1.
    u32 FrameCount = 0;
    float Unused1[6] = {};
    GmVec3 LocalVel, LocalAngularVel;
    float AccelForce = 0, TurboForce = 0;
    u32 Unused2 = 0;
    float SteerAngle = 0, SmoothGas = 0, SmoothBrake = 0, SlippingBackCoef = 0;
    GmVec3 DriveReferential[3];
    float SlipAngle = 0, AdherenceBase = 0;
    float MaxSpeedCoef = 1, AccelCoef = 1, BrakeCoef = 1, Grip = 1;
    float GlideAngle = 0, InputSteerAngleMax = 0, DragForce = 0;
    float AerialForceCoef = 0, AerialForce = 0, AerialMoveSpeed = 0;
    float ClutchRpm = 0;
    u32 FrictionFlag = 0, DangerZoneStopFlag = 0;
    s64 Now = 0;
    float DamperReleaseCoef = 0;
    float Acc = 0, InputAccel = 0, AccelBase = 0, ClutchCoef2 = 0;
    u32 cRecentDrivingWheelGroundContact = 0;
    SCarDebugRing<SCarDebugForce, 10'000> Forces;
    SCarDebugRing<SCarDebugImpulse, 5'000> Impulses;
    SCarDebugRing<SCarDebugContact, 5'000> Contacts, FilteredContacts;
    SCarDebugRing<SCarDebugStepState, 500> StepStatesBeforeCollisions, StepStatesAfterCollisions;
};
static_assert(sizeof(SCarDebugData) == 1'596'256 && offsetof(SCarDebugData, Now) == 0xB0);
static_assert(offsetof(SCarDebugData, Forces) == 0xD0 && offsetof(SCarDebugData, Impulses) == 0x4E2D8);
static_assert(offsetof(SCarDebugData, Contacts) == 0x753E0 && offsetof(SCarDebugData, FilteredContacts) == 0xAAF48);
static_assert(offsetof(SCarDebugData, StepStatesBeforeCollisions) == 0xE0AB0);
static_assert(offsetof(SCarDebugData, StepStatesAfterCollisions) == 0x133308 && sizeof(SCarDebugStepState) == 676);
