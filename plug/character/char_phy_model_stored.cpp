// Reads and writes the chunks of CPlugCharPhyModel, version by version.
#include "plug/character/char_phy_model.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "plug/physics/surface.h"

namespace {

// These structs are passed to DoFields in the place of values that only old files hold. They read such a value, and are
// never written.

struct SInputsInMps { // A curve whose input is a speed in metres per second. Reading converts the input to km/h.
    // The scaled result has to be a new curve, because the curve that is read can be shared with
    // other models. A key at speed 10 moves to 36 and keeps its value, since the second factor is
    // 1. A missing curve stays missing.
    void Archive(CClassicArchive& archive) { Curve = ScaledCurve(ReadField<CCurveRef>(archive), float(kKmhPerMps), 1); }
    // This refers to the member of the model, so the assignment in Archive reaches the model even
    // though the struct itself is a temporary that ends with the DoFields call.
    CCurveRef& Curve;
};

// The counterpart for curves whose values, not inputs, are speeds in km/h. The inputs are left
// alone and the values are divided by 3.6, so a key at input 5 with value 36 becomes a key at
// input 5 with value 10.
struct SValuesInKmh {
    void Archive(CClassicArchive& archive)
    {
        Curve = ScaledCurve(ReadField<CCurveRef>(archive), 1, float(1 / kKmhPerMps));
    }
    CCurveRef& Curve;
};

// Takes in a list that the model has no use for. Its length is part of the data, so it cannot be
// passed over with a fixed number of bytes. An empty list takes four bytes.
struct SOldList {
    void Archive(CClassicArchive& archive) { archive.DoArray(&Words); }
    std::vector<u32> Words;
};

// Reads or writes a curve of friction. Version 0 of the chunks that call this function has one friction for all speeds.
void DoFriction(CClassicArchive& archive, u32 version, CCurveRef& curve)
{
    // The old number becomes a curve, so the rest of the model can treat friction as a function of
    // speed whatever the version was. The callers pass the version of their own chunk, so version
    // 0 must mean a single number in each of those chunks.
    if (version == 0) return DoFields(archive, SCurveFromOldNumber{ curve });
    DoFields(archive, curve);
}

// Reads the single number that once told how jumps are triggered, and sets the members that have replaced it.
void ReadJumpKind(CClassicArchive& archive, CPlugCharPhyModel& model)
{
    using enum EJumpTrigger;
    // Indexed by the stored number, so the order of the entries is part of the file format.
    // Numbers 1 and 3 both give JumpAngle.
    constexpr EJumpTrigger kTriggers[] = { Jump, JumpAngle, JumpStop, JumpAngle };
    const u32 kind = ReadField<u32>(archive);
    // The number has already been taken from the archive here, so an unknown kind such as 4 leaves
    // all three members as they were and the next field is still read from the right place.
    if (kind >= std::size(kTriggers)) return;
    model.JumpTrigger = kTriggers[kind];
    // Kind 0 gives JumpModeFlag true and JumpMode 1. Kinds 1 to 3 give false and 2, so after
    // loading, kinds 1 and 3 can no longer be told apart.
    model.JumpModeFlag = kind == 0;
    model.JumpMode = kind == 0 ? 1 : 2;
}

} // namespace

void CPlugCharPhyModel::ArchiveHitShape(CClassicArchive& archive)
{
    DoFields(archive, HitShape);
    // After reading, the surface id is set to that of the player, whatever id the file held. Both
    // the shape and its inner surface may be absent, so both are tested before use. Writing leaves
    // the shape untouched.
    if (!archive.IsWriting && HitShape && HitShape->GetGmSurf())
        HitShape->GetGmSurf()->SetSurfaceId(u8(ESurfaceId::Player));
}

void CPlugCharPhyModel::ArchiveContextualActions(CClassicArchive& archive, u32 version)
{
    DoFields(archive, ContextualWalk_CrouchMaxSpeed, ContextualWalk_CrouchMaxPickHDist, ContextualWalk_RunMaxPickHDist,
             ContextualWalk_RunMaxPickVDist, ContextualWalk_JumpMaxPickVDist, ContextualFall_JumpMaxPickVDist);
    // Versions 0 and 1 end before this field, so a model read from them keeps the
    // ContextualActions it already had.
    if (version >= 2) DoFields(archive, ContextualActions);
}

void CPlugCharPhyModel::ArchiveJumpChain(CClassicArchive& archive)
{
    DoFields(archive, JumpChain, JumpChainStopAtMax, JumpChainMaxLandDeltaTime, JumpChainImpulseCoef1,
             JumpChainImpulseCoef2);
}

void CPlugCharPhyModel::ArchiveAuxCurves(CClassicArchive& archive, u32 version)
{
    DoFields(archive, AuxCurve1, AuxCurve3);
    // A temporary such as OldNod() or 0.f holds the place of a value that has no member any more.
    // Reading fills it and drops it, which keeps the following fields aligned. The type must match
    // the stored one, because it decides how many bytes are taken.
    if (version < 3) DoFields(archive, OldNod(), 0.f);
    if (version >= 1) DoFields(archive, AuxReal1, AuxReal2);
    if (version >= 2) DoFields(archive, AuxCurve4, AuxCurve5, AuxCurve6, AuxCurve7);
    // ReadJumpKind sets this same member from version 3 of the chunk that ArchiveBlow handles.
    // When a file holds both, the one read later decides.
    if (version >= 4) DoFields(archive, JumpModeFlag);
}

void CPlugCharPhyModel::ArchiveSlide(CClassicArchive& archive, u32 version)
{
    DoFields(archive, SlideAccelFromSpeed, SlideFrictionFromSpeed);
    if (version < 1) DoFields(archive, 0.f);
}

void CPlugCharPhyModel::ArchiveBlow(CClassicArchive& archive, u32 version)
{
    DoFields(archive, BlowAuxCurve);
    if (version >= 1) DoFields(archive, BlowCoef_Air);
    // The bool exists in version 2 alone, and the order of the two conditions matters: the read
    // must not happen for other versions, or the fields after it would shift. False leaves
    // JumpMode as it is.
    if (version == 2 && ReadField<bool>(archive)) JumpMode = 2;
    // Version 3 has a number in the place of the bool of version 2. From version 4 on, this chunk
    // holds neither, and JumpMode is stored by ArchiveStamina instead, from version 10 of its
    // chunk.
    if (version == 3) ReadJumpKind(archive, *this);
    if (version >= 5) DoFields(archive, BlowAuxReal);
    if (version >= 6) DoFields(archive, GlobalSpeedModifier);
    // The trailing 0.f has no upper version limit, so it belongs to the current layout too and is
    // still written.
    if (version >= 7) DoFields(archive, BlowCoef_DirectImpact, 0.f);
    if (version >= 8) DoFields(archive, BlowJump_AngleMinDeg, BlowJump_PureVertical);
    if (version >= 9) DoFields(archive, BlowHSpeedGainMaxFromHSpeed);
}

void CPlugCharPhyModel::ArchiveWalk(CClassicArchive& archive, u32 version)
{
    // The lines below follow the order of the fields in the file, which is not always the order in
    // which versions added them. A new field needs a new version and a condition of its own, and a
    // dropped one keeps its place through an upper limit.
    DoFields(archive, WalkAccelFromSpeed, WalkFrictionFromSpeed);
    if (version < 11) DoFields(archive, OldNod());
    if (version < 17) DoFields(archive, 0.f);
    DoFields(archive, WalkGravity);
    if (version >= 2) DoFields(archive, false);
    if (version == 3) DoFields(archive, 0.f);
    if (version >= 4) DoFields(archive, u32());
    if (version >= 5) DoFields(archive, WalkInertiaModel, WalkFrictionFromSpeed_Inertia);
    // Versions 6 to 8 carry two numbers and two references here, before the steering curve that
    // version 6 also introduced. Version 9 drops the four but keeps the curve.
    if (version >= 6 && version <= 8) DoFields(archive, 0.f, 0.f, OldNod(), OldNod());
    if (version >= 6) DoFields(archive, WalkSteerRadiusFromVel);
    if (version >= 7) DoFields(archive, StaminaGainRateFromSpeed_Walk, WalkSpeedCoefFromStaminaRatio);
    if (version >= 8) DoFields(archive, WalkSpeedCoefFromStaminaRatio_Rushing);
    if (version >= 9)
        DoFields(archive, WalkSteerYawDistMaxDeg, WalkSteerCoefFromYawDistNormed, WalkSteerSlowDownFromSpeed);
    if (version >= 10) DoFields(archive, WalkSteerSlowDownCoefFromSteer);
    // Version 12 stores the values of this curve in km/h and has a further reference after it.
    // From version 13 the curve is stored in the unit of the member, without that reference, so
    // exactly one of these two lines applies.
    if (version == 12) DoFields(archive, SValuesInKmh{ WalkFrictionFromMaxSpeedExceed }, OldNod());
    if (version >= 13) DoFields(archive, WalkFrictionFromMaxSpeedExceed);
    if (version >= 14) DoFields(archive, WalkStickToGround);
    if (version >= 15) DoFields(archive, WalkSpeedLossFromSpeedOnLandInWater);
    // These versions have one coefficient for a body in water. It is spread over a curve of
    // immersion depth: full speed at depth 0, the coefficient from 0.1 to 0.6, and 0.6 times the
    // coefficient at depth 1. A stored 0.5 gives the values 1, 0.5, 0.5 and 0.3. Version 19 stores
    // the whole curve in the same place.
    if (version >= 15 && version <= 18) {
        const float coef = ReadField<float>(archive);
        WalkSpeedCoefFromImmersionDepth = MakeCurve({ { 0, 1 }, { 0.1f, coef }, { 0.6f, coef }, { 1, coef * 0.6f } });
    }
    if (version >= 19) DoFields(archive, WalkSpeedCoefFromImmersionDepth);
    if (version >= 16) DoFields(archive, WalkSpeedLossFromSpeedOnLand);
    if (version >= 18) DoFields(archive, WalkFrictionCoefFromFilteredSpeed, FilteredSpeedAlphaCoef);
    if (version >= 20) DoFields(archive, WalkModel4_InertiaSpeed0, WalkModel4_InertiaSpeed1);
    // Version 20 added this reference together with the two inertia speeds, and version 23 removed
    // it. It comes before WalkModel4_BrakeFrictionCoef, so versions 21 and 22 read both, in this
    // order.
    if (version >= 20 && version <= 22) DoFields(archive, OldNod());
    if (version >= 21) DoFields(archive, WalkModel4_BrakeFrictionCoef);
    if (version >= 23) DoFields(archive, WalkToSlideSurf_Speed0, WalkToSlideSurf_Speed1, WalkToSlideSurf_Speed2);
}

void CPlugCharPhyModel::ArchiveFall(CClassicArchive& archive, u32 version)
{
    if (version < 3) DoFields(archive, OldNod());
    // With version 0, the words after the dropped reference are the friction as one number and
    // then the gravity. The stored numbers 2 and 9 give a friction curve whose first value is 2,
    // and a gravity of 9.
    DoFriction(archive, version, FallFrictionFromSpeed);
    DoFields(archive, FallGravity);
    if (version >= 2) DoFields(archive, FallHeightMax);
    if (version >= 4) DoFields(archive, FallFrictionCoefH, FallFrictionCoefV);
}

// Files store AttractorStartJumpHeight twice; the second one counts.
void CPlugCharPhyModel::ArchiveAttractor(CClassicArchive& archive, u32 version)
{
    DoFields(archive, OldNod(), OldNod(), AttractorStartJumpHeight);
    if (version < 2) DoFields(archive, 0.f);
    // This read overwrites the height that was read two steps earlier, so the order of the calls
    // decides which one stays. In a version 0 chunk with 1 in the first place and 3 in the second,
    // the height ends up as 3.
    DoFields(archive, AttractorStopDist, AttractorStartJumpHeight);
    if (version < 2) DoFields(archive, 0.f);
    DoFields(archive, AttractorMinLength, 0.f, AttractorStartJumpDist, AttractorRadius);
    // One slot with three layouts: a number in version 0, a reference in versions 1 to 3, and
    // nothing from version 4 on.
    if (version == 0) DoFields(archive, 0.f);
    if (version >= 1 && version <= 3) DoFields(archive, OldNod());
    // The checks for raycasts sit between flags that version 7 removed, which is why this
    // condition appears twice around AttractorCheckRaycast instead of once.
    if (version < 7) DoFields(archive, false, false, 0.f);
    DoFields(archive, AttractorCheckRaycast);
    if (version < 7) DoFields(archive, false);
    DoFields(archive, AttractorMaxLength, 0.f, AttractorForceKi);
    if (version >= 3) DoFields(archive, Attractor);
    if (version >= 5) DoFields(archive, AttractorAirControl);
    if (version == 5) DoFields(archive, 0.f);
    if (version >= 6) DoFields(archive, AttractorForceKa, AttractorFrictionFromSpeed);
    if (version >= 7) DoFields(archive, AttractorStartOnEvent);
    if (version >= 8) DoFields(archive, AttractorDisableFire);
}

void CPlugCharPhyModel::ArchiveFly(CClassicArchive& archive, u32 version)
{
    DoFields(archive, FlyAccelFromSpeed);
    DoFriction(archive, version, FlyFrictionFromSpeed);
}

void CPlugCharPhyModel::ArchiveClimb(CClassicArchive& archive, u32 version)
{
    DoFields(archive, ClimbAccelFromSpeed);
    DoFriction(archive, version, ClimbFrictionFromSpeed);
    DoFields(archive, ClimbWallCheckDist, ClimbKeepPressed);
}

void CPlugCharPhyModel::ArchiveSwim(CClassicArchive& archive, u32 version)
{
    DoFields(archive, SwimAccelFromSpeed);
    DoFriction(archive, version, SwimFrictionFromSpeed);
    if (version < 5) DoFields(archive, 0.f);
    if (version < 2) DoFields(archive, 0.f, 0.f);
    if (version >= 2) DoFields(archive, SwimArchimedesCoef, SwimArchimedesMaxDepth);
    // Version 3 alone stores the values in km/h. Version 2 and the versions from 4 on use the unit
    // of the member, so the next line has to leave out 3, or the curve would be read twice.
    if (version == 3) DoFields(archive, SValuesInKmh{ SwimFrictionFromMaxSpeedExceed });
    if (version == 2 || version >= 4) DoFields(archive, SwimFrictionFromMaxSpeedExceed);
    if (version >= 5)
        DoFields(archive, SwimArchimedesOffset, SwimImmersionDepthMin, SwimImmersionDepthMax, SwimEyesHeight);
}

void CPlugCharPhyModel::ArchiveCrouch(CClassicArchive& archive, u32 version)
{
    DoFields(archive, CrouchAccelFromSpeed);
    DoFriction(archive, version, CrouchFrictionFromSpeed);
    DoFields(archive, CrouchEyesHeight);
    if (version >= 2) DoFields(archive, CrouchCoefDecSpeed);
}

void CPlugCharPhyModel::ArchiveWallJump(CClassicArchive& archive, u32 version)
{
    DoFields(archive, WallJump, WallJumpEasy, WallJumpCheckDist, WallJumpHeight, WallJumpDist, WallJumpClampSpeedV);
    if (version >= 1) DoFields(archive, WallJumpMaxValidAngle);
    // Version 5 reads an unused word here and a second one after WallJumpCoefFromSpeedV. Versions
    // 2 to 4 have just this one, and version 6 has neither.
    if (version >= 2 && version <= 5) DoFields(archive, u32());
    if (version >= 3) DoFields(archive, StaminaCost_WallJump, WallJumpAuxNat, WallJumpImpulseCoefFromStaminaRatio);
    if (version >= 4) DoFields(archive, WallJumpReloadTime, WallJumpCoefFromSpeedV);
    if (version == 5) DoFields(archive, u32());
    if (version >= 6) DoFields(archive, WallJumpCoefFromFaceAngle);
}

void CPlugCharPhyModel::ArchiveDoubleJump(CClassicArchive& archive)
{
    DoFields(archive, DoubleJump, DoubleJumpHeight, DoubleJumpReqSpeedMin, DoubleJumpReqSpeedMax);
}

void CPlugCharPhyModel::ArchiveJump(CClassicArchive& archive, u32 version)
{
    DoFields(archive, JumpHeightFromSpeed);
    // Before version 6 this was one number for all speeds. It fills the same place in the file as
    // the curve that follows from version 6 on.
    if (version < 6) DoFields(archive, SCurveFromOldNumber{ JumpSpeedDropFromHSpeed });
    if (version >= 6) DoFields(archive, JumpSpeedDropFromHSpeed);
    if (version >= 1) DoFields(archive, JumpInputPitchAngle);
    if (version >= 2) DoFields(archive, JumpTrigger, JumpAuxNat);
    if (version >= 4) DoFields(archive, JumpHeightCoef, StaminaCost_Jump, JumpImpulseCoefFromStaminaRatio);
    // The old 1.2 is replaced by 1.44, which is its square, while other stored values are kept.
    // Version 14 and later mean 1.2 when they say 1.2. The test has to come after the line that
    // reads the coefficient, and it allows for rounding.
    if (version >= 4 && version <= 13 && RealsAreNearlyEqual(JumpHeightCoef, 1.2f)) JumpHeightCoef = 1.44f;
    if (version >= 5) DoFields(archive, JumpAnticipationDelay);
    if (version >= 7) DoFields(archive, JumSpeedDropCoefFromSpeed_Stamina);
    // Version 8 has two references to drop, one from this line and one from the next. Versions 9
    // and 10 have one.
    if (version == 8) DoFields(archive, OldNod());
    if (version >= 8 && version <= 10) DoFields(archive, OldNod());
    if (version >= 9) DoFields(archive, JumpSpeedGain_MaxSpeedCoef);
    if (version >= 10) DoFields(archive, JumpDisableUnderground);
    if (version == 12) DoFields(archive, 0.f);
    // The curve of version 13 stands before the one that version 12 introduced, in the place where
    // version 12 has a plain number. Sorting these lines by version would misread the chunk.
    if (version >= 13) DoFields(archive, JumpCoefFromImmersionDepth);
    if (version >= 12) DoFields(archive, JumpSpeedDropFromHSpeed_Water);
    if (version >= 14) DoFields(archive, JumpMultiFrame, JumpMultiFrameCoefs);
    if (version >= 15) DoFields(archive, JumpSpeedGain_MaxFromFilteredSpeed);
}

void CPlugCharPhyModel::ArchiveStamina(CClassicArchive& archive, u32 version)
{
    DoFields(archive, StaminaMaxDefault);
    if (version < 2) DoFields(archive, 0.f);
    // ArchiveWalk stores this member as a full curve from version 7 of its own chunk. If a file
    // has both, the chunk that is read last sets the member.
    if (version < 13) DoFields(archive, SCurveFromOldNumber{ StaminaGainRateFromSpeed_Walk });
    DoFields(archive, StaminaLossRateWhenRunning, StaminaAuxCurve);
    // This cost and the impulse curve two lines below are also stored by ArchiveJump, from version
    // 4 of its chunk. Here they end with version 11.
    if (version >= 1 && version <= 11) DoFields(archive, StaminaCost_Jump);
    if (version >= 2 && version <= 13) DoFields(archive, OldNod());
    if (version >= 3 && version <= 11) DoFields(archive, JumpImpulseCoefFromStaminaRatio);
    if (version >= 4 && version <= 13) DoFields(archive, 0.f);
    if (version >= 5) DoFields(archive, StaminaLossRateWhenGliding);
    if (version >= 6 && version <= 12) DoFields(archive, OldNod());
    if (version >= 7 && version <= 12) DoFields(archive, OldNod(), OldNod());
    // The numbers in these names do not follow the order in the file: here 2 is followed by 6, and
    // the group of version 10 has 1, 5, 3, 4. Putting them in numeric order would swap tunings
    // without any error, since they have the same type.
    if (version >= 8)
        DoFields(archive, StaminaAuxNat1, StaminaAuxReal2, StaminaAuxReal6, StaminaAuxReal7, StaminaAuxReal8,
                 StaminaAuxReal9, StaminaAuxReal10, StaminaAuxReal11, StaminaAuxReal12);
    if (version == 9 || version == 10) DoFields(archive, OldReals<4>());
    if (version >= 10)
        DoFields(archive, JumpMode, StaminaAuxNat2, StaminaAuxReal1, StaminaAuxReal5, StaminaAuxReal3, StaminaAuxReal4);
    if (version >= 13) DoFields(archive, StaminaGainRateGlobalCoef);
}

void CPlugCharPhyModel::ArchiveGliding(CClassicArchive& archive, u32 version)
{
    DoFields(archive, GlidingAccelCoefFromVerticalSpeed, GlidingAccelCoefFromDistanceToGround,
             GlidingAccelCoefFromGlidingDuration);
    // These versions store vertical before forward, each as one number. Version 3 stores curves,
    // places them after GlidingEnduranceCoef, and has forward first. Version 0 has neither of
    // them.
    if (version == 1 || version == 2)
        DoFields(archive, SCurveFromOldNumber{ GlidingVerticalAccelBaseFromHSpeed },
                 SCurveFromOldNumber{ GlidingForwardAccelBaseFromHSpeed });
    if (version >= 2) DoFields(archive, GlidingAuxNat);
    if (version >= 3)
        DoFields(archive, GlidingEnduranceCoef, GlidingForwardAccelBaseFromHSpeed, GlidingVerticalAccelBaseFromHSpeed);
}

void CPlugCharPhyModel::ArchiveAirControl(CClassicArchive& archive, u32 version)
{
    DoFields(archive, AirControlAccelFromAirControlSpeed, AirControlFrictionFromAirControlSpeed);
    // Version 2 puts the curve of the next line in the place of this number.
    if (version == 1) DoFields(archive, 0.f);
    if (version >= 2) DoFields(archive, AirControlInHDirCoefFromHVel);
    if (version >= 3) DoFields(archive, AirControlRemoveFrontAccelCoefFromSpeed);
}

void CPlugCharPhyModel::ArchiveSimulation(CClassicArchive& archive, u32 version)
{
    DoFields(archive, SimMoveMinDist);
    if (version < 5) DoFields(archive, 0.f);
    DoFields(archive, SlideMove_MaxIterCount);
    if (version < 5) DoFields(archive, false, 0.f, 0.f);
    if (version >= 1 && version <= 4) DoFields(archive, false);
    if (version >= 1) DoFields(archive, SlideMove_ReClipVel);
    if (version >= 2)
        DoFields(archive, RestSpeed, CommonFrictionFromMaxSpeedExceed, ActionEventMinDeltaTime, GroundCheckDist,
                 GroundLegsUpSpeed, GroundLegsDownSpeed, GroundCheckRadius);
    // Version 2 does store a radius, but the value just read is replaced by the radius of the move
    // shape. That is the radius the model holds at this moment, so a move shape read later in the
    // file does not change the result.
    if (version == 2) GroundCheckRadius = MoveShapeRadius;
    if (version >= 4) DoFields(archive, GroundCheckVelYMax);
    if (version >= 6) DoFields(archive, SlideMove_DisableVerticalBumpInAirState);
}

void CPlugCharPhyModel::ArchiveCamera(CClassicArchive& archive, u32 version)
{
    DoFields(archive, EyesHeight, CamFpsFovFromHSpeed, CamTpsFovFromHSpeed, CameraZoomingEffectFovCoeffFromTime);
    if (version >= 1) archive.DoUnversionedNodList(&RecoilModels);
    if (version >= 2)
        DoFields(archive, u32(), CamFpsFovInc_SpeedCoef, CamFpsFovInc_MinSpeed, CamFpsFovInc_MaxSpeed,
                 CamFpsFovDec_SpeedCoef, CamFpsFovDec_MinSpeed, CamFpsFovDec_MaxSpeed);
}

void CPlugCharPhyModel::ArchiveMaterials(CClassicArchive& archive)
{
    DoFields(archive, Materials);
    // SetMaterials takes the list just read and drops entries of other classes. It also runs for a
    // null reference, after which the model still has a list.
    if (!archive.IsWriting) SetMaterials(Materials.Get());
}

void CPlugCharPhyModel::ArchiveMoveShape(CClassicArchive& archive)
{
    DoFields(archive, MoveShapeType, MoveShapeRadius, MoveShapeHeight);
}

void CPlugCharPhyModel::ArchiveLaserJump(CClassicArchive& archive, u32 version)
{
    // The fields are read even when their values are replaced below, because the archive has to
    // move past them.
    DoFields(archive, LaserJump, LaserJumpHeightFromSpeed);
    if (version >= 1) DoFields(archive, LaserJumpInertiaCoef);
    if (version >= 2) return;
    // Below version 2, the model gets these values, whatever the file contains.
    LaserJumpInertiaCoef = 0.6f;
    LaserJumpHeightFromSpeed = MakeCurve({ { 0, 0 }, { 50, 8 } });
}

void CPlugCharPhyModel::ArchiveSlideSurf(CClassicArchive& archive, u32 version)
{
    DoFields(archive, SlideSurf, SlideSurfFrictionFromSpeed, SlideSurfFrictionCoefFromPrepDurationMs,
             SlideSurfJumpCoefFromPrepDurationMs);
    // This number sits between the fields of version 0 and the turn force of version 1, so
    // versions 1 to 4 must drop it before reading the turn force.
    if (version < 5) DoFields(archive, 0.f);
    if (version >= 1) DoFields(archive, SlideSurfTurnForceFromSpeed);
    if (version >= 2 && version <= 4) DoFields(archive, u32());
    if (version >= 2) DoFields(archive, SlideSurfGroundCheckVelYMax);
    if (version >= 3) DoFields(archive, SlideSurfCrouchCoefIncSpeed);
    if (version >= 4) DoFields(archive, SlideSurfJumpCoefFromSpeed, SlideSurfJumpCoefFromVSpeed);
    if (version >= 6) DoFields(archive, SlideSurfBrakeForceFromSpeed, SlideSurfLegAbsorb);
}

// The functions below read chunks that are no longer written.

void CPlugCharPhyModel::ReadFirstBasics(CClassicArchive& archive)
{
    DoFields(archive, OldReals<7>(), SCurveFromOldNumber{ WalkFrictionFromSpeed },
             SCurveFromOldNumber{ FallFrictionFromSpeed }, WalkGravity, FallGravity, EyesHeight, 0.f);
}

void CPlugCharPhyModel::ReadBasics(CClassicArchive& archive, u32 version)
{
    // This comes first because the old chunk begins with the same fields, and because the fly
    // friction below is taken from the walk friction set here.
    ReadFirstBasics(archive);
    DoFields(archive, 0.f, 0.f, DoubleJump);
    if (version >= 2) DoFields(archive, OldReals<3>());
    // The file has no fly friction of its own. The walk friction has just been made from a number,
    // so its first key exists and holds that number. A stored 1 gives a fly friction of 1 at all
    // speeds.
    if (version >= 2) FlyFrictionFromSpeed = FlatCurve(WalkFrictionFromSpeed->Track.Keys[0].Value);
    if (version >= 3) DoFields(archive, false, 0.f, DoubleJumpReqSpeedMin, DoubleJumpReqSpeedMax);
    if (version >= 4) DoFields(archive, u32());
    if (version >= 5) DoFields(archive, WallJump, WallJumpCheckDist, 0.f, 0.f);
    if (version >= 6) DoFields(archive, false, u8(), 0.f);
}

void CPlugCharPhyModel::ReadStaminaReals(CClassicArchive& archive, u32 version)
{
    // The same four members are stored by ArchiveStamina from version 8 of its chunk.
    DoFields(archive, StaminaAuxReal9, StaminaAuxReal10, StaminaAuxReal11, StaminaAuxReal12);
    if (version >= 1) DoFields(archive, OldReals<4>());
}

// In old files this one chunk holds most of the model. In versions 35 and 41 its topics moved into chunks of their own.
void CPlugCharPhyModel::ReadAllInOne(CClassicArchive& archive, u32 version)
{
    // Both ends of the range count. The field objects are built for each call, but nothing is read
    // when the version lies outside. The calls must stay in file order, and a version is read
    // correctly only if the ranges that include it add up to its layout. Version 41 falls in none
    // of them, so it reads nothing.
    const auto in = [&](u32 first, u32 last, auto&&... fields) {
        if (first <= version && version <= last) DoFields(archive, fields...);
    };
    in(0, 40, 0.f, 0.f);
    in(0, 33, 0.f);
    in(0, 34, 0.f);
    in(0, 40, 0.f);
    // Versions up to 30 hold the walk friction twice, as a number here and as a curve on the next
    // line. The curve is read second and replaces the number.
    in(0, 30, SCurveFromOldNumber{ WalkFrictionFromSpeed });
    in(0, 34, SInputsInMps{ WalkFrictionFromSpeed }, WalkGravity);
    in(3, 40, 0.f, 0.f);
    // Version 5 reads this group here and the same three types again further down, where the range
    // ends at 5. Other versions have at most one of the two.
    in(5, 5, u32(), 0.f, 0.f);
    in(4, 34, 0.f, 0.f, ClimbWallCheckDist);
    in(0, 40, false, OldReals<3>());
    in(1, 40, u32());
    in(7, 34, 0.f, SCurveFromOldNumber{ JumpSpeedDropFromHSpeed });
    in(8, 40, 0.f);
    in(0, 34, 0.f, SCurveFromOldNumber{ FallFrictionFromSpeed }, FallGravity);
    in(0, 34, DoubleJump, 0.f, DoubleJumpReqSpeedMin, DoubleJumpReqSpeedMax);
    in(2, 34, u32());
    in(0, 34, WallJump, WallJumpCheckDist, 0.f, 0.f);
    in(2, 40, u32());
    in(9, 34, 0.f);
    in(0, 40, false, 0.f);
    in(0, 34, 0.f, 0.f);
    in(0, 40, u8());
    in(5, 40, GroundCheckDist);
    in(0, 34, 0.f, 0.f, SCurveFromOldNumber{ FlyFrictionFromSpeed }, 0.f);
    in(0, 5, u32(), 0.f, 0.f);
    in(0, 40, EyesHeight, 0.f);
    in(3, 40, ActionEventMinDeltaTime);

    in(10, 34, u32(), SInputsInMps{ WalkAccelFromSpeed });
    in(11, 34, OldNod());
    in(12, 34, OldNod(), SInputsInMps{ SlideAccelFromSpeed });
    in(12, 34, SInputsInMps{ ClimbAccelFromSpeed }, SInputsInMps{ FlyAccelFromSpeed });
    in(13, 34, SCurveFromOldNumber{ ClimbFrictionFromSpeed }, AuxCurve1);
    in(14, 40, 0.f);
    in(15, 34, SInputsInMps{ JumpHeightFromSpeed }, OldNod(), DoubleJumpHeight);
    in(15, 34, WallJumpHeight, WallJumpDist, u8(), 0.f, 0.f);
    // The range is split in three because the values of version 37 alone are in km/h. A value of
    // 36 there becomes 10, while versions 16 to 36 and 38 to 40 are taken as they are.
    in(16, 36, CommonFrictionFromMaxSpeedExceed);
    in(37, 37, SValuesInKmh{ CommonFrictionFromMaxSpeedExceed });
    in(38, 40, CommonFrictionFromMaxSpeedExceed);
    in(17, 40, RestSpeed);
    in(18, 34, WallJumpEasy);
    in(19, 34, SInputsInMps{ SwimAccelFromSpeed }, SCurveFromOldNumber{ SwimFrictionFromSpeed }, 0.f, 0.f);
    in(20, 34, AttractorMaxLength, 0.f, 0.f);
    in(21, 34, AttractorRadius, 0.f, false, false, 0.f, false, AttractorCheckRaycast, false);
    in(22, 34, ClimbKeepPressed);
    // Each list brings its own length, so chunks of versions 23 to 30 vary in size. Version 31
    // ends them and starts to store the materials.
    in(23, 30, std::array<SOldList, 5>());
    in(24, 34, SInputsInMps{ CrouchAccelFromSpeed }, 0.f, CrouchEyesHeight);
    in(25, 34, OldNod(), OldNod(), AttractorStartJumpHeight, 0.f, AttractorStopDist);
    in(25, 34, AttractorStartJumpHeight, 0.f, AttractorMinLength, 0.f);
    in(26, 40, 0.f, 0.f);
    in(27, 40, CamFpsFovFromHSpeed, CamTpsFovFromHSpeed);
    in(28, 34, AttractorStartJumpDist, WallJumpClampSpeedV);
    in(29, 39, SimMoveMinDist, false, 0.f, SlideMove_MaxIterCount, 0.f, 0.f);
    in(30, 34, 0.f);
    // This calls the function of the separate chunk, so the list of an old file goes through
    // SetMaterials as well.
    if (version >= 31 && version <= 40) ArchiveMaterials(archive);
    in(32, 32, false, OldNod());
    // Versions 37 and 38 do not store this curve, hence the two ranges. A model read from them
    // keeps the curve it had.
    in(36, 36, CameraZoomingEffectFovCoeffFromTime);
    in(39, 40, CameraZoomingEffectFovCoeffFromTime);
}
