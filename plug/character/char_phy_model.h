/*
 * Holds a character's tunings as plain fields and curves, with defaults that make a new model
 * complete before any file is read. Chunk functions overwrite the stored part of them, tools edit
 * them through the member table, and the Create functions derive collision shapes from a few
 * sizes. Fields that files leave out keep their initial values after loading, so changing such an
 * initializer also changes loaded models. The material list should be replaced through
 * SetMaterials alone, because that function keeps it non-null and of one class.
 */
#pragma once

#include "core/ref_buffer.h"
#include "curve/keys.h"
#include "plug/physics/gm_surf.h"

// The values follow the order of the names and match the EnumOf tables by position. Inserting a
// name in the middle shifts the numbers after it, so new ones belong at the end, here and in the
// table.
enum class EWalkInertiaModel : u32 { Classic, Model2, Model3, Model4 };
enum class EJumpTrigger : u32 { Jump, JumpAngle, JumpStop, JumpStopAniso, MoveOpposed, ReleasePress };
// Selects the branch in CreateMoveSurf: three spheres of fixed size, or a capsule computed from
// the size fields.
enum class EMoveShapeType : u32 { MultiSphere, Capsule };

// How a character should walk, jump, swim and glide. No code moves characters by these values so far, but some of them
// give the character's shapes and view. Most curves are named after their result, then "From", then their input. Any
// curve may be missing, see EvaluateCurve.
class CPlugCharPhyModel : public CMwNod {
    MW_CLASS(CPlugCharPhyModel, CMwNod)

    CPlugCharPhyModel();

    // Each of these functions creates one of the character's shapes, with its origin at the feet.
    GmSurfRef CreateMoveSurf() const; // the body; null for an unknown MoveShapeType
    // Its lowest point lies GroundCheckDist / 2 above the feet, whatever GroundCheckRadius is.
    GmSurfRef CreateGroundCheckSurf() const;
    GmSurfRef CreateLowSphereSurf() const;
    GmSurfRef CreateEyesSphereSurf() const;
    // The one low shape that touches the feet, since its centre is as high as its radius.
    GmSurfRef CreateWallJumpSurf() const;

    // Removes what is no CPlugCharPhyMaterial from the list. Null stands for an empty list.
    void SetMaterials(CMwRefBuffer* materials);

    // The whole content of chunk 0x000.
    CMwId ModelId;

    float GlobalSpeedModifier = 1;
    bool WalkStickToGround = true;
    float WalkGravity = 0;
    // Each key is an input and its result. Here the result is 2 at the speeds 0 and 6 and drops to
    // 0 at 7, so the acceleration ends there by default.
    CCurveRef WalkAccelFromSpeed = MakeCurve({ { 0, 2 }, { 6, 2 }, { 7, 0 } });
    CCurveRef WalkSpeedCoefFromStaminaRatio = MakeCurve({ { 0, 0.8f }, { 1, 1 } });
    // At a ratio of 0 both stamina curves still give a usable factor, 0.8 above and 1 here. This
    // one reaches its highest key, 2, at a ratio of only 0.1.
    CCurveRef WalkSpeedCoefFromStaminaRatio_Rushing = MakeCurve({ { 0, 1 }, { 0.1f, 2 } });
    // A single key gives one result, here 5, so the default sets no second value for the curve to
    // change towards.
    CCurveRef WalkFrictionFromMaxSpeedExceed = MakeCurve({ { 0, 5 } });
    EWalkInertiaModel WalkInertiaModel = EWalkInertiaModel::Classic;
    CCurveRef WalkFrictionFromSpeed_Inertia = MakeCurve({ { 0, 0.2f } });
    CCurveRef WalkFrictionCoefFromFilteredSpeed = MakeCurve({ { 0, 1 } });
    CCurveRef WalkAccelCoefFromMicroStamina = MakeCurve({ { 0.4f, 0.5f }, { 0.8f, 1 } });         // not in files
    CCurveRef MicroStaminaWishMoveDistCoefFromAgeMs = MakeCurve({ { 1000, 1 }, { 2000, 0.1f } }); // not in files
    u32 MicroStaminaDurationMaxMs = 2000;                                                         // not in files
    float MicroStaminaWishMoveDistMaxCoef = 0.07f;                                                // not in files

    CCurveRef WalkSteerRadiusFromVel = MakeCurve({ { 0, 0 }, { 1, 0.5f }, { 10, 1 }, { 30, 5 } });
    u32 WalkSteerYawDistMaxDeg = 110;
    // The input is a share, not an angle: the keys run from 0 to 1, whereas the limit above is in
    // whole degrees.
    CCurveRef WalkSteerCoefFromYawDistNormed = MakeCurve({ { 0, 0 }, { 1, 1 } });
    CCurveRef WalkSteerSlowDownFromSpeed = MakeCurve({ { 0, 0 } });
    CCurveRef WalkSteerSlowDownCoefFromSteer = MakeCurve({ { 0, 0 }, { 1, 1 } });
    CCurveRef WalkSpeedLossFromSpeedOnLand = MakeCurve({ { 0, 0 } });
    // The equal results at 0.1 and 0.6 form a level stretch: 0.7 at both depths, then down to 0.4
    // at 1.
    CCurveRef WalkSpeedCoefFromImmersionDepth = MakeCurve({ { 0, 1 }, { 0.1f, 0.7f }, { 0.6f, 0.7f }, { 1, 0.4f } });
    CCurveRef WalkSpeedLossFromSpeedOnLandInWater = MakeCurve({ { 0, 0 } });
    float FilteredSpeedAlphaCoef = 1;
    float WalkModel4_InertiaSpeed0 = 2;
    float WalkModel4_InertiaSpeed1 = 5;
    float WalkModel4_BrakeFrictionCoef = 1;
    float WalkToSlideSurf_Speed0 = 5;
    float WalkToSlideSurf_Speed1 = 10;
    float WalkToSlideSurf_Speed2 = 25;

    // The same form as WalkAccelFromSpeed with a lower end: the result reaches 0 at a speed of 3
    // instead of 7.
    CCurveRef CrouchAccelFromSpeed = MakeCurve({ { 0, 2 }, { 2, 2 }, { 3, 0 } });
    CCurveRef CrouchFrictionFromSpeed = MakeCurve({ { 0, 10 } });
    // The sign is part of the value. This speed is negative, while its counterpart
    // SlideSurfCrouchCoefIncSpeed is positive.
    float CrouchCoefDecSpeed = -5;

    CCurveRef FallFrictionFromSpeed = MakeCurve({ { 0, 0 } });
    float FallGravity = 30;
    float FallHeightMax = 12;
    float FallFrictionCoefH = 1;
    float FallFrictionCoefV = 0;
    // The counterpart of AirControlInHDirCoefFromHVel below: at 15 this gives 0 and the other 1,
    // at 25 the reverse. Their results add up to 1 at both keys, so a change to one of them
    // probably concerns the other.
    CCurveRef AirControlRemoveFrontAccelCoefFromSpeed = MakeCurve({ { 15, 0 }, { 25, 1 } });
    CCurveRef AirControlAccelFromAirControlSpeed = MakeCurve({ { 0, 6 }, { 6, 3 }, { 10, 0 } });
    CCurveRef AirControlFrictionFromAirControlSpeed = MakeCurve({ { 0, 1 } });
    CCurveRef AirControlInHDirCoefFromHVel = MakeCurve({ { 15, 1 }, { 25, 0 } });

    // ClimbAccelFromSpeed has the same keys, but each is a curve of its own, so an edit to one
    // leaves the other alone.
    CCurveRef SlideAccelFromSpeed = MakeCurve({ { 0, 1 }, { 10, 1 }, { 11, 0 } });
    CCurveRef SlideFrictionFromSpeed = MakeCurve({ { 0, 0.1f } });
    bool SlideSurf = false;
    CCurveRef SlideSurfTurnForceFromSpeed = MakeCurve({ { 5, 0 }, { 30, 10 } });
    CCurveRef SlideSurfBrakeForceFromSpeed = MakeCurve({ { 5, 0 }, { 50, 10 } });
    CCurveRef SlideSurfFrictionFromSpeed = MakeCurve({ { 0, 0.1f } });
    CCurveRef SlideSurfFrictionCoefFromPrepDurationMs = MakeCurve({ { 0, 1 } });
    // The input is in milliseconds: the factor is 0.1 without preparation and 1 after 1500, which
    // is one and a half seconds.
    CCurveRef SlideSurfJumpCoefFromPrepDurationMs = MakeCurve({ { 0, 0.1f }, { 1500, 1 } });
    // Rises from 0 at 10 to 1 at 20, while the next curve falls from 1 at 1 to 0 at 3.
    CCurveRef SlideSurfJumpCoefFromSpeed = MakeCurve({ { 10, 0 }, { 20, 1 } });
    CCurveRef SlideSurfJumpCoefFromVSpeed = MakeCurve({ { 1, 1 }, { 3, 0 } });
    float SlideSurfGroundCheckVelYMax = 0;
    float SlideSurfCrouchCoefIncSpeed = 2;
    float SlideSurfLegAbsorb = 0;

    CCurveRef ClimbAccelFromSpeed = MakeCurve({ { 0, 1 }, { 10, 1 }, { 11, 0 } });
    // Independent of WallJumpCheckDist. CreateWallJumpSurf does not use this distance.
    float ClimbWallCheckDist = 0.3f;
    CCurveRef ClimbFrictionFromSpeed = MakeCurve({ { 0, 10 } });
    bool ClimbKeepPressed = true;
    CCurveRef FlyAccelFromSpeed = MakeCurve({ { 0, 1 } });
    CCurveRef FlyFrictionFromSpeed = MakeCurve({ { 0, 0.2f } });

    CCurveRef SwimAccelFromSpeed = MakeCurve({ { 0, 1 } });
    CCurveRef SwimFrictionFromSpeed = MakeCurve({ { 0, 20 } });
    CCurveRef SwimFrictionFromMaxSpeedExceed = MakeCurve({ { 0, 15 } });
    float SwimArchimedesCoef = 2;
    float SwimArchimedesMaxDepth = 1;
    float SwimArchimedesOffset = -0.8f;
    float SwimImmersionDepthMin = 1;
    float SwimImmersionDepthMax = 1.3f;

    float JumpHeightCoef = 1;
    float JumpAnticipationDelay = 0.2f;
    CCurveRef JumpHeightFromSpeed = MakeCurve({ { 0, 3 } });
    float JumpSpeedGain_MaxSpeedCoef = 0.8f;
    CCurveRef JumpSpeedGain_MaxFromFilteredSpeed = MakeCurve({ { 0, 50 } });
    CCurveRef JumpSpeedDropFromHSpeed = MakeCurve({ { 0, 0 } });
    // Differs from the curve above in its default: the drop is 10 at a speed of 30, while the
    // other has a single key of 0.
    CCurveRef JumpSpeedDropFromHSpeed_Water = MakeCurve({ { 0, 0 }, { 30, 10 } });
    CCurveRef JumSpeedDropCoefFromSpeed_Stamina = MakeCurve({ { 0, 1 } });
    float JumpInputPitchAngle = 15;
    EJumpTrigger JumpTrigger = EJumpTrigger::Jump;
    u32 JumpReleasePressDelayMs = 300; // not in files
    CCurveRef JumpImpulseCoefFromStaminaRatio = MakeCurve({ { 0, 0.5f }, { 1, 1 } });
    bool JumpDisableUnderground = true;
    // Like WalkSpeedCoefFromImmersionDepth up to a depth of 0.6, but then it falls to 0 at 0.7
    // already.
    CCurveRef JumpCoefFromImmersionDepth = MakeCurve({ { 0, 1 }, { 0.1f, 0.7f }, { 0.6f, 0.7f }, { 0.7f, 0 } });
    bool JumpMultiFrame = false;
    // The name states no input, unlike those of most curves. The result falls from 0.6 at 0 to
    // 0.05 at 10 and is still 0.05 at 100.
    CCurveRef JumpMultiFrameCoefs = MakeCurve({ { 0, 0.6f }, { 10, 0.05f }, { 100, 0.05f } });
    u32 JumpMultiFrameMinDelayBeforeCheckGround = 200; // not in files

    bool JumpChain = true;
    bool JumpChainStopAtMax = true;
    u32 JumpChainMaxLandDeltaTime = 150;
    // Continues JumpChainImpulseCoef0, which is declared apart because tools do not show it. By
    // default the three are 1, 1.2 and 1.8.
    float JumpChainImpulseCoef1 = 1.2f;
    float JumpChainImpulseCoef2 = 1.8f;
    bool DoubleJump = false;
    float DoubleJumpHeight = 3;
    // The default range ends at 0, so it covers negative speeds: -5 lies inside it, 3 does not.
    float DoubleJumpReqSpeedMin = -20;
    float DoubleJumpReqSpeedMax = 0;
    bool PowerJumpEnabledUnderground = false; // not in files
    bool PowerJumpInAirState = true;          // not in files
    bool PowerJumpFixVel = true;              // not in files
    float PowerJumpDistMax = 5;               // not in files
    bool LaserJump = false;
    CCurveRef LaserJumpHeightFromSpeed = MakeCurve({ { 0, 0 }, { 50, 5 } });
    float LaserJumpInertiaCoef = 1;
    // The factor goes from 1 at a distance of 24 to 0 at 32, so it fades out over the last 8.
    CCurveRef LaserJumpCoefFromSegmentDist = MakeCurve({ { 24, 1 }, { 32, 0 } }); // files do not store this value
    bool ClingUnderground = false;                                                // not in files
    float FireMaxImmersionDepth = 0.6f;                                           // not in files

    bool WallJump = false;
    bool WallJumpEasy = false;
    // CreateWallJumpSurf adds this to MoveShapeRadius. A larger value makes that sphere both wider
    // and taller.
    float WallJumpCheckDist = 0.1f;
    float WallJumpHeight = 3;
    float WallJumpDist = 5;
    float WallJumpClampSpeedV = 0;
    float WallJumpMaxValidAngle = 25;
    // The keys span 0 to 180 with the same result, 1, so by default the angle makes no difference.
    CCurveRef WallJumpCoefFromFaceAngle = MakeCurve({ { 0, 1 }, { 180, 1 } });
    u32 WallJumpReloadTime = 1500;
    // At a speed of 30 a tenth of the factor at 0 is left.
    CCurveRef WallJumpCoefFromSpeedV = MakeCurve({ { 0, 1 }, { 30, 0.1f } });
    CCurveRef WallJumpImpulseCoefFromStaminaRatio = MakeCurve({ { 0, 0.5f }, { 1, 1 } });

    bool Attractor = false;
    bool AttractorStartOnEvent = true;
    float AttractorStartJumpHeight = 0;
    float AttractorStartJumpDist = 0;
    float AttractorStopDist = 0;
    float AttractorStopJumpHeight = 0; // not in files
    float AttractorRadius = 0;
    float AttractorMinLength = 2;
    float AttractorMaxLength = 30;
    bool AttractorCheckRaycast = false;
    float AttractorForceKi = 30;
    float AttractorForceKa = 2;
    CCurveRef AttractorFrictionFromSpeed = MakeCurve({ { 0, 0 }, { 1, 0.01f } });
    float AttractorAirControl = 1;
    float AttractorMoveMinDist = 0.00001f; // not in files
    bool AttractorDisableFire = true;

    float RestSpeed = 0.1f;
    CCurveRef CommonFrictionFromMaxSpeedExceed = MakeCurve({ { 0, 15 } });
    // Half of this is the gap between the feet and the capsule, the ground check sphere and the
    // low sphere. Raising it from 0.01 to 0.1 lifts those shapes by 0.045 and shortens the capsule
    // by the same amount.
    float GroundCheckDist = 0.01f;
    float GroundLegsUpSpeed = 1;
    float GroundLegsDownSpeed = -1;
    float GroundCheckRadius = 0.4f;
    // Separate from SlideSurfGroundCheckVelYMax, which starts at 0, while this limit lies far
    // above the speeds in the default curves.
    float GroundCheckVelYMax = 10000;

    // The upper end of the capsule's axis and the centre of the eyes sphere. It must exceed
    // MoveShapeRadius + GroundCheckDist / 2, which is 0.405 by default, or the capsule shrinks to
    // a sphere.
    float EyesHeight = 1.8f;
    float CrouchEyesHeight = 0.3f;
    float SwimEyesHeight = 1.55f;
    EMoveShapeType MoveShapeType = EMoveShapeType::MultiSphere;
    // Also used by the low, eyes and wall jump spheres. While MoveShapeType is MultiSphere, a
    // change here resizes those three but not the body.
    float MoveShapeRadius = 0.4f;
    float MoveShapeHeight = 1.8f;
    std::shared_ptr<GmSurfVCylinder> PvPSurf; // for collisions between players, but nothing uses it; not in files
    CMwNodRef<CPlugSurface> HitShape;
    u32 ActionEventMinDeltaTime = 50;

    float SimMoveMinDist = 0.001f;
    u32 SlideMove_MaxIterCount = 20;
    float SlideMove_ReClipVel = 0.1f;
    bool SlideMove_DisableVerticalBumpInAirState = false;

    bool ContextualActions = false;
    float ContextualWalk_CrouchMaxSpeed = 1;
    float ContextualWalk_CrouchMaxPickHDist = 1;
    float ContextualWalk_RunMaxPickHDist = 2;
    float ContextualWalk_RunMaxPickVDist = 2;
    float ContextualWalk_JumpMaxPickVDist = 2;
    float ContextualFall_JumpMaxPickVDist = 2;

    float BlowCoef_Air = 1;
    float BlowCoef_DirectImpact = 1;
    float BlowJump_AngleMinDeg = 70;
    bool BlowJump_PureVertical = false;
    // A horizontal speed of 30 allows a gain of 30, and one of 40 allows none.
    CCurveRef BlowHSpeedGainMaxFromHSpeed = MakeCurve({ { 30, 30 }, { 40, 0 } });

    // Has no keys by default, unlike CamTpsFovFromHSpeed, which gives 75. Code that reads it needs
    // a result of its own for this case.
    CCurveRef CamFpsFovFromHSpeed = MakeCurve({});
    float CamFpsFovInc_SpeedCoef = 5;
    float CamFpsFovInc_MinSpeed = 40;
    float CamFpsFovInc_MaxSpeed = 200;
    float CamFpsFovDec_SpeedCoef = 5;
    float CamFpsFovDec_MinSpeed = 40;
    float CamFpsFovDec_MaxSpeed = 200;
    float CamCrouchOffsetY = 0.4f; // files do not store this value
    CCurveRef CamTpsFovFromHSpeed = MakeCurve({ { 0, 75 } });
    CCurveRef CameraZoomingEffectFovCoeffFromTime = MakeCurve({ { 0, 1 }, { 0.15f, 0.9f }, { 0.3f, 0.5f } });
    // A typed list that tools can add to and remove from directly. It needs no filter like that of
    // Materials, whose element class is known only at run time.
    CFastBuffer<CMwNodRef<CPlugCharPhyRecoilModel>> RecoilModels;

    // Kept in 16 bits, so it cannot exceed 65535. The default jump costs below are each a tenth of
    // this amount.
    u16 StaminaMaxDefault = 10000;
    float StaminaGainRateGlobalCoef = 1;
    CCurveRef StaminaGainRateFromSpeed_Walk = MakeCurve({ { 0, 500 } });
    float StaminaLossRateWhenRunning = 3000;
    float StaminaLossRateWhenGliding = 3000;
    float StaminaCost_Jump = 1000;
    float StaminaCost_WallJump = 1000;
    float StaminaCost_FlipJump = 1000;
    float StaminaCost_PowerJump = 1000; // files do not store this value

    CCurveRef GlidingAccelCoefFromGlidingDuration = MakeCurve({ { 0, 0.8f }, { 0.2f, 1 }, { 0.75f, 0 } });
    // The result is no share between 0 and 1: it is 0 at 10 and 150 at 50.
    CCurveRef GlidingAccelCoefFromVerticalSpeed = MakeCurve({ { 10, 0 }, { 50, 150 } });
    // Rises and falls again: 0 at 0.1, the peak of 5 at 0.3, and 0 at 1.
    CCurveRef GlidingAccelCoefFromDistanceToGround = MakeCurve({ { 0.1f, 0 }, { 0.3f, 5 }, { 1, 0 } });
    CCurveRef GlidingForwardAccelBaseFromHSpeed = MakeCurve({ { 0, 250 } });
    CCurveRef GlidingVerticalAccelBaseFromHSpeed = MakeCurve({ { 0, 250 } });
    float GlidingEnduranceCoef = 0.1f;
    CCurveRef GlidingPenaltyFromBlowLastTime = MakeCurve({ { 0, 0 }, { 0.5f, 1 } }); // not in files

    // Assigning this directly would skip the class check and could leave null, so use
    // SetMaterials.
    CMwNodRef<CMwRefBuffer> Materials; // objects of the class CPlugCharPhyMaterial
    bool Dbg1 = false;                 // not in files

    // The material of surfaces that `Materials` does not name. Not in files.
    CMwNodRef<CPlugCharPhyMaterial> DefaultMaterial;
    // The recoil of weapons that `RecoilModels` does not name. Not in files.
    CMwNodRef<CPlugCharPhyRecoilModel> DefaultRecoilModel;

    // Tunings that tools do not show.
    CCurveRef WalkFrictionFromSpeed = MakeCurve({ { 0, 0.2f } });
    bool JumpModeFlag = true;
    u32 JumpMode = 1;
    float JumpChainImpulseCoef0 = 1; // not in files
    u32 JumpAuxNat = 0, WallJumpAuxNat = 0, GlidingAuxNat = 0;
    CCurveRef AuxCurve1 = MakeCurve({ { 0, 50 }, { 30, 50 }, { 35, 0 } });
    CCurveRef AuxCurve2 = MakeCurve({ { 0, 0 }, { 30, 50 } }); // not in files
    CCurveRef AuxCurve3 = MakeCurve({ { 0, 0.2f } });
    CCurveRef AuxCurve4 = MakeCurve({ { 10, 1 }, { 15, 0 } });
    CCurveRef AuxCurve5 = MakeCurve({ { 0, 0 }, { 25, 90 } });
    // Symmetric around 90: 0 at 10 and 170, and 1 at 15 and 165. Moving one side alone breaks that
    // symmetry.
    CCurveRef AuxCurve6 = MakeCurve({ { 10, 0 }, { 15, 1 }, { 165, 1 }, { 170, 0 } });
    CCurveRef AuxCurve7 = MakeCurve({ { 0, 0 }, { 25, 90 } });
    float AuxReal1 = 1, AuxReal2 = 20;
    // Has no initial curve, so code that uses it must cope with its absence.
    CCurveRef BlowAuxCurve;
    float BlowAuxReal = 0;
    u32 StaminaAuxNat1 = 0, StaminaAuxNat2 = 3;
    // The f in 1.f / 3 matters: with whole numbers the division would give 0.
    float StaminaAuxReal1 = 0, StaminaAuxReal2 = 1.f / 3, StaminaAuxReal3 = 1, StaminaAuxReal4 = 1;
    float StaminaAuxReal5 = 1, StaminaAuxReal6 = 1, StaminaAuxReal7 = 1, StaminaAuxReal8 = 1;
    float StaminaAuxReal9 = 0.8f, StaminaAuxReal10 = 1.5f, StaminaAuxReal11 = 2, StaminaAuxReal12 = 3;
    CCurveRef StaminaAuxCurve = MakeCurve({ { 0, 0 }, { 2000, 10000 } });

private:
    // These accessors let the member table show the cylinder's size as if it were two fields of
    // the model. PvPSurf must stay non-null for them.
    float GetPvPSurfRadius() const { return PvPSurf->Radius; }
    void SetPvPSurfRadius(float radius) { PvPSurf->Radius = radius; }
    float GetPvPSurfHeight() const { return PvPSurf->Height; }
    void SetPvPSurfHeight(float height) { PvPSurf->Height = height; }
    u32 GetStaminaMaxDefault() const { return StaminaMaxDefault; }
    // Keeps only the low 16 bits: 70000 would become 4464. The member table states 65535 as the
    // maximum, and other callers must keep to it themselves.
    void SetStaminaMaxDefault(u32 stamina) { StaminaMaxDefault = u16(stamina); }

    // The Archive functions read and write the chunks. They are defined in char_phy_model_stored.cpp.
    void ArchiveHitShape(CClassicArchive& archive);
    // The version comes from the chunk itself, so that a function can tell older layouts apart.
    // Functions without this parameter know a single layout.
    void ArchiveContextualActions(CClassicArchive& archive, u32 version);
    void ArchiveJumpChain(CClassicArchive& archive);
    void ArchiveAuxCurves(CClassicArchive& archive, u32 version);
    void ArchiveSlide(CClassicArchive& archive, u32 version);
    void ArchiveBlow(CClassicArchive& archive, u32 version);
    void ArchiveWalk(CClassicArchive& archive, u32 version);
    void ArchiveFall(CClassicArchive& archive, u32 version);
    void ArchiveAttractor(CClassicArchive& archive, u32 version);
    void ArchiveFly(CClassicArchive& archive, u32 version);
    void ArchiveClimb(CClassicArchive& archive, u32 version);
    void ArchiveSwim(CClassicArchive& archive, u32 version);
    void ArchiveCrouch(CClassicArchive& archive, u32 version);
    void ArchiveWallJump(CClassicArchive& archive, u32 version);
    void ArchiveDoubleJump(CClassicArchive& archive);
    void ArchiveJump(CClassicArchive& archive, u32 version);
    void ArchiveStamina(CClassicArchive& archive, u32 version);
    void ArchiveGliding(CClassicArchive& archive, u32 version);
    void ArchiveAirControl(CClassicArchive& archive, u32 version);
    void ArchiveSimulation(CClassicArchive& archive, u32 version);
    void ArchiveCamera(CClassicArchive& archive, u32 version);
    void ArchiveMaterials(CClassicArchive& archive);
    // Serves two chunks, 0x021 without a version and 0x025 with one. A change to its layout would
    // therefore also break the reading of 0x021.
    void ArchiveMoveShape(CClassicArchive& archive);
    void ArchiveLaserJump(CClassicArchive& archive, u32 version);
    void ArchiveSlideSurf(CClassicArchive& archive, u32 version);
    // The Read functions belong to chunks that are never written. This one serves 0x007 and also
    // 0x008, which adds two numbers at its end.
    void ReadFirstBasics(CClassicArchive& archive);
    void ReadBasics(CClassicArchive& archive, u32 version);
    void ReadStaminaReals(CClassicArchive& archive, u32 version);
    void ReadAllInOne(CClassicArchive& archive, u32 version);
};
