/*
 * Loads and saves the settings that make a car drive as it does, and offers the same settings to
 * tools. The class table ties this together: its Members are what tools see and edit, its Chunks
 * are the pieces of a file. The same chunk code runs for loading and saving, so the order of the
 * fields in it is the file layout. Many settings occur in several chunks, because older layouts
 * must still load, and the chunk read last decides the value. Chunks with versions of their own
 * use the Do... functions above the table. The functions at the end edit the gear lists and turn
 * curves into values for the driving code.
 */
#include "plug/vehicle/vehicle_car_phy_tuning.h"

#include "plug/physics/strict_version.h"

#include <algorithm>

namespace {

using CTuning = CPlugVehicleCarPhyTuning;

// Stands for the version number where a chunk lists its fields, as in STORES(SFirstVersion(), ...). Only for chunks
// that have had a single version.
struct SFirstVersion {
    // The version is read and checked but not returned, since with a single version there is
    // nothing to choose. A chunk that gains a second version needs a function of its own that
    // looks at the number, as DoInputs does.
    void Archive(CClassicArchive& archive) { DoKnownVersion(archive, 0); }
};

// SInputSmoothing and SDriftSmoothing stand for three fields each where a chunk lists its fields, because several
// chunks hold these three together.
struct SInputSmoothing {
    // A reference, because these structs are made as temporaries inside a field list. What is read
    // must land in the car's settings and not in the temporary, which is gone after the call.
    CTuning& It;
    void Archive(CClassicArchive& archive)
    {
        // This order is part of the file layout of chunks 0x06D, 0x070, 0x07F, 0x083 and 0x08A at
        // once. Swapping two fields here would mix up the values in each of them.
        DoFields(archive, It.InputGasSmoothSpeed, It.InputBrakeSmoothSpeed, It.Normal_InputSteerAngleSmoothSpeed_Steer);
    }
};

struct SDriftSmoothing {
    CTuning& It;
    void Archive(CClassicArchive& archive)
    {
        // Three curves, one each for steering, letting go and countersteering. Chunks 0x080 and
        // 0x08A both rely on this order.
        DoFields(archive, It.Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_Steer,
                 It.Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_StopSteer,
                 It.Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_CounterSteer);
    }
};

// Moves the archive past `count` lists of numbers that the car no longer uses. The lists carry
// their own lengths, so they have to be read to find where the next field starts. The callers are
// read-only chunks.
void SkipRealLists(CClassicArchive& archive, u32 count)
{
    // One buffer serves for each list in turn, and its content is dropped on return.
    std::vector<float> unused;
    while (count--) archive.DoArray(&unused);
}

// Separate from DoGears because chunk 0x054 holds these two lists without the gear ratios. The
// upper limits come first in the file.
void DoGearLimits(CTuning& it, CClassicArchive& archive)
{
    archive.DoArray(&it.AutoGearMaxRPMs);
    archive.DoArray(&it.AutoGearMinRPMs);
}

// Ratios first, then the limits. Chunks 0x05D and 0x096 both store the gears through this
// function, so a saved file holds the three lists twice, and a change of the order here changes
// both chunks. Nothing here makes the three lists equally long.
void DoGears(CTuning& it, CClassicArchive& archive)
{
    archive.DoArray(&it.GearRatios);
    DoGearLimits(it, archive);
}

// Shared by the read-only chunk 0x050, with isOld set, and by chunk 0x05D, which replaces it.
// DonutFalloffCoefs[1] is missing from this list because it has chunk 0x053 to itself.
void DoBurnout(CTuning& it, CClassicArchive& archive, bool isOld)
{
    // The coefficients are scattered between named fields because the file has them in these
    // places. Grouping them by array would change the layout.
    DoFields(archive, it.DonutSpeedFromDistance, it.DonutCoefs[0], it.DonutSpeedMin, it.DonutCoefs[1],
             it.DonutFalloffCoefs[0], it.DonutDistanceLimit);
    // The old layout has one more number at this place. It is read into a temporary and dropped.
    // Without this step the fields below would each take the value that belongs to the one before.
    if (isOld) DoFields(archive, 0.f);
    DoFields(archive, it.DonutOrbitSpeedMax, it.DonutCoefs[2], it.DonutCoefs[3], it.SlipBrakeFactor, it.BurnoutDuration,
             it.BurnoutDriveCoef, it.AfterBurnoutDriveCoef, it.AfterBurnoutDuration, it.BrakeSlideGripCoef,
             it.M6_Param39, it.M6_Param36, it.M6_Param35, it.BurnoutTorqueFromSpeed, it.DonutRollFromLateralSpeed,
             it.DonutNormalTolerance, it.SkidWheelSpinSpeed, it.DonutAngleMaxUp, it.DonutAngleMaxDown,
             it.AfterBurnoutBoost);
}

// Versions 0 to 6 differ in which blocks follow the drag curve. A setting that a file's version
// does not hold keeps the value it had before this chunk.
void DoAdherence(CTuning& it, CClassicArchive& archive)
{
    const u32 version = DoKnownVersion(archive, 6);
    DoFields(archive, it.DragForceFromFrontSpeed);
    // Speeds are the positions of the keys, so only the positions are scaled and the values stay,
    // hence the 1. One m/s is 3.6 km/h: a key at 10 with value 2 moves to 36 and keeps value 2.
    // Version 5 and later must not pass through here, or their speeds would be scaled twice.
    if (version < 5) // older files hold this curve over the speed in m/s instead of km/h
        it.DragForceFromFrontSpeed = ScaledCurve(it.DragForceFromFrontSpeed, float(kKmhPerMps), 1);
    // A dropped node that only versions 1 and 2 hold. In version 2 it stands before the four
    // speeds below, so it has to be read first.
    if (version == 1 || version == 2) DoFields(archive, OldNod());
    if (version >= 2)
        DoFields(archive, it.AdherenceVel_VelYMin, it.AdherenceVel_VelYMax, it.AdherenceVel_VelHMin,
                 it.AdherenceVel_VelHMax);
    // On loading, the second copy of a doubled field overwrites the first. On saving, both copies
    // get the same value. Removing one of the doubles would shift the fields after it.
    if (version >= 4) // files hold AdherenceMin_ForTorque and AdherenceAngleMinDeg_AntiSteerUp twice
        DoFields(archive, it.AdherenceAngleMinDeg, it.AdherenceAngleMaxDeg, it.AdherenceAngleMinDeg_Roll,
                 it.AdherenceAngleMaxDeg_Roll, it.AdherenceMin_ForTorque, it.AdherenceMin_ForTorque,
                 it.AdherenceMin_ForDragForce, it.AdherenceVelMax, it.AdherenceAntiSteerUpCoef,
                 it.AdherenceAngleMinDeg_AntiSteerUp, it.AdherenceAngleMinDeg_AntiSteerUp);
    if (version >= 6) DoFields(archive, it.AdherenceAccelDirYCoef);
}

void DoInputs(CTuning& it, CClassicArchive& archive)
{
    // Version 0 has no sensitivity, version 1 has one, version 2 has one for normal driving and
    // one for drifting.
    const u32 version = DoKnownVersion(archive, 2);
    DoFields(archive, SInputSmoothing{ it }, it.Normal_InputSteerAngleSmoothSpeedReset,
             it.Normal_InputSteerRadiusFromSpeed, SDriftSmoothing{ it });
    if (version >= 1) DoFields(archive, it.Normal_InputSteerSensitivity);
    // The single sensitivity of a version 1 file served both ways of driving. A file with 0.8
    // therefore gives 0.8 to both fields. With version 0 neither field changes.
    if (version == 1) it.Drifting_InputSteerSensitivity = it.Normal_InputSteerSensitivity;
    if (version >= 2) DoFields(archive, it.Drifting_InputSteerSensitivity);
}

// Reads a duration that old files hold as one number. The number becomes the first key of a copy of `curve`, because
// other objects may hold `curve` too.
void ReadOldWallHitDuration(CCurveRef& curve, CClassicArchive& archive)
{
    // The duration is a whole number in the file. The second number after it is read only to get
    // past it.
    u32 duration = 0;
    DoFields(archive, duration, u32());
    // Scaling by 1 and 1 makes a plain copy. A missing curve or one without keys is replaced by a
    // flat one, so that the first key written to below exists.
    curve = curve && curve->GetKeyCount() > 0 ? ScaledCurve(curve, 1, 1) : FlatCurve(0);
    // Only the first key changes. If the curve held 500 and 300 and the file says 200, the result
    // is 200 and 300.
    curve->Track.Keys[0].Value = float(duration);
}

// Fields came and went at many places over 22 versions, so each line below names the versions that
// hold its fields. The lines follow the order in the file and not the order of the versions:
// fields of version 13 stand before those of version 6. A new field goes at the end, with a new
// highest version.
void DoHandling(CTuning& it, CClassicArchive& archive)
{
    const u32 version = DoKnownVersion(archive, 21);
    // Both ends of the range count. Outside the range nothing is read or written, and the fields
    // keep their values.
    const auto within = [&](u32 first, u32 last, auto&&... fields) {
        if (first <= version && version <= last) DoFields(archive, fields...);
    };
    // Open upwards: the file's own version is given as the last one, so only the test against
    // `first` matters.
    const auto from = [&](u32 first, auto&&... fields) { within(first, version, fields...); };
    // These first lines hold values that were dropped one after another. A version 8 file starts
    // with a number, a node, a number and then Rollover. A version 1 file has one more number at
    // the start and one more node before Rollover. From version 10 on, Rollover comes first.
    within(0, 1, 0.f);
    within(0, 9, 0.f, OldNod());
    within(0, 8, 0.f);
    within(0, 7, OldNod());
    from(0, it.Rollover);
    within(0, 8, 0.f);
    within(0, 9, OldNod());
    from(1, it.UseRealGroundReferential);
    // Two numbers that only versions 3 to 8 hold, and which are not kept.
    within(3, 8, OldReals<2>());
    from(4, it.SteerSlowDownFromSpeed);
    // Versions 5 to 8 hold this duration as a number, later ones as a curve in the same place, so
    // at most one of this line and the next runs. Files before version 5 hold neither and leave
    // the curve alone.
    if (5 <= version && version <= 8) ReadOldWallHitDuration(it.AntiWallHitDurationFromSpeed, archive);
    from(9, it.AntiWallHitDurationFromSpeed);
    from(13, it.AntiWallHitAccelCoef, it.AntiWallHitSpeedTransfertCoef);
    from(6, it.EngineSlowDownFromSpeed);
    // This number has no field, but the current version still contains it. It must stay in the
    // list for saving as well as loading.
    from(7, 0.f);
    from(10, it.Normal_WheelLateralForce_FromWheelLateralSpeed, it.Normal_VehicleBrakeForce_FromVehicleBrakeSpeed,
         it.Drifting_VehicleBrakeForce_FromVehicleBrakeSpeed);
    from(11, it.Drifting_VehicleLateralSpeedMin, it.Drifting_VehicleBrakeSpeedMin, it.Drifting_TransfertForceCoef,
         it.Normal_VehicleLateralSpeedMax, it.Normal_VehicleBrakeSpeedMax, it.ImpulseDamperReduceCoef_FromLocalVelY);
    // Chunks 0x008 and 0x060 hold this speed too, but they are only read. This is the place it is
    // saved to.
    from(12, it.ReverseMaxSpeed);
    from(14, it.AirFrictionFromSpeed_Variable);
    from(15, it.AirFrictionFromSpeed);
    // Replaces the curve that chunk 0x02A sets when it is loaded first. Cars with version 15 or
    // lower keep the one from that chunk.
    from(16, it.AntiWallHitForceFromSpeed);
    from(17, it.AntiWallHitDurationMax);
    from(18, it.Drifting_BackCoefDisableDurationAfterLanding);
    from(19, it.GroundSlowDownFromSpeed);
    from(20, it.GroundAngularFluidFrictionSpeedMin, it.GroundAngularFluidFrictionCoef1,
         it.GroundAngularFluidFrictionCoef2);
    // The newest fields. Raising the version above 21 also means raising the number given to
    // DoKnownVersion.
    from(21, it.KeepContactDuration, it.DrivingWheelContactWindow, it.KeepDragForceDuration);
}

// The checks are not sorted by version, because DamperForceSmoothStop of version 2 stands in the
// file before the two fields of version 1.
void DoLanding(CTuning& it, CClassicArchive& archive)
{
    const u32 version = DoKnownVersion(archive, 4);
    DoFields(archive, it.DamperKeepContactDuration, it.DamperForceAllways);
    if (version >= 2) DoFields(archive, it.DamperForceSmoothStop);
    // The coefficient is read even for versions 1 to 3, where it is set to 0 further down. That
    // reset has to stay after this line, or the number from the file would come back.
    if (version >= 1) DoFields(archive, it.AfterJumpOrientationForceDuration, it.AfterJumpOrientationForceCoef);
    // Only version 3 has these two numbers. Version 4 has the angular speed threshold in their
    // place.
    if (version == 3) DoFields(archive, OldReals<2>());
    if (version >= 4)
        DoFields(archive, it.AfterJumpOrientationAngularSpeedThreshold);
    else // older cars drive without AfterJumpOrientationForce, so the coefficient in their files is ignored
        it.AfterJumpOrientationForceCoef = 0;
}

// Holds in one chunk what the read-only chunks 0x058, 0x059 and 0x05A spread over three, along
// with the rest of the engine settings and the gears.
void DoEngine(CTuning& it, CClassicArchive& archive)
{
    // Versions 0 and 1 are read in the same way. Only version 2 makes a difference.
    const u32 version = DoKnownVersion(archive, 2);
    DoFields(archive, it.EngineMaxRPM, it.EngineIdleRPM, it.RpmChangeSpeedInertia, it.DeclutchingDuration,
             it.RpmGainDeclutchGas, it.RpmLossDeclutchNoGas, it.RpmLossClutch, it.RpmGainClutch, it.TakeOffBoost);
    // The threshold stands in the middle of the chunk, which is why the field list is split around
    // it. Older files leave it at the value it had.
    if (version >= 2) DoFields(archive, it.TakeOffRpmThreshold);
    DoFields(archive, it.RpmGainOnTakeOff, it.RpmLossOnTakeOffFinished, it.M6_SpeedLimitPositiveForTakeOffFront,
             it.M6_SpeedLimitPositiveForTakeOffRear, it.M6_SpeedLimitNegForTakeOffFront,
             it.M6_SpeedLimitNegForTakeOffRear);
    DoGears(it, archive);
}

// The speed is a template argument, so each speed gets a plain function of its own that the member
// table can hold. The cast is not checked: `nod` has to be a CPlugVehicleCarPhyTuning, which holds
// for entries of this class's table.
template <float CTuning::*Speed> void GetKmh(CMwNod& nod, SMwParamValue& kmh)
{
    kmh.Store(SpeedToKmh(static_cast<CTuning&>(nod).*Speed));
}

// The reverse of GetKmh. `kmh` must point to a float, as the KMH entry declares with
// EMwParam::Real. Only tools go through this conversion. Files hold the member as it is, for
// instance MaxSpeed in chunk 0x000.
template <float CTuning::*Speed> void SetKmh(CMwNod& nod, const void* kmh)
{
    static_cast<CTuning&>(nod).*Speed = SpeedFromKmh(*static_cast<const float*>(kmh));
}

} // namespace

// clang-format off
// A speed that tools see in kilometres an hour.
#define KMH(name) \
    VALUE(float, name, .Get = {GetKmh<&Self::name>, EMwParam::Real}, .Set = {SetKmh<&Self::name>, EMwParam::Real})

// Chunks marked kSaved are written and read. Those marked kReadOnly are kept for older files and
// no longer written, so a setting needs a place in at least one saved chunk to survive saving.
// Chunk numbers and the order inside STORES are fixed by existing files. Constants and Old...
// entries in a list hold a place in the layout without a setting behind it.
MW_CLASS_TABLE(CPlugVehicleCarPhyTuning) = {
    .ClassId = 0x090ED000,
    .Factory = MwNew<CPlugVehicleCarPhyTuning>,
    .Members = {
        FIELD(GameplayModel),
        FIELD(DriveModel),
        KMH(MaxSpeed),
        KMH(ReverseMaxSpeed),
        NODE(AccelCurve, CFuncKeysReal),
        NODE(AccelCurveRear, CFuncKeysReal),
        KMH(ChangeGearMaxSpeed),
        FIELD(EngineMaxRPM),
        FIELD(EngineIdleRPM),
        FIELD(AutoGearMaxRPMs),
        FIELD(AutoGearMinRPMs),
        FIELD(GearRatios),
        ACTION(GearAdd),
        ACTION(GearSub),
        FIELD(RpmChangeSpeedInertia),
        FIELD(M6_BurnoutRpmAcc),
        FIELD(RpmGainDeclutchGas),
        FIELD(RpmLossDeclutchNoGas),
        FIELD(DeclutchingDuration),
        FIELD(RpmLossClutch),
        FIELD(RpmGainClutch),
        FIELD(TakeOffBoost),
        FIELD(TakeOffRpmThreshold),
        FIELD(RpmGainOnTakeOff),
        FIELD(RpmLossOnTakeOffFinished),
        KMH(M6_SpeedLimitPositiveForTakeOffFront),
        KMH(M6_SpeedLimitNegForTakeOffFront),
        KMH(M6_SpeedLimitPositiveForTakeOffRear),
        KMH(M6_SpeedLimitNegForTakeOffRear),
        FIELD(AccelTorqueCoef),
        FIELD(BrakeTorqueCoef),
        FIELD(SteerTorqueZMax),
        FIELD(Rollover, .Min = 0, .Max = 1),
        NODE(SteerSlowDownFromSpeed, CFuncKeysReal),
        NODE(EngineSlowDownFromSpeed, CFuncKeysReal),
        NODE(GroundSlowDownFromSpeed, CFuncKeysReal),
        FIELD(AntiWallHitDurationMax),
        NODE(AntiWallHitForceFromSpeed, CFuncKeysReal),
        FIELD(AntiWallHitAccelCoef),
        FIELD(AntiWallHitSpeedTransfertCoef),
        FIELD(GroundAngularFluidFrictionSpeedMin),
        FIELD(GroundAngularFluidFrictionCoef1),
        FIELD(GroundAngularFluidFrictionCoef2),
        FIELD(InputSteerAngleMaxDeg),
        FIELD(InputGasSmoothSpeed),
        FIELD(InputBrakeSmoothSpeed),
        FIELD(Normal_InputSteerSensitivity),
        NODE(Normal_WheelLateralForce_FromWheelLateralSpeed, CFuncKeysReal),
        NODE(Normal_VehicleBrakeForce_FromVehicleBrakeSpeed, CFuncKeysReal),
        FIELD(Normal_VehicleLateralSpeedMax),
        FIELD(Normal_VehicleBrakeSpeedMax),
        NODE(Normal_InputSteerRadiusFromSpeed, CFuncKeysReal),
        FIELD(Normal_InputSteerAngleSmoothSpeed_Steer),
        FIELD(Normal_InputSteerAngleSmoothSpeedReset),
        FIELD(Normal_InputSteerAngleSmoothSpeed_OverSteer),
        FIELD(Drifting_InputSteerSensitivity),
        NODE(Drifting_InputSteerRadiusFromSpeed, CFuncKeysReal),
        NODE(Drifting_VehicleBrakeForce_FromVehicleBrakeSpeed, CFuncKeysReal),
        NODE(Drifting_WheelLateralForce_FromWheelLateralSpeed, CFuncKeysReal),
        NODE(Drifting_VehicleLateralForce_FromVehicleLateralSpeed, CFuncKeysReal),
        FIELD(Drifting_VehicleLateralSpeedMin),
        FIELD(Drifting_VehicleBrakeSpeedMin),
        FIELD(Drifting_TransfertForceCoef),
        FIELD(Drifting_BackCoefSmoothSpeed_Steer),
        FIELD(Drifting_BackCoefSmoothSpeed_StopSteer),
        FIELD(Drifting_BackCoefSmoothSpeed_CounterSteer),
        NODE(Drifting_BackCoefFromSlipAngle, CFuncKeysReal),
        NODE(Drifting_BackCoefIntensityFromSpeed, CFuncKeysReal),
        FIELD(Drifting_BackCoefDisableDurationAfterLanding),
        NODE(Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_Steer, CFuncKeysReal),
        NODE(Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_StopSteer, CFuncKeysReal),
        NODE(Drifting_InputSteerAngleSmoothSpeedFromSlipAngle_CounterSteer, CFuncKeysReal),
        FIELD(Drifting_SlipAngleHSpeedMin),
        FIELD(Drifting_SlipAngleHSpeedMax),
        FIELD(UseRealGroundReferential),
        FIELD(KeepContactDuration),
        FIELD(KeepDragForceDuration),
        NODE(DragForceFromFrontSpeed, CFuncKeysReal),
        FIELD(ImpulseGroundWheelRestCoef),
        FIELD(ImpulseGroundBodyRestCoef),
        FIELD(ImpulseRestCoef),
        FIELD(ImpulseFriction),
        FIELD(ImpulseRotationCoef),
        NODE(ImpulseDamperReduceCoef_FromLocalVelY, CFuncKeysReal),
        FIELD(AfterJumpOrientationForceCoef),
        FIELD(AfterJumpOrientationForceDuration),
        FIELD(AfterJumpOrientationAngularSpeedThreshold),
        FIELD(AerialForce_AngleMinDeg),
        FIELD(AerialForce_Duration),
        FIELD(AerialForce_Base),
        FIELD(AerialForce_VelYMin),
        FIELD(AerialMove_Duration),
        FIELD(AerialMove_Dist),
        FIELD(AerialMove_SpeedMin),
        FIELD(AerialMove_SpeedMax),
        FIELD(AdherenceMin_ForTorque),
        FIELD(AdherenceMin_ForDragForce),
        FIELD(AdherenceAngleMinDeg),
        FIELD(AdherenceAngleMaxDeg),
        FIELD(AdherenceAngleMinDeg_Roll),
        FIELD(AdherenceAngleMaxDeg_Roll),
        FIELD(AdherenceVel_VelYMin),
        FIELD(AdherenceVel_VelYMax),
        FIELD(AdherenceVel_VelHMin),
        FIELD(AdherenceVel_VelHMax),
        FIELD(AdherenceVelMax),
        FIELD(AdherenceAngleMinDeg_AntiSteerUp),
        FIELD(AdherenceAntiSteerUpCoef),
        FIELD(AdherenceAccelDirYCoef),
        FIELD(NormalEnv),
        FIELD(BodyNormalEnv_FlatZoneYMin),
        FIELD(BodyNormalEnv_FlatZoneYMax),
        FIELD(BodyNormalEnv_HalfSizeX),
        FIELD(BodyNormalEnv_HalfSizeZ),
        FIELD(WheelNormalEnv_WidthCoef1),
        FIELD(WheelNormalEnv_WidthCoef2),
        FIELD(Mass),
        FIELD(InertiaMass),
        FIELD(InertiaHalfDiag),
        FIELD(CenterOfMassZNormed, .Min = -1, .Max = 1),
        FIELD(CenterOfMassY),
        FIELD(LinearSpeedClamp),
        FIELD(AngularSpeedClamp),
        FIELD(MaxDistPerStep),
        FIELD(LinearSpeed2PositiveDeltaMax),
        FIELD(AngularSpeedYImpulseBlend, .Min = 0, .Max = 1),
        FIELD(AngularSpeedImpulseScale, .Min = 0, .Max = 1),
        FIELD(LimitToMaxSpeedForce),
        FIELD(LinearFluidFrictionCoef),
        FIELD(GroundGravityCoef),
        FIELD(AirGravityCoef),
        FIELD(AirAngularFluidFrictionCoef1),
        FIELD(AirAngularFluidFrictionCoef2),
        NODE(AirFrictionFromSpeed, CFuncKeysReal),
        NODE(AirFrictionFromSpeed_Variable, CFuncKeysReal),
        FIELD(AirControlDuration),
        NODE(AirControlZCoefFromAngularSpeed, CFuncKeysReal),
        FIELD(AirControlMaxAngularSpeedY),
        FIELD(AirControlNewModel7),
        FIELD(AirControlYKeepFrictionCoef),
        FIELD(AirControlYStopFrictionCoef),
        FIELD(AirControlXStopFrictionCoef),
        FIELD(TurboYellowAccelCoef),
        FIELD(TurboYellowAccelCoefDuration),
        NODE(TurboYellowConstantFromSpeed, CFuncKeysReal),
        FIELD(TurboYellowConstantDuration),
        FIELD(TurboRedAccelCoef),
        FIELD(TurboRedAccelCoefDuration),
        NODE(TurboRedConstantFromSpeed, CFuncKeysReal),
        FIELD(TurboRedConstantDuration),
        FIELD(DamperModel),
        FIELD(DamperLengthMax),
        FIELD(DamperLengthMin),
        FIELD(DamperLengthRest),
        FIELD(DamperOffset),
        FIELD(DamperKi),
        FIELD(DamperKa),
        FIELD(DamperTension),
        NODE(DamperForceFromNormLength, CFuncKeysReal),
        FIELD(DamperKeepContactDuration),
        FIELD(DamperForceAllways),
        FIELD(DamperForceSmoothStop),
        FIELD(TireMaterial),
        FIELD(BodyFrictionCoef_Concrete),
        FIELD(BodyRestCoef_Concrete),
        FIELD(BodyFrictionCoef_Metal),
        FIELD(BodyRestCoef_Metal),
        FIELD(WheelRestCoef_Concrete),
        FIELD(WheelRestCoef_Metal),
        FIELD(WaterGravity),
        KMH(WaterReboundMinHSpeed),
        KMH(WaterBumpMinSpeed),
        NODE(WaterBumpSlowDownFromSpeedRatio, CFuncKeysReal),
        NODE(WaterReboundFromSpeedRatio, CFuncKeysReal),
        NODE(WaterFrictionFromSpeed, CFuncKeysReal),
        FIELD(WaterAngularFriction),
        FIELD(WaterAngularFrictionSq),
        NODE(CameraModels, CPlugVehicleCameraRace3Model, .Access = kReadWrite | kAdd | kRemove,
             .ElementName = "CameraModel"),
    },
    .Chunks = {
        {0x000, kSaved, STORES(1.f, it.SteerRadiusBase, it.SteerRadiusPerSpeed, it.MaxSpeed, it.DamperKi, it.DamperKa,
            it.DamperLengthMin, it.DamperLengthMax, it.DamperLengthRest, OldReals<3>())},
        {0x001, kSaved, STORES(it.Id)},
        {0x002, kSaved, STORES(it.Mass, it.CenterOfMassZNormed, it.CenterOfMassY)},
        {0x003, kReadOnly, STORES(0.f, it.SideFrictionCoef, SCurveFromOldNumber{it.SideSlipTorqueFromSpeed})},
        {0x004, kReadOnly, STORES(bool())},
        {0x005, kSaved, [](Self& it, CClassicArchive& archive) {
            // Saving runs this code too, hence the test below. Without it, saving a car with 3 on
            // the ground and 1 in the air would change its air value to 3.
            DoFields(archive, it.GroundGravityCoef);
            // AirGravityCoef is equal to GroundGravityCoef, unless a later chunk gives another value.
            if (!archive.IsWriting) it.AirGravityCoef = it.GroundGravityCoef;
        }},
        {0x006, kReadOnly, STORES(OldReals<4>())},
        {0x007, kSaved, STORES(it.LowSpeedSteerSpeed)},
        {0x008, kReadOnly, [](Self& it, CClassicArchive& archive) {
            // This layout has one turbo strength for both kinds of turbo. Chunks 0x060 and 0x094
            // hold the two apart.
            DoFields(archive, it.ReverseMaxSpeed, it.TurboYellowAccelCoef);
            // No test for writing is needed here, unlike in chunk 0x005, because this chunk is
            // only read.
            it.TurboRedAccelCoef = it.TurboYellowAccelCoef;
        }},
        {0x009, kSaved, STORES(it.BrakeForceBase)},
        {0x00A, kReadOnly, [](Self& it, CClassicArchive& archive) {
            DoFields(archive, it.LinearFluidFrictionCoef, it.AirAngularFluidFrictionCoef1);
            // This layout knows only the first coefficient. Setting the second to 0 keeps a value
            // from before the load out of the result. Chunk 0x018 holds both.
            it.AirAngularFluidFrictionCoef2 = 0;
        }},
        {0x00B, kSaved, STORES(it.InertiaMass, it.InertiaHalfDiag)},
        {0x00C, kReadOnly, [](Self& it, CClassicArchive& archive) {
            // This layout had just two damper models and told them apart by a flag. Chunk 0x00E
            // holds the model itself and can name others.
            bool isFirst = false;
            DoFields(archive, isFirst);
            it.DamperModel = isFirst ? EVehicleDamperModel::Old01 : EVehicleDamperModel::Old02;
        }},
        {0x00D, kSaved, STORES(it.TireMaterial)},
        {0x00E, kSaved, STORES(it.DamperModel)},
        {0x00F, kReadOnly, STORES(SCurveFromOldNumber{it.SteerFrictionFromSpeed})},
        {0x010, kSaved, STORES(it.GameplayModel, it.SideFrictionScale)},
        {0x011, kReadOnly, STORES(OldReals<9>())},
        {0x012, kReadOnly, STORES(OldReals<4>())},
        {0x013, kSaved, STORES(OldReals<12>())},
        {0x014, kSaved, STORES(OldReals<2>())},
        {0x015, kReadOnly, STORES(OldReals<5>())},
        {0x016, kReadOnly, STORES(OldReals<2>())},
        {0x017, kSaved, STORES(OldReals<8>())},
        {0x018, kSaved, STORES(it.LinearFluidFrictionCoef, it.AirAngularFluidFrictionCoef1,
            it.AirAngularFluidFrictionCoef2)},
        {0x019, kSaved, STORES(it.BodyFrictionCoef_Concrete, it.BodyFrictionCoef_Metal, it.BodyRestCoef_Metal,
            it.BodyRestCoef_Concrete, 0.f, it.WheelRestCoef_Concrete, 0.f, it.WheelRestCoef_Metal)},
        {0x01A, kReadOnly, STORES(0.f)},
        {0x01B, kReadOnly, STORES(0.f)},
        {0x01C, kReadOnly, STORES(0.f, SCurveFromOldNumber{it.MaxSideFrictionFromSpeed}, it.SideSlipLimitSliding, 0.f,
            it.IdleFrictionForce, it.DamperTension)},
        {0x01D, kSaved, STORES(it.AirGravityCoef, it.PitchFromDriveCoef)},
        {0x01E, kReadOnly, STORES(it.AirControlDuration)},
        {0x01F, kSaved, STORES(1.f, 1.f, 1.f)},
        {0x020, kSaved, STORES(it.M1_Param33, it.M1_Param34, it.M1_Param35, it.M1_Param36)},
        {0x021, kReadOnly, STORES(0.f)},
        {0x022, kReadOnly, STORES(OldReals<2>())},
        {0x023, kSaved, STORES(it.AngularSpeedImpulseScale, it.SteerSmoothSpeed)},
        {0x024, kSaved, STORES(it.AccelCurve)},
        {0x025, kReadOnly, STORES(SCurveFromOldNumber{it.DriveLossFromSpeed}, OldReals<2>())},
        {0x026, kSaved, STORES(it.NormalYRamp1Min, it.NormalYRamp1Max, it.NormalYRamp2Min, it.NormalYRamp2Max)},
        {0x027, kSaved, STORES(it.SideFrictionSteerCoef, it.SideSlipBlend)},
        {0x028, kSaved, STORES(0.f, it.MaxSideFrictionFromSpeed, it.SideSlipLimitSliding, 0.f, it.IdleFrictionForce,
            it.DamperTension)},
        {0x029, kSaved, STORES(it.SideFrictionCoef, it.SideSlipTorqueFromSpeed)},
        {0x02A, kSaved, [](Self& it, CClassicArchive& archive) {
            // The copy below is made on loading only. On saving it would replace the car's own
            // AntiWallHitForceFromSpeed, which chunk 0x08B stores separately.
            DoFields(archive, it.SideFrictionFromSpeed);
            // AntiWallHitForceFromSpeed is equal to SideFrictionFromSpeed, unless a later chunk says otherwise.
            if (!archive.IsWriting) it.AntiWallHitForceFromSpeed = it.SideFrictionFromSpeed;
        }},
        {0x02B, kSaved, STORES(it.DriveLossFromSpeed, OldReals<2>(), u32())},
        {0x02C, kSaved, STORES(OldNod(), it.AirControlMaxAngularSpeedY, it.BrakeForceSpeedCoef, it.BrakeForceMax,
            it.BrakeForceMaxSlide, it.IdleLinearFriction)},
        {0x02D, kReadOnly, STORES(u32())},
        {0x02E, kSaved, STORES(it.DriveLossCoef, 0.f)},
        {0x02F, kReadOnly, [](Self& it, CClassicArchive& archive) {
            DoFields(archive, it.TurboYellowAccelCoefDuration);
            // One duration served both turbos in this layout, just as chunk 0x008 has one strength
            // for both.
            it.TurboRedAccelCoefDuration = it.TurboYellowAccelCoefDuration;
        }},
        {0x030, kSaved, STORES(it.SteerFrictionFromSpeed)},
        {0x031, kSaved, STORES(it.LimitToMaxSpeedForce, it.SlopeForceCoef)},
        {0x032, kReadOnly, STORES(OldReals<8>())},
        {0x033, kSaved, STORES(it.AngularSpeedClamp)},
        {0x034, kSaved, STORES(it.LinearSpeed2PositiveDeltaMax)},
        {0x035, kSaved, STORES(it.M1_Param21)},
        {0x036, kSaved, STORES(it.M4_Param01, it.AxleFrictionLinear, it.YawDampingLinear, it.YawFromSpeed)},
        {0x037, kSaved, STORES(it.M4_Param11)},
        {0x038, kSaved, STORES(it.DriftEndLateralSpeed, it.AxleGripFromLateralSpeed, it.DriftGripCoef,
            it.DriftYawCoef)},
        {0x039, kSaved, STORES(it.AxleFrictionQuadratic, it.YawDampingQuadratic)},
        {0x03A, kSaved, STORES(it.DriftAngleRate, it.DriftHoldCoef)},
        {0x03B, kSaved, STORES(it.YawSteerCoef)},
        {0x03C, kSaved, STORES(it.DriftAngleMax)},
        {0x03D, kSaved, STORES(it.SlipAccelFromSpeed)},
        {0x03E, kSaved, STORES(it.SideFrictionDuration)},
        {0x03F, kSaved, STORES(it.M5_Param05)},
        {0x040, kSaved, STORES(it.M5_Param06)},
        {0x041, kSaved, STORES(it.PitchFromDriveMax, it.SlipLossWindow)},
        {0x042, kSaved, STORES(it.SteerInputWindow)},
        {0x043, kSaved, STORES(it.SteerInputNoSlip)},
        {0x044, kSaved, STORES(it.TractionExcessScale)},
        {0x045, kReadOnly, STORES(it.WaterGravity, OldReals<2>(), it.WaterReboundMinHSpeed, 0.f)},
        {0x046, kSaved, STORES(it.WaterGravity, it.WaterReboundMinHSpeed, it.WaterBumpMinSpeed,
            it.WaterBumpSlowDownFromSpeedRatio, it.WaterFrictionFromSpeed, it.WaterReboundFromSpeedRatio)},
        {0x047, kSaved, STORES(it.WaterAngularFriction)},
        {0x048, kReadOnly, STORES(it.ExtraNod)},
        {0x049, kSaved, STORES(it.LoadFromDamperLength)},
        {0x04A, kReadOnly, STORES(0.f, it.InertiaForceDivisor)},
        {0x04B, kReadOnly, STORES(0.f, it.BurnoutStartForce, it.AccelCurveRear)},
        {0x04C, kReadOnly},
        {0x04D, kSaved, STORES(it.InertiaTorqueMin)},
        {0x04E, kSaved, STORES(it.InertiaPitchCoef, it.InertiaRollCoef)},
        {0x04F, kSaved, STORES(it.DonutSpeedMax, it.DonutRadiusFromSpeed)},
        {0x050, kReadOnly, [](Self& it, CClassicArchive& archive) {
            // Older form of chunk 0x05D. The gear ratios stand here without their RPM limits,
            // which are in chunk 0x054, so a car from such a file needs both chunks for a full set
            // of gears.
            DoBurnout(it, archive, true);
            DoFields(archive, OldReals<2>());
            archive.DoArray(&it.GearRatios);
            DoFields(archive, OldNod(), 0.f);
        }},
        {0x051, kSaved, STORES(it.BurnoutSideCoef)},
        {0x052, kSaved, STORES(it.LateralRollFromAccel)},
        {0x053, kSaved, STORES(it.DonutFalloffCoefs[1])},
        {0x054, kReadOnly, [](Self& it, CClassicArchive& archive) {
            // The limits that belong to the ratios of chunk 0x050. Two more lists follow that have
            // no field any more.
            DoGearLimits(it, archive);
            SkipRealLists(archive, 2);
        }},
        {0x055, kReadOnly, RUNS(SkipRealLists(archive, 1))},
        {0x056, kSaved, STORES(it.M6_BurnoutRpmAcc, it.RpmGainDeclutchGas, it.RpmLossDeclutchNoGas)},
        {0x057, kReadOnly, RUNS(SkipRealLists(archive, 1))},
        {0x058, kReadOnly, STORES(it.RpmLossClutch)},
        {0x059, kReadOnly, STORES(it.RpmGainClutch, it.M6_SpeedLimitPositiveForTakeOffFront, it.RpmGainOnTakeOff,
            it.RpmLossOnTakeOffFinished)},
        {0x05A, kReadOnly, STORES(it.M6_SpeedLimitPositiveForTakeOffRear, it.M6_SpeedLimitNegForTakeOffFront,
            it.M6_SpeedLimitNegForTakeOffRear)},
        {0x05B, kReadOnly, STORES(OldNod(), 0.f)},
        {0x05C, kSaved, STORES(it.ReverseBrakeMaxSlide, it.ReverseBrakeMax)},
        {0x05D, kSaved, [](Self& it, CClassicArchive& archive) {
            // Brings together what the read-only chunks 0x04A, 0x04B, 0x050 and 0x054 hold. The
            // number and the integer around the gears have no field, but belong to the layout.
            DoFields(archive, it.InertiaForceDivisor, it.BurnoutStartForce, it.AccelCurveRear);
            DoBurnout(it, archive, false);
            DoFields(archive, 0.f);
            DoGears(it, archive);
            DoFields(archive, u32());
        }},
        {0x05E, kReadOnly, STORES(it.AirControlZCoefFromAngularSpeed)},
        {0x05F, kSaved, STORES(it.WaterAngularFrictionSq)},
        {0x060, kReadOnly, STORES(it.ReverseMaxSpeed, it.TurboYellowAccelCoef, it.TurboRedAccelCoef,
            it.TurboYellowAccelCoefDuration, it.TurboRedAccelCoefDuration)},
        {0x061, kSaved, STORES(it.SteerAngleMaxFromSpeed)},
        {0x062, kSaved, STORES(it.DirtCoefs[0])},
        {0x063, kSaved, STORES(it.DirtCoefs[1])},
        {0x064, kSaved, STORES(it.DirtCoefs[2])},
        {0x065, kSaved, STORES(it.DirtCoefs[3])},
        {0x066, kSaved, STORES(it.M6_Param44)},
        {0x067, kReadOnly, STORES(0.f)},
        {0x068, kReadOnly, STORES(0.f)},
        {0x069, kReadOnly, STORES(0.f)},
        {0x06A, kSaved, STORES(it.LinearSpeedClamp, it.ChangeGearMaxSpeed)},
        {0x06B, kReadOnly, STORES(0.f, it.Normal_InputSteerRadiusFromSpeed, it.Normal_InputSteerRadiusFromSpeed, 0.f)},
        {0x06C, kReadOnly, STORES(OldReals<4>(), it.Normal_InputSteerRadiusFromSpeed,
            it.Normal_InputSteerRadiusFromSpeed, 0.f)},
        {0x06D, kReadOnly, STORES(OldReals<2>(), OldNods<2>(), 0.f, OldNods<2>(), 0.f, OldNods<3>(), 0.f,
            it.Normal_InputSteerRadiusFromSpeed, OldNod(), SInputSmoothing{it}, OldNod(), 0.f, OldNods<2>(),
            it.Rollover)},
        {0x06E, kSaved, STORES(it.DamperOffset)},
        {0x06F, kReadOnly, STORES(OldReals<3>(), u32())},
        {0x070, kReadOnly, STORES(OldReals<6>(), it.Rollover, OldReals<2>(), it.Normal_InputSteerRadiusFromSpeed,
            SInputSmoothing{it}, OldReals<2>(), OldNod())},
        {0x071, kReadOnly, STORES(OldReals<3>())},
        {0x072, kSaved, STORES(OldReals<2>(), it.InputSteerAngleMaxDeg, it.DriveModel)},
        {0x073, kReadOnly, STORES(0.f, OldNod(), 0.f)},
        {0x074, kReadOnly, STORES(u32())},
        {0x075, kReadOnly, STORES(u32())},
        {0x076, kReadOnly, STORES(bool())},
        {0x077, kSaved, STORES(OldReals<2>(), it.BrakeTorqueCoef, it.AccelTorqueCoef,
            it.Drifting_InputSteerRadiusFromSpeed)},
        {0x078, kSaved, STORES(it.SteerTorqueZMax)},
        {0x079, kSaved, STORES(it.AirTiltControl, it.AirTiltTorqueFromTilt, it.AirTiltLiftFromTilt,
            it.AirTiltRollDamping)},
        {0x07A, kReadOnly, STORES(OldNods<2>())},
        {0x07B, kReadOnly, STORES(0.f, OldNod(), u32())},
        {0x07C, kReadOnly, STORES(0.f)},
        {0x07D, kSaved, STORES(u32(), 0.f, it.Normal_InputSteerAngleSmoothSpeed_OverSteer)},
        {0x07E, kReadOnly, [](Self& it, CClassicArchive& archive) {
            // Holds a single camera, where chunk 0x08E holds the whole list. The camera is read
            // into a local reference first, because the file may hold none.
            CMwNodRef<CPlugVehicleCameraRace3Model> camera;
            DoFields(archive, camera);
            // Adds to the list and leaves the cameras already in it. An empty reference is not
            // added, so this chunk puts no null entry in CameraModels.
            if (camera) it.CameraModels.push_back(camera);
        }},
        {0x07F, kReadOnly, STORES(OldReals<2>(), OldNod(), OldReals<3>(), it.Rollover, 0.f,
            it.Normal_InputSteerRadiusFromSpeed, SInputSmoothing{it}, OldNod())},
        {0x080, kReadOnly, STORES(bool(), SDriftSmoothing{it})},
        {0x081, kReadOnly, STORES(bool(), OldNod(), 0.f, it.Drifting_WheelLateralForce_FromWheelLateralSpeed,
            it.Drifting_BackCoefFromSlipAngle)},
        {0x082, kSaved, STORES(bool(), it.Drifting_VehicleLateralForce_FromVehicleLateralSpeed,
            it.Drifting_BackCoefIntensityFromSpeed, it.Drifting_WheelLateralForce_FromWheelLateralSpeed,
            it.Drifting_BackCoefFromSlipAngle)},
        {0x083, kReadOnly, STORES(OldReals<2>(), OldNod(), 0.f, OldNod(), 0.f, it.Rollover, 0.f,
            it.Normal_InputSteerRadiusFromSpeed, SInputSmoothing{it}, OldNod())},
        {0x084, kSaved, STORES(it.Drifting_BackCoefSmoothSpeed_Steer, it.Drifting_BackCoefSmoothSpeed_StopSteer,
            it.Drifting_BackCoefSmoothSpeed_CounterSteer)},
        {0x085, kSaved, STORES(it.NormalEnv, 0.f, it.BodyNormalEnv_FlatZoneYMin, it.BodyNormalEnv_FlatZoneYMax,
            it.BodyNormalEnv_HalfSizeX, it.BodyNormalEnv_HalfSizeZ)},
        {0x086, kSaved, STORES(0.f, it.WheelNormalEnv_WidthCoef1)},
        {0x087, kReadOnly, STORES(0.f)},
        {0x088, kSaved, STORES(it.MaxDistPerStep)},
        {0x089, kSaved, RUNS(DoAdherence(it, archive))},
        {0x08A, kSaved, RUNS(DoInputs(it, archive))},
        {0x08B, kSaved, RUNS(DoHandling(it, archive))},
        {0x08C, kSaved, [](Self& it, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 1);
            DoFields(archive, it.ImpulseGroundWheelRestCoef, it.ImpulseGroundBodyRestCoef, it.ImpulseRestCoef,
                     it.ImpulseFriction);
            // Version 0 files end before this coefficient, which then keeps its value.
            if (version >= 1) DoFields(archive, it.ImpulseRotationCoef);
        }},
        {0x08D, kSaved, RUNS(DoLanding(it, archive))},
        {0x08E, kSaved, [](Self& it, CClassicArchive& archive) {
            DoKnownVersion(archive, 0);
            archive.DoNodList(&it.CameraModels);
        }},
        {0x08F, kReadOnly, STORES(SFirstVersion(), u32(), u32(), u32())},
        {0x090, kReadOnly, STORES(SFirstVersion(), OldReals<6>(), OldNods<3>())},
        {0x091, kReadOnly, [](Self&, CClassicArchive& archive) {
            // how many numbers stand at the end of the chunk, by its version
            constexpr u32 kRealsAtEnd[] = { 3, 4, 6, 6, 7, 8 };
            // The version is used as an index into the table above, which has six entries for
            // versions 0 to 5. A higher limit here needs another entry there.
            const u32 version = DoKnownVersion(archive, 5);
            DoFields(archive, OldReals<4>(), OldNods<2>());
            // Nothing from this chunk is kept. A version 4 file, for example, has 4 numbers, 2
            // nodes and then 7 more numbers to get past.
            for (u32 i = 0; i < kRealsAtEnd[version]; ++i) DoFields(archive, 0.f);
        }},
        {0x092, kReadOnly, STORES(SFirstVersion(), OldReals<3>())},
        {0x093, kReadOnly, [](Self&, CClassicArchive& archive) {
            // All values are dropped, but the version still matters, because version 1 has one
            // more flag at the end.
            const u32 version = DoKnownVersion(archive, 1);
            DoFields(archive, 0.f, OldNods<3>(), bool(), 0.f);
            if (version == 1) DoFields(archive, bool());
        }},
        {0x094, kSaved, [](Self& it, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 1);
            // The order is strength, curve, duration, first for yellow and then for red. This
            // chunk takes over from 0x060 for these values.
            DoFields(archive, it.TurboYellowAccelCoef, it.TurboYellowConstantFromSpeed, it.TurboYellowAccelCoefDuration,
                     it.TurboRedAccelCoef, it.TurboRedConstantFromSpeed, it.TurboRedAccelCoefDuration);
            // The constant part of each turbo has its own duration from version 1 on. Version 0
            // files leave both at the values they had.
            if (version >= 1) DoFields(archive, it.TurboYellowConstantDuration, it.TurboRedConstantDuration);
        }},
        {0x095, kSaved, STORES(SFirstVersion(), it.AirControlDuration, it.AirControlMaxAngularSpeedY,
            it.AirControlZCoefFromAngularSpeed, it.AirControlNewModel7, it.AirControlYKeepFrictionCoef,
            it.AirControlYStopFrictionCoef, it.AirControlXStopFrictionCoef)},
        {0x096, kSaved, RUNS(DoEngine(it, archive))},
    },
};
// clang-format on

float ValueOfGear(std::span<const float> list, u32 gear)
{
    // A gear past the end gets the value of the last one: with 5 entries, gear 7 reads index 4.
    // The test for an empty list has to come first, since size() - 1 would wrap round to a huge
    // number. An empty list gives 0.
    return list.empty() ? 0 : list[std::min<size_t>(gear, list.size() - 1)];
}

// Run from tools as an action. The new top gear starts as a copy of the one below it, in the
// ratios and in both RPM limits, and can then be edited.
void CPlugVehicleCarPhyTuning::GearAdd()
{
    // Each list is handled by itself. An empty list has no last value to copy and stays empty, so
    // lengths of 6, 6 and 0 become 7, 7 and 0.
    for (CFastBuffer<float>* list : { &GearRatios, &AutoGearMaxRPMs, &AutoGearMinRPMs })
        if (!list->empty()) list->push_back(list->back());
}

// Takes the top gear off each list and so undoes GearAdd. Removing the last remaining gear leaves
// the lists empty, and GearAdd cannot fill them again, because it needs a value to copy.
void CPlugVehicleCarPhyTuning::GearSub()
{
    for (CFastBuffer<float>* list : { &GearRatios, &AutoGearMaxRPMs, &AutoGearMinRPMs })
        if (!list->empty()) list->pop_back();
}

// The curve gives the shape over speed and SlipAccelScale the size. Chunk 0x03D stores the curve,
// but no chunk in the table stores the scale.
float CPlugVehicleCarPhyTuning::GetAccelWhileSlipping(float speed) const
{
    return EvaluateAtSpeed(SlipAccelFromSpeed, speed) * SlipAccelScale;
}

float CPlugVehicleCarPhyTuning::GetDamperLoad(float damperLength) const
{
    // Negative when the minimum is the smaller length. The difference in the division below then
    // has the same sign, so the quotient comes out positive within the travel. Equal lengths would
    // mean dividing by 0, so the curve is read at 0 instead.
    const float travel = DamperLengthMin - DamperLengthMax;
    return EvaluateCurve(LoadFromDamperLength, travel == 0 ? 0 : (damperLength - DamperLengthMax) / travel);
}

// The curve is laid out over the distance to the pivot and its values are in km/h, so the result
// is converted before the driving code gets it. DoBurnout loads the curve without converting it.
float CPlugVehicleCarPhyTuning::GetDonutSpeed(float pivotDistance) const
{
    return SpeedFromKmh(EvaluateCurve(DonutSpeedFromDistance, pivotDistance));
}
