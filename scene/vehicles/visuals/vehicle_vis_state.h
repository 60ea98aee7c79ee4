#pragma once

#include "core/gm/gm.h"
#include "plug/vehicle/vehicle_vis_model_shared.h"

class CSceneVehicleCarPhy;

// What is seen and heard of a vehicle at one moment. Physics, recordings and other players give such states; a frame
// can show one that lies between two of them. Speeds are in metres a second.
struct SVehicleVisState {
    enum EPartMode : u32 { kShut, kSwinging, kDetached };
    static constexpr u32 kPaneCount = 5;
    // the angle of a wheel goes up to this value, and then begins at 0 again
    static constexpr float kRotAngleRange = 512 * kPi;

    struct SWheel {
        float DamperLen = 0, RotAngle = 0, SteerAngle = 0, SkidLevel = 0;
        u8 GroundMaterial = 0;
        bool IsContact = false, IsBroken = false;
    };

    void Reset(bool isFull, bool areLightsOn); // `isFull`: also repairs and cleans the vehicle
    void FillBodyAndWheels(const CSceneVehicleCarPhy& car);
    void ComeToRest(float idleRpm); // stops the vehicle where it is
    void UpdatePartStatesFromDamage();
    // Returns the damage around each door, the hood and the trunk.
    std::array<float, kVehiclePartCount> GetPartDamage() const;
    bool HasWheelContact() const;

    // Parts that come off between the two states have no pose in `a`: the result has their poses from `b`.
    static SVehicleVisState Interpolate(const SVehicleVisState& a, const SVehicleVisState& b, float t, u32 spanMs,
                                        bool isCurved);
    static GmTransQuat InterpolatePose(const GmTransQuat& a, const GmTransQuat& b, float t);

    float Steer = 0, Throttle = 0;
    bool IsBraking = false;
    GmIso4 Location;
    GmVec3 Velocity;
    float FrontSpeed = 0, SideSpeed = 0;
    bool IsGroundContact = false;

    float EngineRpm = 0, RpmOffset = 0;
    u32 RpmUpdtMode = 3;
    s32 Gear = 1; // 0 is reverse
    bool IsEngineOff = false;
    bool IsJittering = false, IsForcedSkid = false;
    float JitterPhase = 0;

    bool LightsOn = false, LightTrailOn = false, LightTrailStrong = false;
    bool IsAirborne = false, IsHeavyCrash = false, IsInWater = false;
    // How far the top of the vehicle is above the water, as a share of 50 m. -1: the next ground below is not water, or
    // is farther away, or all wheels stand on it.
    float WaterProbe = -1;
    float PilotHeadPitch = 0, PilotHeadRoll = 0;
    float VibrationRate = 0, VibrationLevel = 0;

    std::array<SWheel, 4> Wheels; // front left, front right, rear right, rear left
    float Dirt = 0;
    std::array<float, CPlugVehicleVisModelShared::kDamageZoneCount> DamageLevels{};
    std::array<float, 2> ScrapeFlags{}; // right and left
    std::array<float, kVehiclePartCount> PartAngles{};
    std::array<EPartMode, kVehiclePartCount> PartModes{};
    std::array<GmTransQuat, kVehiclePartCount> PartPoses{}; // world places of the parts that came off
    std::array<bool, kPaneCount> BrokenPanes{};

    // Counters of events. If a counter differs between two states, its event has happened between them.
    u32 HornCount = 1, ImpulseCount = 1;
    u8 TeleportCount = 0;
};
