#pragma once

#include "core/gm/gm.h"
#include "curve/keys.h"

// How a character looks and sounds while it moves, and how its own view sways. Its body comes from a player's skin.
class CPlugCharVisModel : public CMwNod {
    MW_CLASS(CPlugCharVisModel, CMwNod)

    CPlugCharVisModel();
    void OnCreate() override;
    void CollectDependencies(const CSystemFidParameters&, CSystemFidParameters&,
                             std::vector<SFidDependency>& files) override;

    // Returns a copy of this model with a body. The copy is loaded from the model's file under the skin that is applied
    // now. `skinFolders` are the folders of the character's skins. Each file of the body comes from the last of these
    // folders that has it, or else from the body's own folder. If the body lies in one of `skinFolders`, only the
    // folders after that one count, because earlier ones belong to another body. Returns null without a usable body;
    // messages from loading it are in the log.
    CMwNodRef<CPlugCharVisModel> Instantiate(std::span<CSystemFids* const> skinFolders = {}) const;

    CMwId ModelId;
    CMwNodRef<CSystemFid> DummySkinnableFid; // tells where the body lies: any file of its folder
    CMwNodRef<CPlugSkinnedPlayerModel> SkinnedPlayerModel;
    CFastStringInt SkinnedPlayerModelName; // no name, but the messages from loading the body

    CMwNodRef<CPlugParticleMaterialImpactModel> JumpMaterialImpact, LandMaterialImpact, WalkStepMaterialImpact;
    CMwNodRef<CPlugParticleEmitterModel> Particle_JumpPad, Particle_Turbo, Particle_SpeedUp,
        Particle_Deprecated_InjuredLight, Particle_Deactivated, Particle_DeactivatedShot, Particle_Spawn,
        Particle_EvolutionInProgress, Particle_EvolutionChange, Particle_ShieldDestroyed;
    CMwNodRef<CPlugSound> Sound_Notice_Jump, Sound_Notice_JumpChain1, Sound_Notice_JumpChain2, Sound_Notice_WallJump,
        Sound_Notice_DoubleJump, Sound_Notice_Land, Sound_Notice_Spawn, Sound_Notice_InjuredLight,
        Sound_Notice_InjuredEliminatedShot, Sound_Notice_InjuredEliminated, Sound_Notice_Fire,
        Sound_Notice_JumpPadSmall, Sound_Notice_Attractor, Sound_Notice_GestureTaunt, Sound_Notice_Turbo,
        Sound_Notice_SpeedUp, Sound_Notice_FreeWheeling, Sound_Notice_Evolution, Sound_Notice_BulletHit,
        Sound_Notice_BackFlipJump, Sound_Notice_FrontFlipJump, Sound_Notice_ZoomIn, Sound_Notice_ZoomOut,
        Sound_Notice_MissingStamina, Sound_Notice_GesturePointTo, Sound_Notice_JumpPadMed, Sound_Notice_JumpPadBig;
    CMwNodRef<CPlugSound> Sound_WalkBody, Sound_RunBody, Sound_Breathe, Sound_EvolutionInProgress,
        Sound_EvolutionChange, Sound_Gliding, Sound_SwimBody, Sound_Swimming, Sound_Attractor, Sound_Slide;

    float JumpViewOffsetPos = 0, JumpViewOffsetAngle = 0;
    u32 JumpViewOffsetDuration1 = 0, JumpViewOffsetDuration2 = 0;
    CCurveRef JumpVolumeFromVel, JumpPitchFromVel, WallJumpVolumeFromVel, WallJumpPitchFromVel;
    float LandViewOffsetPos = 0, LandViewOffsetAngle = 0;
    u32 LandViewOffsetDuration1 = 0, LandViewOffsetDuration2 = 0;
    CCurveRef LandVolumeFromVel = FlatCurve(1);

    float ViewBobRollWalkCyclePhase = 0, ViewBobPitchStepPhase = 0;
    float StrafeSmoothingPeriod = 0.2f, StrafeMaxRollAngle = 0.02f;

    float WalkViewBobOffsetPos = 0, WalkViewBobOffsetRoll = 0, WalkViewBobOffsetPitch = 0;
    CCurveRef WalkViewBobAmountFromVel = MakeCurve({ { 0.1f, 0 }, { 0.2f, 1 } });
    CCurveRef WalkStepDistFromVel = FlatCurve(1), WalkStepDistFromVel_Snow;
    CCurveRef WalkStepBodyVolumeFromVel = FlatCurve(1), WalkStepBodyPitchFromVel = FlatCurve(1);
    CCurveRef WalkStepImpactVolumeFromVel = FlatCurve(1), WalkStepImpactPitchFromVel = FlatCurve(1);
    u32 WalkImpactBodyDelay = 150;
    // Where a step is heard, and where its particles appear, relative to the character: to the side, up and forwards.
    // The parts to the side and forwards grow with the speed.
    GmVec3 WalkStepSoundOffset{ 0.01f, 0, 0.05f };

    float RunViewBobOffsetPos = 0, RunViewBobOffsetRoll = 0, RunViewBobOffsetPitch = 0;
    CCurveRef RunViewBobAmountFromVel = MakeCurve({ { 10, 0 }, { 15, 1 } });
    CCurveRef RunStepDistFromVel = FlatCurve(1), RunStepDistFromVel_Snow;
    CCurveRef RunStepBodyVolumeFromVel = FlatCurve(1), RunStepBodyPitchFromVel = FlatCurve(1);
    CCurveRef RunStepImpactVolumeFromVel = FlatCurve(1), RunStepImpactPitchFromVel = FlatCurve(1);

    CCurveRef SwimStepDistFromVel = FlatCurve(1);
    CCurveRef SwimStepBodyVolumeFromVel = FlatCurve(1), SwimStepBodyPitchFromVel = FlatCurve(1);
    CCurveRef SwimStepImpactVolumeFromVel = FlatCurve(1), SwimStepImpactPitchFromVel = FlatCurve(1);
    CCurveRef SwimmingVolumeFromVel = FlatCurve(1), SwimmingPitchFromVel = FlatCurve(1);
    CCurveRef SlideSurfgVolumeFromVel = FlatCurve(1), SlideSurfPitchFromVel = FlatCurve(1);

    u32 HurtViewOffsetDuration = 0;
    float HurtViewOffsetPos = 0, HurtViewOffsetAngle = 0;
    GmColor HurtFlashColor{ 0.5f, 0.5f, 0.2f };
    float HurtFlashAlpha = 1;

    CMwNodRef<CPlugBeamEmitterModel> AttractorModel;
    GmVec3 AttractorRelPos;
    CMwNodRef<CPlugShieldEmitterModel> ShieldModel;
    u32 AimingAfterFireDurationMs = 0;

    // Not in files.
    u32 HurtBlinkDurationMs = 750;
    CCurveRef EnergyScaleFromRatio =
        MakeCurve({ { 0, 0 }, { 0.2f, 0.1f }, { 0.4f, 0.3f }, { 0.6f, 0.8f }, { 0.8f, 3 }, { 1, 8 } });
    CCurveRef EliminatedTeleportIntens = MakeCurve({ { 0, 1 }, { 1, 1 }, { 2.7f, 0 } }, EFuncRealInterp::SmoothStep);
    CCurveRef EliminatedHighlight =
        MakeCurve({ { 0, 0 }, { 0.005f, 6 }, { 0.05f, 6 }, { 0.12f, 1 }, { 0.3f, 0.25f }, { 2.5f, 0 } });
    GmColor EliminatedHighlightRgb{ 1, 0.8f, 0.4f };
    CMwNodRef<GxLightBall> TacticalLight;
    float VisualVCylinderRadius = 0.2f, VisualVCylinderHeight = 2;

private:
    void SetDummySkinnableFid(CMwNod* nodInBodyFolder);
};
