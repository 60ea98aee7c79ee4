/*
 * Holds the numbers that the speed boat's physics reads at each step and contact, with defaults
 * for a boat that has no values of its own.
 */
#pragma once

#include "core/gm/gm.h"
#include "plug/vehicle/vehicle_phy_tuning.h"

// How a speed boat floats, drives and steers. Some values are only here for files and tools: the physics does not read
// them.
class CSceneVehicleSpeedBoatTuning : public CPlugVehiclePhyTuning {
    MW_CLASS(CSceneVehicleSpeedBoatTuning, CPlugVehiclePhyTuning)

    GmVec3 ComPos{ 0, -0.15f, 0 };
    GmVec3 InertiaDiag{ 2, 2, 4 };
    float LinearAccel = 25;
    float PropulsionTorqueCoeff = 0;
    float MaxInclinaison = 0.07f;
    // Negative, as are the other friction defaults: the physics multiplies them by a velocity and
    // adds the result, so a positive value would speed the boat up.
    GmVec3 LinearFriction{ -5, -5, -0.1f };
    GmVec3 AngularFriction{ -0.2f, -0.2f, -0.2f };
    GmVec3 AngularFriction2{ -10, -10, -10 };
    GmVec3 LinearAirFriction;
    GmVec3 AngularAirFriction2{ -10, -10, -10 };
    GmVec3 AngularWaterFriction2{ -1, -1, -1 };
    GmVec3 BuoyancyTorqueCoef;
    GmVec3 AngularAirFriction{ -1, -1, -1 };
    GmVec3 SteerCoeff{ 0, -10, 10 };
    float AngularSpeedLimit = 0;
    float Masse = 1;
    float WaterLinearFriction = -5;
    float Buoyancy = 3.5f;
    // Scales the three sizes below, which give a hull of 2 by 1.5 by 6 at 1. Lift grows with its
    // square, so 2 gives four times the lift at equal depth.
    float DimensionRectangle = 1;
    float DimensionRectangleX = 2;
    float DimensionRectangleY = 1.5f;
    float DimensionRectangleZ = 6;
    GmVec3 FrictionApplicationCoef{ 0.08f, 0, 1 };
    float BuoyancyApplicationCoefX = 3;
    float BuoyancyApplicationCoefZ = 5.6f;
    float UnnamedReal = 0;
    float Gravity = 1;
    float BrakeCoeff = 0.2f;
    float ReverseGear = 0.2f;
    float deltaheight = 0;
    float ImmersionCoeff = 40;
    float InclinaisonFactor = 1;
    float BuoyancyPointCoeff = 1;
    float UnderWaterBuoyancy = 68;
    // The impulse of a hit is proportional to this minus 1, so 1 gives none.
    float ContactParam1 = 0.7f;
    float ContactParam2 = 1;
    float ContactParam3 = 1;
    float FrictionWhenContact = 50;
    GmVec3 PropForce2{ 0, -0.15f, 0 };
    float AntiSnaking = 0.35f;
    // Caps the recorded strength of a hit; the extra friction starts at half of it.
    float ContactLimit = 400;
    float RebondFrictionZCoeff = 0.7f;
    float RebondImmersionFactorCoeff = 0.5f;
    float Precision = 3;
    float BuoyancyParam = 0.5f;
};
