/*
 * Describes the character's tunings to the tools and the file format, and builds collision shapes
 * from them. The member table exposes the fields, some through accessors, and the chunk table
 * passes each chunk to an Archive or Read function or lists its values in place. Chunks marked
 * kReadOnly serve loading alone, while kSaved chunks are written too. The constructor supplies the
 * objects that the rest relies on. The Create functions compute a new shape from the current
 * fields on each call, so a shape made earlier does not follow a later change.
 */
#include "plug/character/char_phy_model.h"

#include "core/members/member_tags.h"
#include "plug/character/char_phy_material.h"
#include "plug/character/char_phy_recoil_model.h"
#include "plug/physics/strict_version.h"

// The names stand in the order of the enumerators, which count from 0: Classic is 0 and Model4 is
// 3. A new enumerator needs its name at the same position.
template <>
inline constexpr SMwEnum EnumOf<EWalkInertiaModel> = { "EWalkInertiaModel::",
                                                       { "Classic", "Model2", "Model3", "Model4" } };
// Six names for six enumerators, matched by position alone, so reordering one list without the
// other would show the wrong trigger in tools.
template <>
inline constexpr SMwEnum EnumOf<EJumpTrigger> = {
    "EJumpTrigger::", { "Jump", "JumpAngle", "JumpStop", "JumpStopAniso", "MoveOpposed", "ReleasePress" }
};
template <> inline constexpr SMwEnum EnumOf<EMoveShapeType> = { "EMoveShapeType::", { "MultiSphere", "Capsule" } };

// clang-format off
MW_CLASS_TABLE(CPlugCharPhyModel) = {
    .ClassId = 0x090C9000,
    .Factory = MwNew<CPlugCharPhyModel>,
    .Members = {
        FIELD(GlobalSpeedModifier),
        FIELD(WalkStickToGround),
        FIELD(WalkGravity),
        FIELD(WalkAccelFromSpeed),
        FIELD(WalkSpeedCoefFromStaminaRatio),
        FIELD(WalkSpeedCoefFromStaminaRatio_Rushing),
        FIELD(WalkFrictionFromMaxSpeedExceed),
        FIELD(WalkInertiaModel),
        FIELD(WalkFrictionFromSpeed_Inertia),
        FIELD(WalkFrictionCoefFromFilteredSpeed),
        FIELD(WalkAccelCoefFromMicroStamina),
        FIELD(MicroStaminaWishMoveDistCoefFromAgeMs),
        FIELD(MicroStaminaDurationMaxMs),
        FIELD(MicroStaminaWishMoveDistMaxCoef),
        FIELD(WalkSteerRadiusFromVel, .Tags = kStartsGroup),
        FIELD(WalkSteerYawDistMaxDeg),
        FIELD(WalkSteerCoefFromYawDistNormed),
        FIELD(WalkSteerSlowDownFromSpeed),
        FIELD(WalkSteerSlowDownCoefFromSteer),
        FIELD(WalkSpeedLossFromSpeedOnLand),
        FIELD(WalkSpeedCoefFromImmersionDepth),
        FIELD(WalkSpeedLossFromSpeedOnLandInWater),
        FIELD(FilteredSpeedAlphaCoef),
        FIELD(WalkModel4_InertiaSpeed0),
        FIELD(WalkModel4_InertiaSpeed1),
        FIELD(WalkModel4_BrakeFrictionCoef),
        FIELD(WalkToSlideSurf_Speed0),
        FIELD(WalkToSlideSurf_Speed1),
        FIELD(WalkToSlideSurf_Speed2),
        FIELD(CrouchAccelFromSpeed),
        FIELD(CrouchFrictionFromSpeed),
        FIELD(CrouchCoefDecSpeed),
        FIELD(FallFrictionFromSpeed),
        FIELD(FallGravity),
        FIELD(FallHeightMax),
        FIELD(FallFrictionCoefH),
        FIELD(FallFrictionCoefV),
        FIELD(AirControlRemoveFrontAccelCoefFromSpeed),
        FIELD(AirControlAccelFromAirControlSpeed),
        FIELD(AirControlFrictionFromAirControlSpeed),
        FIELD(AirControlInHDirCoefFromHVel),
        FIELD(SlideAccelFromSpeed),
        FIELD(SlideFrictionFromSpeed),
        FIELD(SlideSurf, .Tags = kStartsGroup),
        FIELD(SlideSurfTurnForceFromSpeed),
        FIELD(SlideSurfBrakeForceFromSpeed),
        FIELD(SlideSurfFrictionFromSpeed),
        FIELD(SlideSurfFrictionCoefFromPrepDurationMs),
        FIELD(SlideSurfJumpCoefFromPrepDurationMs),
        FIELD(SlideSurfJumpCoefFromSpeed),
        FIELD(SlideSurfJumpCoefFromVSpeed),
        FIELD(SlideSurfGroundCheckVelYMax),
        FIELD(SlideSurfCrouchCoefIncSpeed),
        FIELD(SlideSurfLegAbsorb),
        FIELD(ClimbAccelFromSpeed),
        FIELD(ClimbWallCheckDist),
        FIELD(ClimbFrictionFromSpeed),
        FIELD(ClimbKeepPressed),
        FIELD(FlyAccelFromSpeed),
        FIELD(FlyFrictionFromSpeed),
        FIELD(SwimAccelFromSpeed),
        FIELD(SwimFrictionFromSpeed),
        FIELD(SwimFrictionFromMaxSpeedExceed),
        FIELD(SwimArchimedesCoef),
        FIELD(SwimArchimedesMaxDepth),
        FIELD(SwimArchimedesOffset),
        FIELD(SwimImmersionDepthMin),
        FIELD(SwimImmersionDepthMax),
        FIELD(JumpHeightCoef, .Tags = kStartsGroup),
        FIELD(JumpAnticipationDelay),
        FIELD(JumpHeightFromSpeed),
        FIELD(JumpSpeedGain_MaxSpeedCoef),
        FIELD(JumpSpeedGain_MaxFromFilteredSpeed),
        FIELD(JumpSpeedDropFromHSpeed),
        FIELD(JumpSpeedDropFromHSpeed_Water),
        FIELD(JumSpeedDropCoefFromSpeed_Stamina),
        FIELD(JumpInputPitchAngle),
        FIELD(JumpTrigger),
        FIELD(JumpReleasePressDelayMs),
        FIELD(JumpImpulseCoefFromStaminaRatio),
        FIELD(JumpDisableUnderground),
        FIELD(JumpCoefFromImmersionDepth),
        FIELD(JumpMultiFrame),
        FIELD(JumpMultiFrameCoefs),
        FIELD(JumpMultiFrameMinDelayBeforeCheckGround),
        FIELD(JumpChain, .Tags = kStartsGroup),
        FIELD(JumpChainStopAtMax),
        FIELD(JumpChainMaxLandDeltaTime),
        FIELD(JumpChainImpulseCoef1),
        FIELD(JumpChainImpulseCoef2),
        FIELD(DoubleJump, .Tags = kStartsGroup),
        FIELD(DoubleJumpHeight),
        FIELD(DoubleJumpReqSpeedMin),
        FIELD(DoubleJumpReqSpeedMax),
        FIELD(PowerJumpEnabledUnderground, .Tags = kStartsGroup),
        FIELD(PowerJumpInAirState),
        FIELD(PowerJumpFixVel),
        FIELD(PowerJumpDistMax),
        FIELD(LaserJump, .Tags = kStartsGroup),
        FIELD(LaserJumpHeightFromSpeed),
        FIELD(LaserJumpInertiaCoef),
        FIELD(LaserJumpCoefFromSegmentDist),
        FIELD(ClingUnderground, .Tags = kStartsGroup),
        FIELD(FireMaxImmersionDepth),
        FIELD(WallJump, .Tags = kStartsGroup),
        FIELD(WallJumpEasy),
        FIELD(WallJumpCheckDist),
        FIELD(WallJumpHeight),
        FIELD(WallJumpDist),
        FIELD(WallJumpClampSpeedV),
        FIELD(WallJumpMaxValidAngle),
        FIELD(WallJumpCoefFromFaceAngle),
        FIELD(WallJumpReloadTime),
        FIELD(WallJumpCoefFromSpeedV),
        FIELD(WallJumpImpulseCoefFromStaminaRatio),
        FIELD(Attractor, .Tags = kStartsGroup),
        FIELD(AttractorStartOnEvent),
        FIELD(AttractorStartJumpHeight),
        FIELD(AttractorStartJumpDist),
        FIELD(AttractorStopDist),
        FIELD(AttractorStopJumpHeight),
        FIELD(AttractorRadius),
        FIELD(AttractorMinLength),
        FIELD(AttractorMaxLength),
        FIELD(AttractorCheckRaycast),
        FIELD(AttractorForceKi),
        FIELD(AttractorForceKa),
        FIELD(AttractorFrictionFromSpeed),
        FIELD(AttractorAirControl),
        FIELD(AttractorMoveMinDist),
        FIELD(AttractorDisableFire),
        FIELD(RestSpeed, .Tags = kStartsGroup),
        FIELD(CommonFrictionFromMaxSpeedExceed),
        FIELD(GroundCheckDist),
        FIELD(GroundLegsUpSpeed),
        FIELD(GroundLegsDownSpeed),
        FIELD(GroundCheckRadius),
        FIELD(GroundCheckVelYMax),
        FIELD(EyesHeight, .Tags = kStartsGroup),
        FIELD(CrouchEyesHeight),
        FIELD(SwimEyesHeight),
        FIELD(MoveShapeType),
        FIELD(MoveShapeRadius),
        FIELD(MoveShapeHeight),
        VALUE(float, PvPSurfRadius, GET(GetPvPSurfRadius), SET(SetPvPSurfRadius)),
        VALUE(float, PvPSurfHeight, GET(GetPvPSurfHeight), SET(SetPvPSurfHeight)),
        NODE(HitShape, CPlugSurface),
        FIELD(ActionEventMinDeltaTime),
        FIELD(SimMoveMinDist, .Tags = kStartsGroup),
        FIELD(SlideMove_MaxIterCount),
        FIELD(SlideMove_ReClipVel),
        FIELD(SlideMove_DisableVerticalBumpInAirState),
        FIELD(ContextualActions, .Tags = kStartsGroup),
        FIELD(ContextualWalk_CrouchMaxSpeed),
        FIELD(ContextualWalk_CrouchMaxPickHDist),
        FIELD(ContextualWalk_RunMaxPickHDist),
        FIELD(ContextualWalk_RunMaxPickVDist),
        FIELD(ContextualWalk_JumpMaxPickVDist),
        FIELD(ContextualFall_JumpMaxPickVDist),
        FIELD(BlowCoef_Air),
        FIELD(BlowCoef_DirectImpact),
        FIELD(BlowJump_AngleMinDeg),
        FIELD(BlowJump_PureVertical),
        FIELD(BlowHSpeedGainMaxFromHSpeed),
        FIELD(CamFpsFovFromHSpeed),
        FIELD(CamFpsFovInc_SpeedCoef),
        FIELD(CamFpsFovInc_MinSpeed),
        FIELD(CamFpsFovInc_MaxSpeed),
        FIELD(CamFpsFovDec_SpeedCoef),
        FIELD(CamFpsFovDec_MinSpeed),
        FIELD(CamFpsFovDec_MaxSpeed),
        FIELD(CamCrouchOffsetY),
        FIELD(CamTpsFovFromHSpeed),
        FIELD(CameraZoomingEffectFovCoeffFromTime),
        NODE(RecoilModels, CPlugCharPhyRecoilModel, .Access = kReadWrite | kAdd | kRemove,
             .ElementName = "RecoilModel"),
        VALUE(u32, StaminaMaxDefault, .Tags = kStartsGroup, .Min = 0, .Max = 65535,
              GET(GetStaminaMaxDefault), SET(SetStaminaMaxDefault)),
        FIELD(StaminaGainRateGlobalCoef),
        FIELD(StaminaGainRateFromSpeed_Walk),
        FIELD(StaminaLossRateWhenRunning),
        FIELD(StaminaLossRateWhenGliding),
        FIELD(StaminaCost_Jump),
        FIELD(StaminaCost_WallJump),
        FIELD(StaminaCost_FlipJump),
        FIELD(StaminaCost_PowerJump),
        FIELD(GlidingAccelCoefFromGlidingDuration),
        FIELD(GlidingAccelCoefFromVerticalSpeed),
        FIELD(GlidingAccelCoefFromDistanceToGround),
        FIELD(GlidingForwardAccelBaseFromHSpeed),
        FIELD(GlidingVerticalAccelBaseFromHSpeed),
        FIELD(GlidingEnduranceCoef),
        FIELD(GlidingPenaltyFromBlowLastTime),
        NODE(Materials, CMwRefBuffer, SET(SetMaterials)),
        FIELD(Dbg1),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.ModelId)},
        {0x001, kReadOnly, STORES(OldReals<5>())},
        {0x002, kReadOnly, STORES(u32(), u32(), u32(), 0.f, 0.f)},
        {0x003, kReadOnly, STORES(u32(), u32(), u32(), 0.f, 0.f, u32(), 0.f, 0.f)},
        {0x004, kReadOnly, STORES(0.f)},
        {0x005, kReadOnly, STORES(0.f, 0.f)},
        {0x006, kReadOnly, VERSIONED_STRICT(0, DoFields(archive, u32(), u32(), u32(), 0.f, 0.f, u32(), u32(), 0.f, 0.f))},
        {0x007, kReadOnly, RUNS(it.ReadFirstBasics(archive))},
        {0x008, kReadOnly, RUNS(it.ReadFirstBasics(archive); DoFields(archive, 0.f, 0.f))},
        {0x009, kSaved, RUNS(it.ArchiveHitShape(archive))},
        {0x00A, kReadOnly, STORES(OldNod())},
        {0x00B, kReadOnly, VERSIONED_STRICT(7, it.ReadBasics(archive, version))},
        {0x00C, kReadOnly, VERSIONED_STRICT(41, it.ReadAllInOne(archive, version))},
        {0x00D, kSaved, VERSIONED_STRICT(2, it.ArchiveContextualActions(archive, version))},
        {0x00E, kSaved, VERSIONED_STRICT(0, it.ArchiveJumpChain(archive))},
        {0x00F, kSaved, VERSIONED_STRICT(4, it.ArchiveAuxCurves(archive, version))},
        {0x010, kSaved, VERSIONED_STRICT(1, it.ArchiveSlide(archive, version))},
        {0x011, kSaved, VERSIONED_STRICT(9, it.ArchiveBlow(archive, version))},
        {0x012, kSaved, VERSIONED_STRICT(23, it.ArchiveWalk(archive, version))},
        {0x013, kSaved, VERSIONED_STRICT(4, it.ArchiveFall(archive, version))},
        {0x014, kSaved, VERSIONED_STRICT(8, it.ArchiveAttractor(archive, version))},
        {0x015, kSaved, VERSIONED_STRICT(1, it.ArchiveFly(archive, version))},
        {0x016, kSaved, VERSIONED_STRICT(1, it.ArchiveClimb(archive, version))},
        {0x017, kSaved, VERSIONED_STRICT(5, it.ArchiveSwim(archive, version))},
        {0x018, kSaved, VERSIONED_STRICT(2, it.ArchiveCrouch(archive, version))},
        {0x019, kSaved, VERSIONED_STRICT(6, it.ArchiveWallJump(archive, version))},
        {0x01A, kSaved, VERSIONED_STRICT(0, it.ArchiveDoubleJump(archive))},
        {0x01B, kSaved, VERSIONED_STRICT(15, it.ArchiveJump(archive, version))},
        {0x01C, kSaved, VERSIONED_STRICT(14, it.ArchiveStamina(archive, version))},
        {0x01D, kSaved, VERSIONED_STRICT(3, it.ArchiveGliding(archive, version))},
        {0x01E, kReadOnly, VERSIONED_STRICT(1, it.ReadStaminaReals(archive, version))},
        {0x01F, kSaved, VERSIONED_STRICT(3, it.ArchiveAirControl(archive, version))},
        {0x020, kSaved, VERSIONED_STRICT(1, DoFields(archive, it.StaminaCost_FlipJump))},
        {0x021, kReadOnly, RUNS(it.ArchiveMoveShape(archive))},
        {0x022, kSaved, VERSIONED_STRICT(6, it.ArchiveSimulation(archive, version))},
        {0x023, kSaved, VERSIONED_STRICT(2, it.ArchiveCamera(archive, version))},
        {0x024, kSaved, VERSIONED_STRICT(0, it.ArchiveMaterials(archive))},
        {0x025, kSaved, VERSIONED_STRICT(0, it.ArchiveMoveShape(archive))},
        {0x026, kSaved, VERSIONED_STRICT(2, it.ArchiveLaserJump(archive, version))},
        {0x027, kSaved, VERSIONED_STRICT(6, it.ArchiveSlideSurf(archive, version))},
    },
};
// clang-format on

template <class Surf> static std::shared_ptr<Surf> NewPlayerSurf()
{
    // The pointer keeps the concrete type, so that callers can fill in radius, height or spheres
    // before they hand the shape on as a GmSurfRef.
    auto surf = std::make_shared<Surf>();
    // Every shape of this model gets its surface id here, which marks it as a player. A shape made
    // without this function would lack that mark.
    surf->SurfaceId = u8(ESurfaceId::Player);
    return surf;
}

// Takes the list by value and moves it into the shape, so a temporary list is not copied again.
// Each sphere is given as its radius, then its centre relative to the feet.
static GmSurfRef NewSpheres(std::vector<GmSurfMultiSphere::SSphere> spheres)
{
    const auto surf = NewPlayerSurf<GmSurfMultiSphere>();
    surf->Spheres = std::move(spheres);
    return surf;
}

// The height is that of the centre, not of the lowest point, which lies at height - radius. For a
// radius of 0.4 and a height of 0.405, the sphere begins 0.005 above the feet.
static GmSurfRef NewSphere(float radius, float height) { return NewSpheres({ { radius, { 0, height, 0 } } }); }

// The three objects created here have no initializer in the class. PvPSurf must exist before the
// accessors for its radius and height run, because they dereference it without a check.
CPlugCharPhyModel::CPlugCharPhyModel()
    : PvPSurf(NewPlayerSurf<GmSurfVCylinder>()), DefaultMaterial(new CPlugCharPhyMaterial),
      DefaultRecoilModel(new CPlugCharPhyRecoilModel)
{
    // The cylinder has a size of its own. It does not follow MoveShapeRadius or MoveShapeHeight,
    // which start at 0.4 and 1.8.
    PvPSurf->Radius = 0.3f;
    PvPSurf->Height = 2;
    // Null makes a new, empty list that already has its element class, so a new model never starts
    // with a null list.
    SetMaterials(nullptr);
}

// Both the constructor and the member table assign the list through this function. The model
// refers to the given list itself, so the entries removed below also vanish for others who hold
// that list.
void CPlugCharPhyModel::SetMaterials(CMwRefBuffer* materials)
{
    Materials = materials ? materials : new CMwRefBuffer;
    // The class must be set before the next call, which takes no argument and judges the entries
    // by the class that the list names.
    Materials->NodClassId = ClassIdOf<CPlugCharPhyMaterial>;
    // A list that comes from outside may have been filled while it named another class or none, so
    // its present entries are checked as well.
    Materials->RemoveMismatching();
}

// The two kinds of body get their size from different places. MultiSphere uses the constants below
// and ignores the size fields, while Capsule depends on MoveShapeRadius, GroundCheckDist and
// EyesHeight. The upper end of the capsule follows EyesHeight and not MoveShapeHeight.
GmSurfRef CPlugCharPhyModel::CreateMoveSurf() const
{
    // The spheres reach from 0.15 to 0.95, from 0.55 to 1.25 and from 1.05 to 1.75 above the feet.
    // Neighbours overlap, so the body has no gap between its bottom and its top. Whoever changes a
    // radius or a centre should keep that overlap.
    if (MoveShapeType == EMoveShapeType::MultiSphere)
        return NewSpheres({ { 0.4f, { 0, 0.55f, 0 } }, { 0.35f, { 0, 0.9f, 0 } }, { 0.35f, { 0, 1.4f, 0 } } });
    // The enum is a plain u32 underneath, so it can hold a number without a name. Such a value
    // gets no shape at all instead of a guessed one, and callers must check for null.
    if (MoveShapeType != EMoveShapeType::Capsule) return nullptr;
    const auto capsule = NewPlayerSurf<GmSurfCapsule>();
    // Lifting the start by the radius and half of GroundCheckDist leaves a small gap under the
    // rounded end. With the defaults the start is at 0.4 + 0.005 = 0.405, and the capsule's lowest
    // point is 0.005 above the feet.
    capsule->Start = { 0, MoveShapeRadius + GroundCheckDist / 2, 0 };
    // The axis ends at eye height: 1.8 - 0.405 = 1.395 with the defaults. If the eyes are lower
    // than the start, for example at 0.3, the difference is -0.105. The length then becomes 0,
    // which leaves a sphere instead of a capsule of negative length.
    capsule->Length = std::max(0.f, EyesHeight - capsule->Start.y);
    // This must be the same radius that went into the start, or the gap to the ground would no
    // longer be half of GroundCheckDist.
    capsule->Radius = MoveShapeRadius;
    return capsule;
}

// Uses GroundCheckRadius instead of the body's radius, so the ground check can be narrower or
// wider than the body.
GmSurfRef CPlugCharPhyModel::CreateGroundCheckSurf() const
{
    // Adding the radius to the height keeps the lowest point at GroundCheckDist / 2 for any
    // radius. With the defaults the centre is at 0.405 and the sphere starts at 0.005, level with
    // the bottom of the capsule.
    return NewSphere(GroundCheckRadius, GroundCheckRadius + GroundCheckDist / 2);
}

// Matches the lower rounded end of the capsule from CreateMoveSurf, but is built the same way
// whatever MoveShapeType says. With the defaults it equals the ground check sphere, because both
// radii are 0.4. The two part as soon as one radius changes.
GmSurfRef CPlugCharPhyModel::CreateLowSphereSurf() const
{
    return NewSphere(MoveShapeRadius, MoveShapeRadius + GroundCheckDist / 2);
}

GmSurfRef CPlugCharPhyModel::CreateEyesSphereSurf() const { return NewSphere(MoveShapeRadius + 0.05f, EyesHeight); }

// Builds the shape whether or not WallJump is on, so it is up to the caller to test that flag.
GmSurfRef CPlugCharPhyModel::CreateWallJumpSurf() const
{
    // The sphere sticks out past a body of MoveShapeRadius by WallJumpCheckDist on each side: 0.4
    // + 0.1 = 0.5 with the defaults.
    const float radius = MoveShapeRadius + WallJumpCheckDist;
    // With the radius as the centre's height, the sphere rests exactly at the feet, without the
    // gap of the other low shapes. It reaches from 0 to 1 with the defaults, and a larger check
    // distance also raises its centre and top.
    return NewSphere(radius, radius);
}
