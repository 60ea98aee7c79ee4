/*
 * Declares the glider and the ball as plain holders of default values, each with a tuning class
 * that adds top speeds and an acceleration curve. The speeds are given in km/h and converted at
 * once, so the fields hold metres a second.
 */
#pragma once

#include "plug/vehicle/vehicle_car_phy_tuning.h"
#include "scene/vehicles/vehicle.h"

// Two kinds of vehicles that only have their settings: no physics moves them.

class CSceneVehicleGlider : public CSceneVehicle {
    MW_CLASS(CSceneVehicleGlider, CSceneVehicle)

    void ResetState(bool) override {} // does nothing: the inputs stay as they are

    float LinearAccel = 10, LinearFriction = 0.2f;
    float RollAccel = 2, RollFriction = 1;
    float PitchAccel = 4, PitchFriction = 1;
    float YawAccel = 2, YawFriction = 1;
    float LiftCoef = 0.3f, Surface = 5;
    float DragCoef = 0.3f, FrontSurface = 1;
    float Mass = 5, FluidDensity = 1.22f, GravityCoef = 10;
};

// Unlike the glider, it does not override ResetState and so keeps the behaviour of CSceneVehicle.
class CSceneVehicleBall : public CSceneVehicle {
    MW_CLASS(CSceneVehicleBall, CSceneVehicle)
};

class CSceneVehicleGliderTuning : public CPlugVehiclePhyTuning {
    MW_CLASS(CSceneVehicleGliderTuning, CPlugVehiclePhyTuning)

    float MaxSpeed = SpeedFromKmh(200), ReverseMaxSpeed = SpeedFromKmh(50);
    // Pairs of key and value: 50 at the keys -100 and 0, 1 at 100, and 0 from 200 on.
    CCurveRef AccelCurve = MakeCurve({ { -100, 50 }, { 0, 50 }, { 100, 1 }, { 200, 0 }, { 300, 0 }, { 400, 0 } });
};

class CSceneVehicleBallTuning : public CPlugVehiclePhyTuning {
    MW_CLASS(CSceneVehicleBallTuning, CPlugVehiclePhyTuning)

    float MaxSpeed = SpeedFromKmh(200), ReverseMaxSpeed = SpeedFromKmh(50);
    // Has the same keys as the glider's curve, but is a separate copy: a change to one does not
    // reach the other.
    CCurveRef AccelCurve = MakeCurve({ { -100, 50 }, { 0, 50 }, { 100, 1 }, { 200, 0 }, { 300, 0 }, { 400, 0 } });
};
