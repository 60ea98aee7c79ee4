#pragma once

#include "core/gm/gm.h"
#include "curve/keys.h"
#include "plug/physics/surface_id.h"
#include "plug/vehicle/vehicle_phy_tuning.h"

#include <array>

// The model by which the simulation moves the car.
enum class EVehicleGameplayModel : u32 { Model01, Model02, Model03, Model04, Model05, Model06, Model07 };
template <>
inline constexpr SMwEnum EnumOf<EVehicleGameplayModel> = { "", { "01", "02", "03", "04", "05", "06", "07" } };

// Which wheels drive. None: those whose WheelIsDriving is set. FourWheels: all. Traction: those that steer. Propulsion:
// those that do not steer.
enum class EVehicleDriveModel : u32 { None, FourWheels, Traction, Propulsion };
template <> inline constexpr SMwEnum EnumOf<EVehicleDriveModel> = { "", { "None", "4Wd", "Traction", "Propulsion" } };

enum class EVehicleDamperModel : u32 { Old01, Old02, Model03, Model04, None };
template <> inline constexpr SMwEnum EnumOf<EVehicleDamperModel> = { "", { "Old01", "Old02", "03", "04", "None" } };

// Speeds in fields and files are in metres a second, except in AdherenceVel_..., AerialMove_Speed...,
// Normal_Vehicle...SpeedMax and Drifting_Vehicle...SpeedMin. The speeds in these four kinds of fields, and in curves,
// are in kilometres an hour, as designers think.
constexpr float SpeedFromKmh(double kmh) { return float(kmh / kKmhPerMps); }
constexpr float SpeedToKmh(float speed) { return float(speed * kKmhPerMps); }
inline float EvaluateAtSpeed(const CCurveRef& curve, float speed) { return EvaluateCurve(curve, SpeedToKmh(speed)); }

// The value of `list` for `gear`. The lists of a file may differ in length: the last entry serves all gears beyond it,
// and an empty list gives 0.
float ValueOfGear(std::span<const float> list, u32 gear);

// How one kind of car drives. The simulation never changes these values. Durations that are whole numbers count
// milliseconds.
class CPlugVehicleCarPhyTuning : public CPlugVehiclePhyTuning {
    MW_CLASS(CPlugVehicleCarPhyTuning, CPlugVehiclePhyTuning)

    static constexpr float kDefaultMass = 800, kDefaultInertiaMass = 1, kDefaultHalfSize = 0.5f;

    void GearAdd(); // adds a gear that is like the last one
    void GearSub();

    // Read values from curves. Unlike the curves, these functions take and return speeds in metres a second, and take
    // `damperLength` in metres. GetAccelWhileSlipping also applies SlipAccelScale.
    float GetAccelWhileSlipping(float speed) const;
    float GetDamperLoad(float damperLength) const;
    float GetDonutSpeed(float pivotDistance) const;

    EVehicleGameplayModel GameplayModel = EVehicleGameplayModel::Model07;
    EVehicleDriveModel DriveModel = EVehicleDriveModel::None;
    float MaxSpeed = SpeedFromKmh(200);
    float ReverseMaxSpeed = SpeedFromKmh(50);
    CCurveRef AccelCurve = MakeCurve({ { -100, 50 }, { 0, 50 }, { 100, 1 }, { 200, 0 }, { 300, 0 }, { 400, 0 } });
    CCurveRef AccelCurveRear = MakeCurve({ { -100, 2 }, { -50, 5 }, { 0, 10 } });

    // Engine and gearbox. The three lists have an entry for each gear; the limits are fractions of EngineMaxRPM. In
    // models 06 and 07, the first entry is that of the reverse gear. In older models, it is that of the first gear.
    float ChangeGearMaxSpeed = SpeedFromKmh(36);
    float EngineMaxRPM = 11000;
    float EngineIdleRPM = 2500;
    CFastBuffer<float> AutoGearMaxRPMs{ 0, 0.8125f, 0.8125f, 0.8125f, 0.8125f, 0.8125f, 1 };
    CFastBuffer<float> AutoGearMinRPMs{ 0, 0, 0.375f, 0.53125f, 0.5625f, 0.625f, 0.625f };
    CFastBuffer<float> GearRatios{ 338, 297, 207, 143, 100, 84, 56 };
    float RpmChangeSpeedInertia = 25;
    float M6_BurnoutRpmAcc = 5000;
    float RpmGainDeclutchGas = 12000;
    float RpmLossDeclutchNoGas = 8000;
    float DeclutchingDuration = 0.225f;
    float RpmLossClutch = 10000;
    float RpmGainClutch = 7000;
    float TakeOffBoost = 5;
    float TakeOffRpmThreshold = 0.75f;
    float RpmGainOnTakeOff = 10000;
    float RpmLossOnTakeOffFinished = 4000;
    float M6_SpeedLimitPositiveForTakeOffFront = SpeedFromKmh(36);
    float M6_SpeedLimitNegForTakeOffFront = SpeedFromKmh(-7.2);
    float M6_SpeedLimitPositiveForTakeOffRear = SpeedFromKmh(7.2);
    float M6_SpeedLimitNegForTakeOffRear = SpeedFromKmh(-36);

    // Only model 07 uses the values from here to WheelNormalEnv_WidthCoef2. The first group is for driving on the
    // ground.
    float AccelTorqueCoef = 1;
    float BrakeTorqueCoef = 1;
    float SteerTorqueZMax = 1000;
    float Rollover = 0;
    CCurveRef SteerSlowDownFromSpeed = MakeCurve({ { 0, 0 }, { 100, 0 } });
    CCurveRef EngineSlowDownFromSpeed = MakeCurve({ { 0, 0 }, { 10, 1 }, { 500, 10 } });
    CCurveRef GroundSlowDownFromSpeed = MakeCurve({ { 0, 0 }, { 500, 5 } });
    u32 AntiWallHitDurationMax = 500;
    CCurveRef AntiWallHitForceFromSpeed = MakeCurve({ { 0, 2 } });
    float AntiWallHitAccelCoef = 0.1f;
    float AntiWallHitSpeedTransfertCoef = 0.1f;
    float GroundAngularFluidFrictionSpeedMin = 0;
    float GroundAngularFluidFrictionCoef1 = 0;
    float GroundAngularFluidFrictionCoef2 = 0;
    float InputSteerAngleMaxDeg = 30;
    float InputGasSmoothSpeed = 5;
    float InputBrakeSmoothSpeed = 5;

    // Values that count while the tyres grip.
    float Normal_InputSteerSensitivity = 1;
    CCurveRef Normal_WheelLateralForce_FromWheelLateralSpeed = MakeCurve({ { 0, 0 }, { 8, 80 }, { 10, 24 } });
    CCurveRef Normal_VehicleBrakeForce_FromVehicleBrakeSpeed = MakeCurve({ { 0, 1 }, { 100, 20 } });
    float Normal_VehicleLateralSpeedMax = 10;
    float Normal_VehicleBrakeSpeedMax = 3;
    CCurveRef Normal_InputSteerRadiusFromSpeed = MakeCurve({ { 0, 2 }, { 100, 5 } });
    float Normal_InputSteerAngleSmoothSpeed_Steer = 5;
    float Normal_InputSteerAngleSmoothSpeedReset = 2;
    float Normal_InputSteerAngleSmoothSpeed_OverSteer = 4;

    // Values that count while the tyres slide.
    float Drifting_InputSteerSensitivity = 1;
    CCurveRef Drifting_InputSteerRadiusFromSpeed = MakeCurve({ { 0, 2 }, { 100, 5 } });
    CCurveRef Drifting_VehicleBrakeForce_FromVehicleBrakeSpeed = MakeCurve({ { 0, 1 }, { 100, 50 } });
    CCurveRef Drifting_WheelLateralForce_FromWheelLateralSpeed = MakeCurve({ { 0, 0 }, { 100, 10 } });
    CCurveRef Drifting_VehicleLateralForce_FromVehicleLateralSpeed = MakeCurve({ { 0, 0 }, { 20, 20 } });
    float Drifting_VehicleLateralSpeedMin = 5;
    float Drifting_VehicleBrakeSpeedMin = 1;
    float Drifting_TransfertForceCoef = 1;
    float Drifting_BackCoefSmoothSpeed_Steer = 3;
    float Drifting_BackCoefSmoothSpeed_StopSteer = 1;
    float Drifting_BackCoefSmoothSpeed_CounterSteer = 3;
    CCurveRef Drifting_BackCoefFromSlipAngle = MakeCurve({ { 0, 1 }, { 30, 1 } });
    CCurveRef Drifting_BackCoefIntensityFromSpeed = MakeCurve({ { 0, 1 }, { 30, 0.3f }, { 200, 0 } });
    u32 Drifting_BackCoefDisableDurationAfterLanding = 1000;
    CCurveRef Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_Steer = MakeCurve({ { 0, 1 } });
    CCurveRef Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_StopSteer = MakeCurve({ { 0, 1 } });
    CCurveRef Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_CounterSteer = MakeCurve({ { 0, 1 } });
    float Drifting_SlipAngleHSpeedMin = 2; // not saved in files
    float Drifting_SlipAngleHSpeedMax = 4; // not saved in files

    // Contacts and jumps.
    bool UseRealGroundReferential = true;
    u32 KeepContactDuration = 50;
    u32 KeepDragForceDuration = 0;
    CCurveRef DragForceFromFrontSpeed = MakeCurve({ { 0, 0 }, { 100, 2 } });
    float ImpulseGroundWheelRestCoef = -0.8f;
    float ImpulseGroundBodyRestCoef = -0.8f;
    float ImpulseRestCoef = 0;
    float ImpulseFriction = 0;
    float ImpulseRotationCoef = 1;
    CCurveRef ImpulseDamperReduceCoef_FromLocalVelY = MakeCurve({ { 5, 1 }, { 8, 0 } });
    float AfterJumpOrientationForceCoef = 0;
    float AfterJumpOrientationForceDuration = 10;
    float AfterJumpOrientationAngularSpeedThreshold = 0.01f;
    float AerialForce_AngleMinDeg = 80; // neither used nor saved in files
    u32 AerialForce_Duration = 150;     // not saved in files
    float AerialForce_Base = 0.6f;      // not saved in files
    float AerialForce_VelYMin = 0.5f;   // not saved in files
    u32 AerialMove_Duration = 50;       // not saved in files
    float AerialMove_Dist = 0.2f;       // not saved in files
    float AerialMove_SpeedMin = 5;      // not saved in files
    float AerialMove_SpeedMax = 10;     // not saved in files

    // Steep ground and walls.
    float AdherenceMin_ForTorque = 0.3f;
    float AdherenceMin_ForDragForce = 1;
    float AdherenceAngleMinDeg = 45;
    float AdherenceAngleMaxDeg = 80;
    float AdherenceAngleMinDeg_Roll = 40;
    float AdherenceAngleMaxDeg_Roll = 60;
    float AdherenceVel_VelYMin = 0;
    float AdherenceVel_VelYMax = 10;
    float AdherenceVel_VelHMin = 130;
    float AdherenceVel_VelHMax = 230;
    float AdherenceVelMax = 1;
    float AdherenceAngleMinDeg_AntiSteerUp = 80;
    float AdherenceAntiSteerUpCoef = 1;
    float AdherenceAccelDirYCoef = 0;

    // If `NormalEnv` is set, the direction in which a wall pushes a car that stands on its wheels can depend on where
    // the wall touches the car. For this purpose, BodyNormalEnv_... and WheelNormalEnv_... describe the shape of the
    // body and the wheels.
    bool NormalEnv = false;
    float BodyNormalEnv_FlatZoneYMin = 0.2f;
    float BodyNormalEnv_FlatZoneYMax = 0.6f;
    float BodyNormalEnv_HalfSizeX = 0.2f;
    float BodyNormalEnv_HalfSizeZ = 1.7f;
    float WheelNormalEnv_WidthCoef1 = 0.5f;
    float WheelNormalEnv_WidthCoef2 = 0.7f; // not saved in files

    // The rigid body.
    float Mass = kDefaultMass;
    float InertiaMass = kDefaultInertiaMass;
    GmVec3 InertiaHalfDiag{ kDefaultHalfSize, kDefaultHalfSize, kDefaultHalfSize };
    float CenterOfMassZNormed = 0;
    float CenterOfMassY = 0;
    float LinearSpeedClamp = SpeedFromKmh(1000);
    float AngularSpeedClamp = 100;
    float MaxDistPerStep = 0.3f;
    float LinearSpeed2PositiveDeltaMax = 10000;
    float AngularSpeedYImpulseBlend = 1; // not saved in files
    float AngularSpeedImpulseScale = 1;
    float LimitToMaxSpeedForce = 10;
    float LinearFluidFrictionCoef = 0.1f;
    float GroundGravityCoef = 1;

    // In the air.
    float AirGravityCoef = 1;
    float AirAngularFluidFrictionCoef1 = 0.5f;
    float AirAngularFluidFrictionCoef2 = 1;
    CCurveRef AirFrictionFromSpeed = MakeCurve({ { 0, 0 }, { 300, 6 } });
    CCurveRef AirFrictionFromSpeed_Variable = MakeCurve({ { 0, 0 }, { 300, 6 } });
    u32 AirControlDuration = 0;
    CCurveRef AirControlZCoefFromAngularSpeed = MakeCurve({ { 0, 1 } });
    float AirControlMaxAngularSpeedY = kPi;
    bool AirControlNewModel7 = false;
    float AirControlYKeepFrictionCoef = 0;
    float AirControlYStopFrictionCoef = 5;
    float AirControlXStopFrictionCoef = 5;

    // Turbos.
    float TurboYellowAccelCoef = 3;
    u32 TurboYellowAccelCoefDuration = 1000;
    CCurveRef TurboYellowConstantFromSpeed = MakeCurve({ { 0, 0 } });
    u32 TurboYellowConstantDuration = 1000;
    float TurboRedAccelCoef = 3;
    u32 TurboRedAccelCoefDuration = 1000;
    CCurveRef TurboRedConstantFromSpeed = MakeCurve({ { 0, 0 } });
    u32 TurboRedConstantDuration = 1000;

    // Dampers.
    EVehicleDamperModel DamperModel = EVehicleDamperModel::Model03;
    float DamperLengthMax = 0;
    float DamperLengthMin = 0;
    float DamperLengthRest = 0;
    float DamperOffset = 0;
    float DamperKi = 0;
    float DamperKa = 0;
    float DamperTension = 5;
    CCurveRef DamperForceFromNormLength = MakeCurve({ { 0, 1 }, { 1, 0 } }); // not saved in files
    float DamperKeepContactDuration = 10;
    bool DamperForceAllways = false;
    bool DamperForceSmoothStop = false;

    // The values after TireMaterial tell how a car of the models 01 to 06 rubs against surfaces, and bounces off them.
    // Those for concrete count for all surfaces but metal.
    u32 TireMaterial = u32(ESurfaceId::Rubber);
    float BodyFrictionCoef_Concrete = 0.8f;
    float BodyRestCoef_Concrete = 0;
    float BodyFrictionCoef_Metal = 0.4f;
    float BodyRestCoef_Metal = 0;
    float WheelRestCoef_Concrete = 0;
    float WheelRestCoef_Metal = 0;

    // Water.
    float WaterGravity = 1;
    float WaterReboundMinHSpeed = SpeedFromKmh(200);
    float WaterBumpMinSpeed = SpeedFromKmh(180);
    CCurveRef WaterBumpSlowDownFromSpeedRatio = MakeCurve({ { 0, 0 } });
    CCurveRef WaterReboundFromSpeedRatio = MakeCurve({ { 0, 1 } });
    CCurveRef WaterFrictionFromSpeed = MakeCurve({ { 0, 0 }, { 1000, 1000 } });
    float WaterAngularFriction = 0.1f;
    float WaterAngularFrictionSq = 0.2f;

    CFastBuffer<CMwNodRef<CPlugVehicleCameraRace3Model>> CameraModels;

    // Tools do not see the fields from here on. Nothing uses the fields that are called M..._Param..., such as
    // M1_Param21. The first group belongs to the models 01 to 03. Later models use some fields of this group.
    bool AirTiltControl = false;
    CCurveRef AirTiltTorqueFromTilt = MakeCurve({ { 0, 0 }, { 40, 0 }, { 60, 0.1f }, { 90, 0.3f } });
    CCurveRef AirTiltLiftFromTilt = MakeCurve({ { 0, 0 }, { 40, 0 }, { 60, 0.1f }, { 90, 0.3f } });
    float AirTiltMaxVelY = -10; // not saved in files
    float AirTiltRollDamping = 0.1f;
    u32 AirTiltDuration = 1000;       // not saved in files
    float AirTiltLiftSideCoef = 0.3f; // not saved in files
    float BrakeForceBase = 20;
    float BrakeForceSpeedCoef = 0;
    float BrakeForceMax = 500;
    float BrakeForceMaxSlide = 500;
    float IdleFrictionForce = 1;
    float IdleLinearFriction = 0;
    float SlopeForceCoef = 0;
    CCurveRef SideFrictionFromSpeed = MakeCurve({ { 0, 2 } });
    float SteerRadiusBase = 1;
    float SteerRadiusPerSpeed = 0.5f;
    float SteerSmoothSpeed = 20;
    CCurveRef DriveLossFromSpeed = MakeCurve({ { 0, 0 } });
    float DriveLossCoef = 0;
    bool M1_Param21 = false;
    float LowSpeedSteerSpeed = 20;
    float SideFrictionScale = 0.01f;
    float SideFrictionSteerCoef = 0;
    CCurveRef SteerFrictionFromSpeed = MakeCurve({ { 0, 10 } });
    float SideFrictionCoef = -1;
    CCurveRef MaxSideFrictionFromSpeed = MakeCurve({ { 0, 30 } });
    float SideSlipLimitSliding = 0.6f;
    float SideSlipBlend = 0;
    CCurveRef SideSlipTorqueFromSpeed = MakeCurve({ { 0, 0 } });
    CCurveRef SideSlipTorqueFromTilt = MakeCurve({ { 0, 1 } }); // not saved in files
    float PitchFromDriveCoef = 0;
    float M1_Param33 = 0.5235988f;
    float M1_Param34 = 0.08726647f;
    float M1_Param35 = 10;
    float M1_Param36 = 0.01f;
    float NormalYRamp1Min = 0;
    float NormalYRamp1Max = 0;
    float NormalYRamp2Min = 0;
    float NormalYRamp2Max = 0;
    float SideFrictionBlend = 1; // not saved in files
    CCurveRef SteerAngleMaxFromSpeed;

    // Gameplay model 04.
    float M4_Param01 = 1;
    float AxleFrictionLinear = 1;
    float AxleFrictionQuadratic = 0;
    float YawDampingLinear = 1;
    float YawDampingQuadratic = 0;
    float YawSteerCoef = 1;
    CCurveRef YawFromSpeed = MakeCurve({ { 0, 10 }, { 100, 20 } });
    float DriftYawCoef = 1;
    CCurveRef AxleGripFromLateralSpeed = MakeCurve({ { 0, 40 } });
    float DriftGripCoef = 1;
    CCurveRef M4_Param11 = MakeCurve({ { 0, 100 } });
    float DriftEndLateralSpeed = 1;
    float DriftAngleRate = 0.005f;
    float DriftHoldCoef = 0.3f;
    float M4_Param15 = 0;               // not saved in files
    float DriftStartAngle = 0.7853982f; // not saved in files
    float DriftAngleMax = 0.7853982f;

    // Gameplay model 05. Model 06 uses some of these values, too.
    u32 SteerInputNoSlip = 0;
    CCurveRef SlipAccelFromSpeed = MakeCurve({ { -100, 50 }, { 0, 50 }, { 100, 1 } });
    float SlipAccelScale = 1; // not saved in files
    u32 SideFrictionDuration = 500;
    CCurveRef M5_Param05 = MakeCurve({ { 0, 1 } });
    CCurveRef M5_Param06 = MakeCurve({ { 0, 0 } });
    float PitchFromDriveMax = 20;
    u32 SlipLossWindow = 0;
    u32 SteerInputWindow = 1;
    float TractionExcessScale = 1;

    // Gameplay model 06.
    CCurveRef LoadFromDamperLength = MakeCurve({ { 0, 1 }, { 0.5f, 2 }, { 1, 3 } });
    float InertiaForceDivisor = 5;
    float BurnoutStartForce = 200;
    float InertiaTorqueMin = 0.01f;
    float InertiaPitchCoef = 0.1f;
    float InertiaRollCoef = 0.1f;
    float SlipBrakeFactor = 0.5f;
    float BrakeSlideGripCoef = 0.2f;
    float ReverseBrakeMaxSlide = 100;
    float ReverseBrakeMax = 50;
    CCurveRef LateralRollFromAccel = MakeCurve({ { 0, 0 }, { 1, 0.8f }, { 10, 1 }, { 20, 1 }, { 30, 1 } });
    float DonutSpeedMax = 10;
    float DonutSpeedMin = 3;
    CCurveRef DonutRadiusFromSpeed = MakeCurve({ { 0, 1 }, { 5, 2 }, { 10, 3 } });
    CCurveRef DonutSpeedFromDistance = MakeCurve({ { 0, 0 }, { 1, 30 }, { 10, 30 } });
    std::array<float, 5> DonutCoefs{ 1, 6, 2, 0.5f, 0.5f }; // files do not contain the last coefficient
    std::array<float, 2> DonutFalloffCoefs{ 1, 0.2f };
    float DonutDistanceLimit = 20;
    float DonutOrbitSpeedMax = 10;
    CCurveRef DonutRollFromLateralSpeed = MakeCurve({ { 0, 0 }, { 10, 5 }, { 20, 6 } });
    float DonutNormalTolerance = 0.35f;
    float DonutAngleMaxUp = 1.7453f;
    float DonutAngleMaxDown = 0.785f;
    u32 BurnoutDuration = 1000;
    float BurnoutDriveCoef = 0.5f;
    float BurnoutSideCoef = 0.01f;
    CCurveRef BurnoutTorqueFromSpeed = MakeCurve({ { 0, 1.5f }, { 10, 1.2f }, { 50, 0.2f } });
    u32 AfterBurnoutDuration = 500;
    float AfterBurnoutDriveCoef = 4;
    float M6_Param35 = 5;
    float M6_Param36 = 1;
    float AfterBurnoutBoost = 10;
    float SkidWheelSpinSpeed = 150;
    float M6_Param39 = 1;
    std::array<float, 4> DirtCoefs{ 0.05f, 20, 15, 1 };
    float M6_Param44 = 2;

    // Only gameplay model 07 uses these values.
    CCurveRef AntiWallHitDurationFromSpeed = MakeCurve({ { 0, 0 } });
    u32 DrivingWheelContactWindow = 200;
};
