#pragma once

#include "scene/vehicles/physics/car_step.h"

// The gameplay model "07", which new tunings have. Speeds are in metres a second, but those that are called Kmh are in
// kilometres an hour.
class CCarStep07 : SCarPhyStep {
public:
    explicit CCarStep07(const SCarPhyStep& step);

    void Run();
    void UpdateEngine07();
    void ComputeAdherence();

    GmVec3 Up; // the car's upward axis, in the world
    float Adherence = 0, RollAdherence = 0, SteerUpAdherence = 0, AdherenceAtSpeed = 0;

private:
    // Return whether `durationMs` has not passed yet since `start`. At the very end of this time, only IsWithin still
    // returns true. Both return false if `start` is below 0, which means never.
    bool IsBeforeEnd(s64 start, u32 durationMs) const
    {
        return start >= 0 && NowNs < start + s64(durationMs) * 1'000'000;
    }
    bool IsWithin(s64 start, u32 durationMs) const
    {
        return start >= 0 && NowNs <= start + s64(durationMs) * 1'000'000;
    }
    float GetSmoothDrivingPedal() const { return Car.CurGear != 0 ? Car.SmoothGas : Car.SmoothBrake; }
    float GetSmoothBrakingPedal() const { return Car.CurGear != 0 ? Car.SmoothBrake : Car.SmoothGas; }
    float GetRawDrivingPedal() const { return Car.CurGear != 0 ? Inputs.Gas : Inputs.Brake; }

    // How the ground, the air and walls act on the car. These functions are defined in car_step_07.cpp.
    void UpdateGroundReferential();
    void ApplyCeilingStop();
    void ApplyPendingForce();
    bool IsWallOppositeTo(const GmVec3& dir) const;
    float ApplyAerialForces(float tiltShare, float dragForce);
    void UpdateReverseWish();
    void ApplyGroundForces(float drag);
    void ApplyGroundFriction(float accelAdherence);
    void ApplyGroundAngularFriction();
    void ApplyAirForces(float dragForce, float uprightShare);
    void ApplyAirControl07();
    void ApplyAirControlNewModel7();
    void ApplyAirLinearFriction();

    // Steering and what the wheels do: car_step_07_wheels.cpp.
    void UpdateDriftMode();
    void UpdateInputsAndSteering07();
    void UpdateSteerAngleWithGrip();
    void UpdateSteerAngleInDrift();
    float ComputeTurboForce(float accelCurve, float pedal) const;
    float ComputeAccelForce(float accelCurve, float pedal, float accelAdherence) const;
    void ApplyWheelForces07(float accelAdherence);
    struct SCommonWheelValues { // the values of a step that are the same for all wheels
        GmVec3 Right{ 1, 0, 0 }, Up{ 0, 1, 0 }, Forward{ 0, 0, 1 };
        float SteerSin = 0, SteerCos = 1;
        float TotalAccelForce = 0, TotalTurboForce = 0, BrakeForcePerWheel = 0;
        float BackCoef = 1, VehicleLateralGrip = 0, ForwardPushCoef = 0; // these three matter only in a drift
    };
    SCommonWheelValues GetCommonWheelValues(float accelAdherence) const;
    float ApplyLateralForcesAndGetLift(SCarPhyWheel& wheel, const SCommonWheelValues& common, const GmVec3& forward,
                                       const GmVec3& point, float steerSin, float steerCos);
    void AddWheelForce(const GmVec3& dir, const GmVec3& point, float force, float turningForce, ECarForce kind);

    // The dampers and the spin of the wheels: defined in car_step_07_dampers.cpp.
    void UpdateWheelDamper07(SCarPhyWheel& wheel);
    void ApplyDamperForces07();
    float GetRemainingDamperForceShare(const SCarPhyWheel& wheel) const;
    void DampPitchAfterJump(float frontForce, float backForce);
    void UpdateWheelSpin07(SCarPhyWheel& wheel);

    void ApplyMaterialBumps07(); // lets small bumps of the ground hit the wheels; defined in car_contacts_07.cpp

    const CPlugVehicleCarPhyTuning& Tuning;
    const SVehicleInputs& Inputs;
    const float HSpeed, HSpeedKmh, FrontSpeedKmh, LateralSpeedKmh;
    float BrakeTimesFrontSpeedKmh = 0, SlipAngle = 0;
    u32 DrivingWheels = 0, DrivingWheelsInContact = 0;
};
