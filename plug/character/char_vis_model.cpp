/*
 * Reads and writes a character's look and sound in versioned chunks, and builds the copy of a
 * model that receives a player's body. In the largest chunk, DoViewOffsets, DoAttractor and
 * DoSteps take turns on one stream with the same version, so their order and that of the lines in
 * them is the file format. Where an old version lacks a field, the member keeps its earlier value
 * or gets one derived here. Instantiate uses the folder of the stored body file to find and load
 * the body.
 */
#include "plug/character/char_vis_model.h"

#include "core/chunk_rows.h"
#include "core/log.h"
#include "core/members/member_tags.h"
#include "gx/light_ball.h"
#include "plug/character/skinned_player_model.h"
#include "plug/shading/effects/particle_models.h"
#include "system/archive_nod.h"

namespace {

using CModel = CPlugCharVisModel;

// Gives a flat curve of 1 to those of the four jump curves that are null and leaves the others
// alone. That lets DoSteps call it after version 23, where the file may already have supplied the
// first two.
void FillInJumpCurves(CModel& it)
{
    for (CCurveRef* curve :
         { &it.JumpVolumeFromVel, &it.JumpPitchFromVel, &it.WallJumpVolumeFromVel, &it.WallJumpPitchFromVel })
        if (!*curve) *curve = FlatCurve(1);
}

// clang-format off
void DoViewOffsets(CModel& it, CClassicArchive& archive, u32 version)
{
    // A temporary such as this one takes a word that old versions hold but no member needs.
    // Without it, each later field would be read from the wrong place.
    if (version < 10) DoFields(archive, u32());
    DoFields(archive, it.WalkViewBobOffsetPos, it.WalkViewBobOffsetRoll);
    // Before version 9 the step distance is a single number, which is turned into a curve here.
    // From version 9 on, DoSteps reads whole curves instead, further down the stream.
    if (version < 9) DoFields(archive, SCurveFromOldNumber{ it.WalkStepDistFromVel });
    if (version >= 13) DoFields(archive, it.WalkImpactBodyDelay);
    if (version < 10) DoFields(archive, u32());
    DoFields(archive, it.RunViewBobOffsetPos, it.RunViewBobOffsetRoll);
    if (version < 9) DoFields(archive, SCurveFromOldNumber{ it.RunStepDistFromVel });
    // The number of words before this name differs between versions: 8 up to version 8, 6 in
    // version 9, 4 in versions 10 to 12 and 5 from version 13 on. The tests rely on these places.
    if (version >= 1) DoFields(archive, it.ModelId);
    if (version >= 2) DoFields(archive,
        it.JumpViewOffsetPos, it.JumpViewOffsetAngle, it.JumpViewOffsetDuration1, it.JumpViewOffsetDuration2,
        it.LandViewOffsetPos, it.LandViewOffsetAngle, it.LandViewOffsetDuration1, it.LandViewOffsetDuration2);
    if (version >= 3) DoFields(archive, it.HurtViewOffsetDuration, it.HurtViewOffsetPos, it.HurtViewOffsetAngle);
    if (version >= 4) DoFields(archive, it.HurtFlashColor, it.HurtFlashAlpha);
    // Versions 5 to 17 end this part with three more words that no member takes, so the range
    // needs its upper bound as well.
    if (version >= 5 && version <= 17) DoFields(archive, u32(), OldReals<2>());
}

void DoAttractor(CModel& it, CClassicArchive& archive, u32 version)
{
    // The material needs a model to hold it, so one is made first. The file says nothing of the
    // beam's radius, which is therefore set here.
    if (version == 6) { // version 6 has no whole AttractorModel, only its material
        it.AttractorModel = new CPlugBeamEmitterModel;
        it.AttractorModel->Radius = 0.025f;
        DoFields(archive, it.AttractorModel->Material);
    }
    if (version >= 7) DoFields(archive, it.AttractorModel);
    // Versions 7 to 20 have a number between the model and its position. It has to be consumed
    // before AttractorRelPos is read.
    if (version >= 7 && version < 21) DoFields(archive, float());
    if (version >= 8) DoFields(archive, it.AttractorRelPos);
}

void DoSteps(CModel& it, CClassicArchive& archive, u32 version)
{
    // These two step distances are the same members that DoViewOffsets fills from plain numbers in
    // versions below 9, so exactly one of the two places handles them in each version.
    if (version >= 9) DoFields(archive, it.WalkViewBobAmountFromVel, it.RunViewBobAmountFromVel,
                                        it.WalkStepDistFromVel, it.RunStepDistFromVel);
    if (version >= 10) DoFields(archive, it.WalkViewBobOffsetPitch, it.RunViewBobOffsetPitch,
                                         it.ViewBobRollWalkCyclePhase, it.ViewBobPitchStepPhase);
    if (version >= 11) DoFields(archive, it.WalkStepDistFromVel_Snow, it.RunStepDistFromVel_Snow);
    if (version >= 12) DoFields(archive, it.StrafeSmoothingPeriod, it.StrafeMaxRollAngle);
    // Only version 14 has this flag; versions 13 and 15 go straight on to what follows.
    if (version == 14) DoFields(archive, bool());
    if (version >= 16) DoFields(archive, it.WalkStepBodyVolumeFromVel, it.RunStepBodyVolumeFromVel);
    if (version >= 17) DoFields(archive, it.LandVolumeFromVel);
    if (version >= 19) DoFields(archive, it.WalkStepSoundOffset);
    if (version >= 20) DoFields(archive,
        it.SwimStepDistFromVel, it.SwimStepBodyVolumeFromVel, it.SwimStepBodyPitchFromVel,
        it.WalkStepBodyPitchFromVel, it.RunStepBodyPitchFromVel, it.SwimmingVolumeFromVel, it.SwimmingPitchFromVel);
    if (version >= 22) DoFields(archive, it.SlideSurfgVolumeFromVel, it.SlideSurfPitchFromVel);
    if (version >= 23) DoFields(archive, it.JumpVolumeFromVel, it.JumpPitchFromVel);
    // Below version 23 all four jump curves are missing from the file, and in version 23 just the
    // two for wall jumps. The call in the other branch covers both cases, because it skips curves
    // that are set.
    if (version >= 24)
        DoFields(archive, it.WallJumpVolumeFromVel, it.WallJumpPitchFromVel);
    else
        FillInJumpCurves(it);
    // Files before version 25 have one loudness curve for both the body and the impact of a step.
    // The impact member then refers to the same curve as the body member, so this must come after
    // the body curves are read above. The impact pitches have no such source and keep their
    // earlier curves.
    if (version >= 25)
        DoFields(archive, it.SwimStepImpactVolumeFromVel, it.SwimStepImpactPitchFromVel,
                          it.WalkStepImpactVolumeFromVel, it.WalkStepImpactPitchFromVel,
                          it.RunStepImpactVolumeFromVel, it.RunStepImpactPitchFromVel);
    else {
        it.SwimStepImpactVolumeFromVel = it.SwimStepBodyVolumeFromVel;
        it.WalkStepImpactVolumeFromVel = it.WalkStepBodyVolumeFromVel;
        it.RunStepImpactVolumeFromVel = it.RunStepBodyVolumeFromVel;
    }
}

// Reads or writes the sounds in file order, which is not the order of the versions: the sound
// added in version 3 comes after the one added in version 9. Sorting these lines by version would
// make existing files unreadable. Sound_Notice_Evolution has no place here and so is not stored.
void DoSounds(CModel& it, CClassicArchive& archive, u32 version)
{
    DoFields(archive, it.Sound_Notice_Jump, it.Sound_Notice_JumpChain1, it.Sound_Notice_JumpChain2,
        it.Sound_Notice_WallJump, it.Sound_Notice_DoubleJump, it.Sound_Notice_Land, it.Sound_Notice_Spawn,
        it.Sound_Notice_InjuredLight, it.Sound_Notice_InjuredEliminatedShot, it.Sound_Notice_InjuredEliminated,
        it.Sound_Notice_Fire, it.Sound_Notice_JumpPadSmall, it.Sound_Notice_Attractor, it.Sound_Notice_GestureTaunt,
        it.Sound_Notice_Turbo, it.Sound_Notice_SpeedUp, it.Sound_Notice_FreeWheeling);
    if (version >= 5) DoFields(archive, it.Sound_Notice_BulletHit);
    if (version >= 6) DoFields(archive, it.Sound_Notice_BackFlipJump, it.Sound_Notice_FrontFlipJump);
    if (version >= 8) DoFields(archive, it.Sound_Notice_ZoomIn, it.Sound_Notice_ZoomOut);
    if (version >= 9) DoFields(archive, it.Sound_Notice_MissingStamina);
    if (version >= 3) DoFields(archive, it.Sound_EvolutionChange);
    if (version >= 1) DoFields(archive, it.Sound_WalkBody, it.Sound_RunBody);
    if (version >= 2) DoFields(archive, it.Sound_Breathe);
    if (version >= 4) DoFields(archive, it.Sound_EvolutionInProgress);
    if (version >= 7) DoFields(archive, it.Sound_Gliding);
    // Before version 10 there is no separate sound for pointing, so the taunt sound, read at the
    // top of this function, serves for both.
    if (version >= 10)
        DoFields(archive, it.Sound_Notice_GesturePointTo);
    else
        it.Sound_Notice_GesturePointTo = it.Sound_Notice_GestureTaunt;
    if (version >= 11) DoFields(archive, it.Sound_Notice_JumpPadMed, it.Sound_Notice_JumpPadBig);
    if (version >= 12) DoFields(archive, it.Sound_SwimBody, it.Sound_Swimming);
    if (version >= 13) DoFields(archive, it.Sound_Attractor);
    if (version >= 14) DoFields(archive, it.Sound_Slide);
}

// Works like DoSounds, but versions only append here: version 0 holds ten references, and versions
// 1, 2 and 3 add one each at the end.
void DoParticles(CModel& it, CClassicArchive& archive, u32 version)
{
    DoFields(archive, it.JumpMaterialImpact, it.LandMaterialImpact, it.WalkStepMaterialImpact,
        it.Particle_JumpPad, it.Particle_Turbo, it.Particle_SpeedUp, it.Particle_Deprecated_InjuredLight,
        it.Particle_Deactivated, it.Particle_DeactivatedShot, it.Particle_Spawn);
    if (version >= 1) DoFields(archive, it.Particle_EvolutionInProgress);
    if (version >= 2) DoFields(archive, it.Particle_EvolutionChange);
    if (version >= 3) DoFields(archive, it.Particle_ShieldDestroyed);
}
// clang-format on

// Skips an old chunk that names files of the character: up to three, depending on its version.
void SkipPlayerFiles(CClassicArchive& archive, u32 version)
{
    // Indexed by version, so it needs one entry for each version that the chunk table admits, here
    // 0 to 4. Version 3, for example, skips two files, and version 1 skips none but has a string
    // instead.
    constexpr u32 kFileCounts[] = { 3, 0, 1, 2, 3 };
    if (version == 1) DoFields(archive, CFastStringInt());
    // The versions with three files, 0 and 4, put one more word in front of them.
    if (kFileCounts[version] == 3) DoFields(archive, u32());
    CMwNodRef<CSystemFid> file;
    for (u32 i = 0; i < kFileCounts[version]; ++i) archive.DoFid(&file);
}

// From version 1 on, the file that marks the body's folder is stored itself. Version 0 stores the
// folder, and the marker is looked up in it under a fixed name. The result is null if there is no
// folder or no such file in it, and Instantiate then returns no model.
void DoSkinnable(CModel& it, CClassicArchive& archive, u32 version)
{
    if (version >= 1) return archive.DoFid(&it.DummySkinnableFid);
    CMwNodRef<CSystemFids> folder;
    archive.DoFids(&folder);
    it.DummySkinnableFid = folder ? folder->GetFidByPath(u"Player.Solid2.kvz") : nullptr;
}

void ShareImpactModels(const CModel& model, CFastBuffer<CMwNodRef<CPlugParticleImpactModel>>& shared,
                       bool keepsDuplicates)
{
    // The braces copy the three references, not the nodes behind them, so the calls still act on
    // the impact models that belong to the character model. A reference that is null is skipped.
    for (const auto& impacts : { model.JumpMaterialImpact, model.LandMaterialImpact, model.WalkStepMaterialImpact })
        if (impacts) impacts->ShareImpactModels(shared, keepsDuplicates);
}

} // namespace

// clang-format off
MW_CLASS_TABLE(CPlugCharVisModel) = {
    .ClassId = 0x090C7000,
    .Factory = MwNew<CPlugCharVisModel>,
    .Members = {
        FIELD(JumpMaterialImpact),
        FIELD(LandMaterialImpact),
        FIELD(WalkStepMaterialImpact),
        FIELD(Particle_JumpPad),
        FIELD(Particle_Turbo),
        FIELD(Particle_SpeedUp),
        FIELD(Particle_Deprecated_InjuredLight),
        FIELD(Particle_Deactivated),
        FIELD(Particle_DeactivatedShot),
        FIELD(Particle_Spawn),
        FIELD(Particle_EvolutionInProgress),
        FIELD(Particle_EvolutionChange),
        FIELD(Particle_ShieldDestroyed),
        FIELD(Sound_Notice_Jump),
        FIELD(Sound_Notice_JumpChain1),
        FIELD(Sound_Notice_JumpChain2),
        FIELD(Sound_Notice_WallJump),
        FIELD(Sound_Notice_DoubleJump),
        FIELD(Sound_Notice_Land),
        FIELD(Sound_Notice_Spawn),
        FIELD(Sound_Notice_InjuredLight),
        FIELD(Sound_Notice_InjuredEliminatedShot),
        FIELD(Sound_Notice_InjuredEliminated),
        FIELD(Sound_Notice_Fire),
        FIELD(Sound_Notice_JumpPadSmall),
        FIELD(Sound_Notice_Attractor),
        FIELD(Sound_Notice_GestureTaunt),
        FIELD(Sound_Notice_Turbo),
        FIELD(Sound_Notice_SpeedUp),
        FIELD(Sound_Notice_FreeWheeling),
        FIELD(Sound_Notice_Evolution),
        FIELD(Sound_Notice_BulletHit),
        FIELD(Sound_Notice_BackFlipJump),
        FIELD(Sound_Notice_FrontFlipJump),
        FIELD(Sound_Notice_ZoomIn),
        FIELD(Sound_Notice_ZoomOut),
        FIELD(Sound_Notice_MissingStamina),
        FIELD(Sound_Notice_GesturePointTo),
        FIELD(Sound_Notice_JumpPadMed),
        FIELD(Sound_Notice_JumpPadBig),
        FIELD(Sound_WalkBody),
        FIELD(Sound_RunBody),
        FIELD(Sound_Breathe),
        FIELD(Sound_EvolutionInProgress),
        FIELD(Sound_EvolutionChange),
        FIELD(Sound_Gliding),
        FIELD(Sound_SwimBody),
        FIELD(Sound_Swimming),
        FIELD(Sound_Attractor),
        FIELD(Sound_Slide),
        FIELD(JumpViewOffsetPos),
        FIELD(JumpViewOffsetAngle),
        FIELD(JumpViewOffsetDuration1),
        FIELD(JumpViewOffsetDuration2),
        FIELD(JumpVolumeFromVel),
        FIELD(JumpPitchFromVel),
        FIELD(WallJumpVolumeFromVel),
        FIELD(WallJumpPitchFromVel),
        FIELD(LandViewOffsetPos),
        FIELD(LandViewOffsetAngle),
        FIELD(LandViewOffsetDuration1),
        FIELD(LandViewOffsetDuration2),
        FIELD(LandVolumeFromVel),
        FIELD(ViewBobRollWalkCyclePhase, .Tags = kStartsGroup),
        FIELD(ViewBobPitchStepPhase),
        FIELD(WalkViewBobOffsetPos, .Tags = kStartsGroup),
        FIELD(WalkViewBobOffsetRoll),
        FIELD(WalkViewBobOffsetPitch),
        FIELD(WalkViewBobAmountFromVel),
        FIELD(WalkStepDistFromVel),
        FIELD(WalkStepDistFromVel_Snow),
        FIELD(WalkStepBodyVolumeFromVel),
        FIELD(WalkStepBodyPitchFromVel),
        FIELD(WalkStepImpactVolumeFromVel),
        FIELD(WalkStepImpactPitchFromVel),
        FIELD(WalkImpactBodyDelay),
        FIELD(WalkStepSoundOffset),
        FIELD(RunViewBobOffsetPos, .Tags = kStartsGroup),
        FIELD(RunViewBobOffsetRoll),
        FIELD(RunViewBobOffsetPitch),
        FIELD(RunViewBobAmountFromVel),
        FIELD(RunStepDistFromVel),
        FIELD(RunStepDistFromVel_Snow),
        FIELD(RunStepBodyVolumeFromVel),
        FIELD(RunStepBodyPitchFromVel),
        FIELD(RunStepImpactVolumeFromVel),
        FIELD(RunStepImpactPitchFromVel),
        FIELD(SwimStepDistFromVel),
        FIELD(SwimStepBodyVolumeFromVel),
        FIELD(SwimStepBodyPitchFromVel),
        FIELD(SwimStepImpactVolumeFromVel),
        FIELD(SwimStepImpactPitchFromVel),
        FIELD(SwimmingVolumeFromVel),
        FIELD(SwimmingPitchFromVel),
        FIELD(SlideSurfgVolumeFromVel),
        FIELD(SlideSurfPitchFromVel),
        FIELD(HurtViewOffsetDuration, .Tags = kStartsGroup),
        FIELD(HurtViewOffsetPos),
        FIELD(HurtViewOffsetAngle),
        FIELD(HurtFlashColor),
        FIELD(EnergyScaleFromRatio),
        FIELD(AttractorModel),
        FIELD(AttractorRelPos),
        FIELD(DummySkinnableFid, .Target = ClassIdOf<CMwNod>, SET(SetDummySkinnableFid)),
        FIELD(ShieldModel),
        FIELD(StrafeSmoothingPeriod),
        FIELD(StrafeMaxRollAngle),
        FIELD(SkinnedPlayerModel),
        FIELD(AimingAfterFireDurationMs),
        FIELD(EliminatedTeleportIntens),
        FIELD(EliminatedHighlight),
        FIELD(EliminatedHighlightRgb),
        FIELD(TacticalLight, .Access = kRead),
        FIELD(VisualVCylinderRadius),
        FIELD(VisualVCylinderHeight),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(OldNod(), CMwId())},
        {0x001, kReadOnly, VERSIONED(1, {
            DoFields(archive, it.Particle_JumpPad);
            if (version >= 1) DoFields(archive, it.Particle_Deprecated_InjuredLight);
        })},
        {0x002, kReadOnly, VERSIONED(0, DoUnusedNods(archive, ReadField<u32>(archive)))},
        {0x003, kSaved, VERSIONED(25, {
            DoViewOffsets(it, archive, version);
            DoAttractor(it, archive, version);
            DoSteps(it, archive, version);
        })},
        {0x004, kReadOnly, VERSIONED(4, SkipPlayerFiles(archive, version))},
        {0x005, kReadOnly, VERSIONED(0, DoUnusedNods(archive, 1))},
        {0x006, kSaved, VERSIONED(1, DoSkinnable(it, archive, version))},
        {0x007, kSaved, VERSIONED(14, DoSounds(it, archive, version))},
        {0x008, kSaved, VERSIONED(3, DoParticles(it, archive, version))},
        {0x009, kSaved, VERSIONED(0, DoFields(archive, it.ShieldModel))},
        {0x00A, kSaved, VERSIONED(0, DoFields(archive, it.AimingAfterFireDurationMs))},
    },
};
// clang-format on

CPlugCharVisModel::CPlugCharVisModel() : TacticalLight(new GxLightBall) {}

// The four jump curves have no initial value in the class, unlike LandVolumeFromVel, and would
// stay null after construction alone.
void CPlugCharVisModel::OnCreate() { FillInJumpCurves(*this); }

// Reports the file that marks the body's folder, so that whoever gathers the files of this model
// learns of it. A model without such a file adds nothing.
void CPlugCharVisModel::CollectDependencies(const CSystemFidParameters&, CSystemFidParameters&,
                                            std::vector<SFidDependency>& files)
{
    if (DummySkinnableFid) files.push_back({ DummySkinnableFid, true });
}

// Takes any node that was loaded from the body's folder and keeps the master of its file, not the
// node. Passing null, or a node that has no file, clears the member.
void CPlugCharVisModel::SetDummySkinnableFid(CMwNod* nodInBodyFolder)
{
    DummySkinnableFid = nodInBodyFolder && nodInBodyFolder->Fid ? &nodInBodyFolder->Fid->GetMaster() : nullptr;
}

// Returns the folders to search for the files of a body, beginning with the last of `skinFolders`. Folders that
// `skinFolders` lists before that of the body are left out, because they belong to another body.
static std::vector<CSystemFids*> CollectFoldersOfBody(std::span<CSystemFids* const> skinFolders, CSystemFids& body)
{
    std::vector<CSystemFids*> folders;
    // Walks from the last skin folder to the first and stops at one that contains the body or is
    // its folder. With folders A, B and C and a body inside B, the result is C and then the body's
    // folder; A and B are left out. If none contains the body, it is C, B, A and then the body's
    // folder.
    for (auto it = skinFolders.rbegin(); it != skinFolders.rend() && !(*it)->IsAncestorOrSelfOf(body); ++it)
        folders.push_back(*it);
    // The body's own folder comes last, as the fallback for files that no skin folder has. It also
    // keeps the list from being empty when there are no skins.
    folders.push_back(&body);
    return folders;
}

// Works in three steps: it copies the model loaded from the master of this model's file, loads a
// body into the copy, and then runs the impact models of both through one list. This model itself
// is not changed by the first two steps. Members that no chunk stores do not pass through the
// archive, so the copy has their initial values.
CMwNodRef<CPlugCharVisModel> CPlugCharVisModel::Instantiate(std::span<CSystemFids* const> skinFolders) const
{
    // A model that was not loaded from a file has nothing to start from. It gives null here, then
    // a null copy, and so an empty result.
    const auto ofBody = Fid ? LoadNodRefFromFid<CPlugCharVisModel>(Fid->GetMaster()) : nullptr;
    // Makes a copy, because other players may wear the same body with other textures.
    const auto copy = ofBody ? CloneNodViaArchive(*ofBody) : nullptr;
    if (!copy) return {};
    // Only the folder of the marker file matters here. Without a marker the body is not loaded,
    // SkinnedPlayerModel stays null and the check further down returns null.
    CSystemFids* const folder = copy->DummySkinnableFid ? copy->DummySkinnableFid->Folder : nullptr;
    if (folder) {
        copy->SkinnedPlayerModel = CPlugSkinnedPlayerModel::Load(
            CollectFoldersOfBody(skinFolders, *folder), { .WithFakeShadow = true, .WithShieldAndTeleport = true },
            copy->SkinnedPlayerModelName);
        // The messages are logged one line at a time, and before the check for a missing body, so
        // that they reach the log even when loading failed and the copy is thrown away.
        for (const CFastString& line : Split(ToUtf8(copy->SkinnedPlayerModelName), "\r\n", true)) Log("[Skin] " + line);
    }
    if (!copy->SkinnedPlayerModel) return {};

    // Both calls use the same list, and this model has to go first so that the list already knows
    // its impact models when those of the copy arrive. Only the first call keeps duplicates.
    CFastBuffer<CMwNodRef<CPlugParticleImpactModel>> shared;
    ShareImpactModels(*this, shared, true);
    ShareImpactModels(*copy, shared, false);
    return copy;
}
