#pragma once

#include "curve/keys.h"

// How the camera follows a car in a race. Times and durations count milliseconds. CCameraBehind uses some of these
// values. The others are only kept in files.
class CPlugVehicleCameraRace3Model : public CMwNod {
    MW_CLASS(CPlugVehicleCameraRace3Model, CMwNod)

    // A temporary change of a value, such as the field of view. The change reaches Delta within TimeUp, and later goes
    // back to 0 within TimeDown.
    struct SOffset {
        float Delta;
        u32 TimeUp, TimeDown;

        void Archive(CClassicArchive& archive);
    };

    CMwId* GetIdPtr() override { return &Id; }

    CMwId Id;
    float LookAtFactor = 0.5f;
    float DefaultFov = 90;
    bool FollowWheelsPlane = false;
    bool ForceUpV010 = false;
    bool StickToIdeal = false; // not saved in files
    float Up = 2;
    float Far = 4;
    float RadiusDamperKi = 10;
    float RadiusDamperKa = 5;

    CCurveRef SlerpSpeedModulationFromSpeed =
        MakeCurve({ { -100, 1.5f }, { -50, 1.2f }, { 0, 1 }, { 250, 1.5f }, { 500, 2 }, { 700, 3 } });
    float SlerpSpeed = 5;
    float SlerpSpeedFlyingBehavior = 3;
    float SlerpSpeedCamUp = 4;
    float SlerpSpeedCamUpFlyingBehavior = 1;

    CCurveRef LookAtFactorFromUpSpeedRatio =
        MakeCurve({ { 0, 0 }, { 1, 0 }, { 5, -0.3f }, { 10, -0.35f }, { 20, -0.4f }, { 40, -0.45f }, { 60, -0.5f } });
    float StateFlyingLookAtStep = 0.2f;
    // clang-format off
    CCurveRef FlyingLookDownFactorFromSpeedRatio = MakeCurve({ { 0, 0 }, { 1, 0 }, { 1.1f, 0.03f }, { 1.3f, 0.1f },
        { 2, 0.3f }, { 10, 0.35f }, { 20, 0.4f }, { 40, 0.5f }, { 60, 0.6f } });
    // clang-format on
    float ConstantFlyingLookDownFactor = 0.3f;
    float FlyingLookDownFactorKi = 1.5f;
    float FlyingLookDownFactorKa = 0.7f;

    SOffset SlerpTargetCamUpOffset{ 1, 2000, 2000 };
    SOffset SlerpTargetPosOffset{ 1, 2000, 1000 };
    SOffset SlerpTargetPosNormalBehaviorOffset{ 1, 2000, 2000 };
    SOffset SlerpTargetPosFlyingOffset{ 1, 2000, 2000 };
    SOffset SlerpSpeedOffset{ 1, 1000, 1000 };
    SOffset SlerpSpeedCamUpOffset{ 1, 1000, 1000 };
    SOffset InputGasFarOffset{ 1, 2000, 1000 };
    SOffset InputBrakeFarOffset{ -0.7f, 750, 1000 };
    SOffset InputSteerFarOffset{ -0.8f, 2000, 1500 };
    SOffset EventTurboFovOffset{ 10.5f, 1000, 1400 };
    SOffset EventTurboFarOffset{ -0.6f, 1000, 1400 };
    SOffset EventChangeGearFarOffset{ -0.35f, 500, 2000 };
    SOffset EventBurningLookAtFactorOffset{ -0.4f, 2000, 1500 };
    SOffset EventBurningRadiusOffset{ 1, 2000, 1500 };
    SOffset StateFlyingRadiusOffset{ 3, 3000, 2500 };
    SOffset StateFlyingLookAtFactorOffset{ -0.2f, 3000, 2500 };

    float MinSpeed = 30;
    float MinSpeed2 = 10;
    u32 FlyDurationBeforeFlyingBehavior = 1;
    u32 InputNoSteerDurationBeforeReset = 150;
    u32 InputSteerDurationBeforeBurnoutShowView = 2000;
    float ExtraReal = 0;
};
