#pragma once

#include "scene/vehicles/physics/car_step.h"

// What the gameplay models before "07" share: how a step begins and ends, and the forces in it. Speeds are in metres a
// second.
class CClassicCarStep : protected SCarPhyStep {
public:
    explicit CClassicCarStep(const SCarPhyStep& step)
        : SCarPhyStep(step), Tuning(*Car.Tuning), Inputs(*Car.Inputs), TotalSpeed(Length(Velocity))
    {
    }

protected:
    void UpdateBeforeDriving(bool feelsWater);
    void UpdateAirControlAndTurbo();

    // Engine and wheels: classic_car_engine.cpp.
    void UpdateWheelsAndEngine();
    void UpdateEngine(float pedal);
    void UpdateGearsBySpeed(float pedal, bool isEngineFree);
    void UpdateEngine06(bool hasGas);
    void UpdateTakeOff06(bool hasGas, s32 gear, bool isTooFast);
    void UpdateDriving06(bool hasGas);
    void BeginTakeOffIfSlow06(bool hasGas);
    void ChooseGear06();
    void UpdateWheelSpin(SCarPhyWheel& wheel);
    void UpdateWheelVisual(SCarPhyWheel& wheel);
    void UpdateDamper(SCarPhyWheel& wheel);
    void ApplyDamperForce(const SCarPhyWheel& wheel);
    void ComputeSteerInputs();

    // Slopes, materials and flight: classic_car_environment.cpp.
    void ComputeSlopeFactors(const GmVec3& gravity);
    void AverageContactMaterial();
    void ApplyBumpMaps();
    void ApplyIdleAndSideFriction();
    void UpdateAirControl(bool skipsFriction, bool isOnGround);
    void TiltInAir();
    void KeepTurningInAir(GmVec3* friction, bool skipsFriction);

    // Driving on the ground: these functions are defined in classic_car_ground.cpp.
    struct SSideSlip {
        GmVec3 LateralDir;
        float Force;
        float UsedGrip; // how much of the wheel's grip `Force` uses: from -1 to 1, with the sign of `Force`
        bool IsSlipping;
    };
    GmVec3 GetLateralDir(const SCarPhyWheel& wheel) const;
    SSideSlip ComputeSideSlip(const SCarPhyWheel& wheel, float forceScale, float limitScale) const;
    void UpdateReverseWish();
    void ApplyYawFrictionAndSteering(float steerFactor);
    void NoteSlip();
    float GetLowSpeedSteerFactor() const; // returns 1 from LowSpeedSteerSpeed on, and less below it
    float GetTractionDespiteSlip() const;
    float GetTurboAccel() const { return Car.TurboKind != ECarTurbo::None ? Car.TurboAccel : 0; }
    float GetDrivePedal() const { return Inputs.Gas - (Car.WantsReverse ? Inputs.Brake : 0); }
    // Limits `force` to `max` times the BrakeCoef of the ground. If `force` is above this limit, all wheels slip.
    float CapBrake(float force, float max);
    float GetBrakeForce(float speed, float max);
    float ReplaceForceAboveMaxSpeed(float force, float speed) const;
    void ApplySideSlip(SCarPhyWheel& wheel);
    // Applies `drive` and the force of the brake, within the speed limits. Returns the force along the car.
    float ApplyDriveAndBrake(float drive);
    void ApplySlopeForce();

    const CPlugVehicleCarPhyTuning& Tuning;
    const SVehicleInputs& Inputs;
    const float TotalSpeed;
    float GripSlopeFactor = 1, DriveSlopeFactor = 1;
    float SteerAngle = 0;
    SCarGround Ground; // the ground under the wheels
    bool IsTouching = false;
    bool HasSideSlip = false; // a wheel slips sideways
    bool HasAxleSlip = false; // the yaw friction of a wheel is over its limit
    // for the wheels whose yaw friction is over its limit: the sum of the limits, and the sum of the whole forces
    float AxleSlipLimitSum = 0, AxleSlipForceSum = 0;
    bool IsBrakeCapped = false;
};
