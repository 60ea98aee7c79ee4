/*
 * Loads, saves and edits particle emitters. An emitter model holds a list of sub-models, and the
 * chunk table of the sub-model passes the data to short lambdas or to its Archive and Read
 * methods. The Archive methods use one list of fields for both directions, so the order of the
 * fields is the file format. The Read methods turn older layouts into the present members. Many
 * members are set by several chunks, and then the chunk read last wins. The model also watches its
 * sub-models, so that setting one to solo switches the others off.
 */
#include "plug/shading/effects/particle_emitter.h"

#include "core/archive_fields.h"
#include "core/members/member_path.h"
#include "curve/envelope.h"
#include "curve/gradient.h"
#include "curve/keys.h"
#include "plug/shading/effects/particle_gpu.h"
#include "plug/shading/effects/particle_models.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"

#include <algorithm>
#include <cmath>

using CSubModel = CPlugParticleEmitterSubModel;
// The texts in these tables carry no numbers and belong to the enum's values by position. A new
// value needs its text at the same place, and one put in the middle would rename all that follow.
template <>
inline constexpr SMwEnum EnumOf<CSubModel::EKind> = { "",
                                                      { "Standard", "MultiState", "OneParticle", "VortexSim_Particle",
                                                        "VortexSim_VortexFilament", "VortexSim_Repulsor", "Chain",
                                                        "Gpu" } };
template <>
inline constexpr SMwEnum EnumOf<CSubModel::ESpawnCond> = {
    "", { "Active&FixedPeriod", "Active&MinDist", "Active", "None", "Active&FixedDist" }
};
template <>
inline constexpr SMwEnum EnumOf<CSubModel::EStandardRender> = {
    "", { "QuadCamera", "WaterSplash", "QuadSpeed", "LinesSpeedCamera", "Solid", "Triangle", "LightOnly", "Beam" }
};
template <>
inline constexpr SMwEnum EnumOf<CSubModel::EMultiStateRender> = { "",
                                                                  { "LineNormal", "LineWideWorld", "LineWideScreen",
                                                                    "QuadCenterLeft", "QuadUp", "WaterSplash",
                                                                    "LightTrail", "GrassMarks" } };
template <>
inline constexpr SMwEnum EnumOf<CSubModel::ETextureAtlas> = {
    "", { "None", "Fixed", "Random", "AnimatedRandom", "AnimatedSynchro" }
};
template <>
inline constexpr SMwEnum EnumOf<CSubModel::EColorGradientUse> = { "", { "RandomConstantColor", "ColorOverLife" } };

namespace {

// For chunks with a single layout. The version is a copy, so what the file says is lost to the
// caller, who learns only whether to go on. A chunk whose fields depend on the version has to call
// CheckChunkVersion itself.
bool CheckVersion(CClassicArchive& archive, u32 version = 0) { return CheckChunkVersion(archive, &version); }

// Steps over values that no longer have a member. The count is in words of four bytes, so 3 skips
// 12 bytes. A wrong count would shift every field read after it.
void SkipWords(CClassicArchive& archive, u32 count) { archive.SkipData(count * sizeof(u32)); }

// Reads a value that older programs stored as an envelope. Only the start of the envelope counts.
void ReadStart(CClassicArchive& archive, float& value)
{
    CMwNodRef<CFuncEnvelope> envelope;
    archive.DoNodRef(&envelope);
    // An empty reference leaves the value as it was, so the member's default survives. The
    // envelope itself is dropped on return.
    if (envelope) value = envelope->Evaluate(0);
}

// Sets the values of the four keys and leaves the envelope's other settings at their defaults. The
// result is a bare pointer, which the constructor hands straight to a member reference.
CFuncEnvelope* NewEnvelope(float value0, float value1, float value2, float value3)
{
    auto* envelope = new CFuncEnvelope;
    envelope->KeyFrameValue0 = value0;
    envelope->KeyFrameValue1 = value1;
    envelope->KeyFrameValue2 = value2;
    envelope->KeyFrameValue3 = value3;
    return envelope;
}

} // namespace

// clang-format off
#define VALUES_CHUNK(id) {id, kReadOnly, [](Self& sub, CClassicArchive& archive) { \
    DoFields(archive, sub.Shader); \
    sub.ReadValues(archive, id); \
}}

// The chunks 0x000 to 0x02C are only read, so their layouts have to stay as old files have them.
// Saving uses 0x02D to 0x03A. A new field belongs in one of those, behind a raised version, or in
// a new chunk; added without a version check, it would make existing files read wrongly.
MW_CLASS_TABLE(CPlugParticleEmitterSubModel) = {
    .ClassId = 0x090B2000,
    .Factory = MwNew<CPlugParticleEmitterSubModel>,
    .Members = {
        FIELD(IsActive),
        FIELD(IsSolo),
        FIELD(ParticleEmitterSubModel),
        FIELD(MaxParticleCount),
        FIELD(MultiState_IsAsyncLink),
        FIELD(PartChain_MaxCount),
        FIELD(PartChain_MaxPartPerChain),
        FIELD(PartChain_AddLinkOnDestroy),
        NODE(GpuSpawn, CPlugParticleGpuSpawn),
        NODE(GpuModel, CPlugParticleGpuModel),
        NODE(SplashModel, CPlugParticleSplashModel),
        FIELD(SpawnStartTime),
        FIELD(SpawnEndTime),
        FIELD(SpawnCond),
        FIELD(SpawnPeriod),
        FIELD(SpawnMinDist),
        FIELD(Life),
        FIELD(LifeVariation),
        FIELD(LifePeriodMs_OnePart),
        FIELD(WeightBirth),
        FIELD(WeightBirthVariation),
        FIELD(FluidFrictionBirthUseIntensity),
        FIELD(FluidFrictionBirthIntensityBase, .Min = 0, .Max = 1),
        FIELD(FluidFrictionBirth),
        FIELD(FluidFrictionBirthVariation),
        FIELD(RelativeToEmitter),
        FIELD(CollisionEnabled),
        FIELD(CollisionBounce),
        FIELD(CollisionDamper),
        FIELD(CollisionRadius),
        FIELD(StandardRenderMode),
        FIELD(MultiStateRenderMode),
        FIELD(SortSprites),
        FIELD(ViewDistMax),
        NODE(Material, CPlugMaterial, SET(SetMaterial)),
        NODE(Shader, CPlugShader),
        NODE(SolidVisual, CPlugVisualIndexedTriangles),
        NODE(Solid2, CPlugSolid2Model),
        FIELD(CircularTrailVertPerPartCount),
        FIELD(WaterSplashVelY),
        FIELD(SpritePivotPoint),
        FIELD(BeamLengthMax),
        FIELD(BeamLengthSpeedScale),
        FIELD(UScaleDist),
        FIELD(VScaleDist),
        FIELD(TextureAtlas),
        FIELD(TextureAtlasDimX),
        FIELD(TextureAtlasDimY),
        FIELD(TextureAtlasCount),
        FIELD(TextureAtlasTopToBottom),
        FIELD(TextureAtlasFixedIndex),
        FIELD(TextureAtlasAnimationPeriodMs),
        FIELD(TextureAtlasAnimationRandomPhase),
        NODE(IntensityFilter, CFuncEnvelope),
        FIELD(SizeBirth),
        FIELD(SizeBirthVariation),
        FIELD(SizeBirthUseEmissionZone),
        FIELD(SizeBirthEmissionZoneScale),
        FIELD(SizeBirthRatioXY),
        FIELD(SizeBirthUseIntensity),
        NODE(SizeOverLife, CFuncEnvelope),
        FIELD(SizeUseSizeX),
        NODE(SizeXOverLife, CFuncEnvelope),
        FIELD(RollSpeedBirth),
        FIELD(RollSpeedBirthVariation),
        FIELD(ColorBirthUseIntensity),
        NODE(ColorGradient, CFuncColorGradient),
        FIELD(ColorGradientUse),
        FIELD(ColorModulateWithTransparency),
        FIELD(ColorUseEmitterHue),
        FIELD(ColorIsEmitterHue00),
        FIELD(TransparencyBirth),
        FIELD(TransparencyBirthVariation),
        FIELD(TransparencyBirthUseIntensity),
        NODE(TransparencyOverLife, CFuncEnvelope),
        NODE(Light, GxLightBall),
        NODE(LightRadiusOverLife, CFuncEnvelope),
        NODE(LightColorOverLife, CFuncColorGradient),
        FIELD(LightUseEmitterHue),
        FIELD(PrecalcEnabled),
        FIELD(PrecalcPartCount),
        FIELD(PrecalcSampleRate),
        FIELD(SimulatedSmokeLifeSpanMs),
        FIELD(SimulatedSmokeInfluenceRadius),
        FIELD(SimulatedSmokeGravity, .Min = 0, .Max = 20),
        NODE(SimulatedSmokeParticleSizeOverLife, CFuncKeysReal),
        NODE(SimulatedSmokeParticleAlphaOverLife, CFuncKeysReal),
        FIELD(SimulatedSmokeParticleBaseSize),
        FIELD(SimulatedSmokeParticleSizeRandomness),
        FIELD(SimulatedSmokeParticlePositionRandomRadius),
        FIELD(SimulatedSmokeParticlePositionRandomness),
        FIELD(SimulatedSmokeParticleLifeDistance),
        FIELD(SimulatedSmokeParticleBaseColor),
        NODE(SimulatedSmokeFilamentStrengthOverLife, CFuncKeysReal),
        FIELD(SimulatedSmokeFilamentBaseStrength),
        FIELD(SimulatedSmokeFilamentPositionRandomRadius),
        FIELD(SimulatedSmokeFilamentPositionRandomness),
        FIELD(EmitStateFromImpactDirNormalCoef),
        FIELD(EmitStateFromImpactDirTangentialCoef),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            DoFields(archive, sub.Shader);
            // Three words without a member lie between the shader and the envelopes.
            SkipWords(archive, 3);
            sub.ReadValuesStoredAsEnvelopes(archive);
        }},
        {0x001, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            DoFields(archive, sub.Shader, sub.SizeBirthRatioXY);
            sub.ReadValuesStoredAsEnvelopes(archive);
        }},
        {0x002, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            DoFields(archive, sub.Shader, sub.SizeBirthRatioXY);
            // This layout has the life before the pivot point. The call below therefore passes
            // false, or it would take the next reference for the life and read all the others one
            // place off.
            ReadStart(archive, sub.Life);
            DoFields(archive, sub.SpritePivotPoint);
            sub.ReadValuesStoredAsEnvelopes(archive, false);
        }},
        {0x003, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            DoFields(archive, sub.Shader, sub.SizeBirthRatioXY, sub.SpritePivotPoint);
            // These four words have no member, but the gradient can only be found by stepping over
            // them.
            SkipWords(archive, 4);
            DoFields(archive, sub.ColorGradient, sub.ColorGradientUse);
            sub.ReadValuesStoredAsEnvelopes(archive);
        }},
        {0x004, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            DoFields(archive, sub.Shader, sub.SizeBirthRatioXY, sub.SpritePivotPoint);
            SkipWords(archive, 4);
            DoFields(archive, sub.ColorGradient, sub.ColorGradientUse, sub.ColorModulateWithTransparency);
            sub.ReadValuesStoredAsEnvelopes(archive);
        }},
        VALUES_CHUNK(0x005),
        VALUES_CHUNK(0x006),
        VALUES_CHUNK(0x007),
        VALUES_CHUNK(0x008),
        VALUES_CHUNK(0x009),
        VALUES_CHUNK(0x00A),
        VALUES_CHUNK(0x00B),
        VALUES_CHUNK(0x00C),
        VALUES_CHUNK(0x00D),
        {0x00E, kReadOnly, [](Self& sub, CClassicArchive& archive) { DoFields(archive, sub.SizeBirthUseEmissionZone); }},
        {0x00F, kReadOnly, [](Self& sub, CClassicArchive& archive) { DoFields(archive, sub.CircularTrailVertPerPartCount); }},
        {0x010, kReadOnly, [](Self&, CClassicArchive& archive) { SkipWords(archive, 1); }},
        {0x011, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            sub.ArchiveMaterial(archive);
            // After the material, the layout is that of chunk 0x00D, so that number is passed in
            // place of this chunk's own.
            sub.ReadValues(archive, 0x00D);
            // A number past the last known condition becomes None, so the sub-model never keeps a
            // condition from this chunk that has no name in the table above.
            if (sub.SpawnCond > ESpawnCond::ActiveFixedDist) sub.SpawnCond = ESpawnCond::None;
            // From here on the chunk holds what older files spread over the chunks 0x00E, 0x00F
            // and 0x010, in the same order.
            DoFields(archive, sub.SizeBirthUseEmissionZone, sub.CircularTrailVertPerPartCount);
            SkipWords(archive, 1);
        }},
        {0x012, kReadOnly, [](Self&, CClassicArchive& archive) { SkipWords(archive, 7); }},
        {0x013, kReadOnly, [](Self&, CClassicArchive& archive) { SkipWords(archive, 9); }},
        {0x014, kReadOnly, [](Self&, CClassicArchive& archive) { SkipWords(archive, 1); }},
        {0x015, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            // The splash position lies in another object. Going through Splash() makes sure that
            // there is one to read into, even if an earlier chunk left the reference empty.
            DoFields(archive, sub.SizeBirthUseIntensity, sub.ColorBirthUseIntensity, sub.TransparencyBirthUseIntensity,
               sub.Splash().Pos);
        }},
        {0x016, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            DoFields(archive, sub.SizeBirthEmissionZoneScale, sub.Splash().PosType);
        }},
        {0x017, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            DoFields(archive, sub.FluidFrictionBirthIntensityBase, sub.FluidFrictionBirthUseIntensity);
        }},
        {0x018, kReadOnly, [](Self& sub, CClassicArchive& archive) { DoFields(archive, sub.IntensityFilter); }},
        {0x019, kReadOnly, [](Self& sub, CClassicArchive& archive) { DoFields(archive, sub.Id); }},
        {0x01A, kReadOnly, [](Self&, CClassicArchive& archive) { DoUnusedNods(archive, 1); }},
        {0x01B, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            DoFields(archive, sub.MultiState_IsAsyncLink);
            SkipWords(archive, 1);
        }},
        {0x01C, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            DoFields(archive, sub.TextureAtlas, sub.TextureAtlasDimX, sub.TextureAtlasDimY, sub.TextureAtlasFixedIndex);
            // This chunk stores no count, so the whole grid is taken as used: 4 by 2 pictures give
            // 8. The chunks read by ArchiveAtlas have a count of their own, which can be smaller.
            sub.TextureAtlasCount = sub.TextureAtlasDimX * sub.TextureAtlasDimY;
        }},
        {0x01D, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            DoFields(archive, sub.Splash().Roll, sub.Splash().RollVariation);
        }},
        {0x01E, kReadOnly, [](Self& sub, CClassicArchive& archive) { sub.ReadViewDistSquare(archive); }},
        {0x01F, kReadOnly, [](Self& sub, CClassicArchive& archive) { DoFields(archive, sub.BeamLengthSpeedScale); }},
        {0x020, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            DoFields(archive, sub.PrecalcEnabled, sub.PrecalcPartCount, sub.PrecalcSampleRate, sub.CollisionEnabled,
               sub.CollisionBounce, sub.CollisionRadius);
        }},
        {0x021, kReadOnly, [](Self& sub, CClassicArchive& archive) { DoFields(archive, sub.CollisionDamper); }},
        {0x022, kReadOnly, [](Self& sub, CClassicArchive& archive) { DoFields(archive, sub.SortSprites); }},
        {0x023, kReadOnly, [](Self&, CClassicArchive& archive) { SkipWords(archive, 1); }},
        {0x024, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            if (CheckVersion(archive)) DoFields(archive, sub.Light, sub.LightRadiusOverLife, sub.LightColorOverLife);
        }},
        {0x025, kReadOnly, [](Self& sub, CClassicArchive& archive) { sub.ArchiveAtlas(archive); }},
        {0x026, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            if (CheckVersion(archive)) DoFields(archive, sub.LifePeriodMs_OnePart);
        }},
        {0x027, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            if (CheckVersion(archive)) DoFields(archive, sub.SolidVisual);
        }},
        {0x028, kReadOnly | kSkippable, [](Self& sub, CClassicArchive& archive) { sub.ReadSmoke(archive); }},
        {0x029, kReadOnly, [](Self& sub, CClassicArchive& archive) { sub.ReadSmoke(archive); }},
        {0x02A, kReadOnly, [](Self& sub, CClassicArchive& archive) { DoFields(archive, sub.RelativeToEmitter); }},
        {0x02B, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            // Version 1 replaces the whole splash model and may leave it empty. Version 0 has a
            // single coefficient, which goes into the model that is there, or into a new one.
            if (version >= 1)
                DoFields(archive, sub.SplashModel);
            else
                DoFields(archive, sub.Splash().VelBaseCoef);
        }},
        {0x02C, kReadOnly, [](Self& sub, CClassicArchive& archive) {
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, sub.PartChain_MaxCount, sub.PartChain_MaxPartPerChain);
            // A chunk of version 0 ends before this flag, which then keeps its value.
            if (version >= 1) DoFields(archive, sub.PartChain_AddLinkOnDestroy);
        }},
        {0x02D, kSaved, [](Self& sub, CClassicArchive& archive) {
            // The version starts as the newest layout, which is what gets written. Version 1 added
            // the id, version 2 dropped a word and version 3 added the two spawn times. A file of
            // version 1 thus has no times, one word to skip, and an id.
            u32 version = 3;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, sub.ParticleEmitterSubModel);
            if (version >= 3) DoFields(archive, sub.SpawnStartTime, sub.SpawnEndTime);
            DoFields(archive, sub.MaxParticleCount, sub.MultiState_IsAsyncLink, sub.PartChain_MaxCount,
               sub.PartChain_MaxPartPerChain, sub.PartChain_AddLinkOnDestroy);
            // Never true on writing, since the version is 3 there. Skipping is for reading alone.
            if (version < 2) SkipWords(archive, 1);
            if (version >= 1) DoFields(archive, sub.Id);
        }},
        {0x02E, kSaved, [](Self& sub, CClassicArchive& archive) {
            // The reference is stored as it is, so a sub-model without a splash model stays
            // without one after loading.
            if (CheckVersion(archive)) DoFields(archive, sub.SplashModel);
        }},
        {0x02F, kSaved, [](Self& sub, CClassicArchive& archive) {
            if (CheckVersion(archive)) DoFields(archive, sub.SpawnCond, sub.SpawnPeriod, sub.SpawnMinDist);
        }},
        {0x030, kSaved, [](Self& sub, CClassicArchive& archive) {
            if (CheckVersion(archive)) DoFields(archive, sub.Life, sub.LifeVariation, sub.LifePeriodMs_OnePart);
        }},
        {0x031, kSaved, [](Self& sub, CClassicArchive& archive) { sub.ArchiveRendering(archive); }},
        {0x032, kSaved, [](Self& sub, CClassicArchive& archive) { sub.ArchiveAtlas(archive); }},
        {0x033, kSaved, [](Self& sub, CClassicArchive& archive) { sub.ArchiveLook(archive); }},
        {0x034, kSaved, [](Self& sub, CClassicArchive& archive) {
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, sub.Light, sub.LightRadiusOverLife, sub.LightColorOverLife);
            // Version 0 has no such flag. The light and its two curves are the same in both
            // versions.
            if (version >= 1) DoFields(archive, sub.LightUseEmitterHue);
        }},
        {0x035, kSaved, [](Self&, CClassicArchive& archive) {
            u32 version = 1;
            // Version 1 holds nothing but its number. Version 0 also has a reference without a
            // member, which has to be read so that the next chunk is found.
            if (CheckChunkVersion(archive, &version) && version == 0) DoUnusedNods(archive, 1);
        }},
        {0x036, kSaved, [](Self& sub, CClassicArchive& archive) {
            if (CheckVersion(archive)) DoFields(archive, sub.PrecalcEnabled, sub.PrecalcPartCount, sub.PrecalcSampleRate);
        }},
        {0x037, kSaved, [](Self& sub, CClassicArchive& archive) { sub.ArchiveSmoke(archive); }},
        {0x038, kSaved, [](Self& sub, CClassicArchive& archive) {
            if (CheckVersion(archive))
                DoFields(archive, sub.EmitStateFromImpactDirNormalCoef, sub.EmitStateFromImpactDirTangentialCoef);
        }},
        {0x039, kSaved, [](Self& sub, CClassicArchive& archive) {
            // Older files keep several of these values in the chunks 0x017, 0x020, 0x021 and
            // 0x02A. The order is not the same there: 0x017 has the base before the flag, and here
            // the flag comes first.
            if (CheckVersion(archive))
                DoFields(archive, sub.WeightBirth, sub.WeightBirthVariation, sub.FluidFrictionBirthUseIntensity,
                   sub.FluidFrictionBirthIntensityBase, sub.FluidFrictionBirth, sub.FluidFrictionBirthVariation,
                   sub.CollisionEnabled, sub.CollisionBounce, sub.CollisionDamper, sub.CollisionRadius,
                   sub.RelativeToEmitter);
        }},
        {0x03A, kSaved, [](Self& sub, CClassicArchive& archive) { sub.ArchiveGpu(archive); }},
    },
};

MW_CLASS_TABLE(CPlugParticleEmitterModel) = {
    .ClassId = 0x090B3000,
    .Factory = MwNew<CPlugParticleEmitterModel>,
    .Members = {
        FIELD(IsSplashMode),
        NODE(ParticleEmitterSubModels, CPlugParticleEmitterSubModel, .Access = kReadWrite | kAdd | kRemove),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& model, CClassicArchive& archive) {
            archive.DoNodList(&model.ParticleEmitterSubModels);
        }},
        {0x001, kSaved, [](Self& model, CClassicArchive& archive) { model.Id.Archive(archive); }},
        {0x002, kSaved, [](Self& model, CClassicArchive& archive) {
            // Without a valid version the flag is left alone, so the model keeps the mode it had.
            if (CheckVersion(archive)) archive.DoBool(&model.IsSplashMode);
        }},
    },
};
// clang-format on

CPlugParticleEmitterSubModel::CPlugParticleEmitterSubModel()
    : GpuSpawn(new CPlugParticleGpuSpawn), GpuModel(new CPlugParticleGpuModel),
      SplashModel(new CPlugParticleSplashModel), IntensityFilter(NewEnvelope(0, 0.2f, 0.8f, 1)),
      SizeOverLife(NewEnvelope(1, 1, 1, 1)), SizeXOverLife(NewEnvelope(1, 1, 1, 1)),
      ColorGradient(new CFuncColorGradient), TransparencyOverLife(NewEnvelope(1, 1, 1, 1)),
      SimulatedSmokeParticleSizeOverLife(new CFuncKeysReal), SimulatedSmokeParticleAlphaOverLife(new CFuncKeysReal),
      SimulatedSmokeFilamentStrengthOverLife(new CFuncKeysReal)
{
}

// Used when the Material member is set through the class table; chunks go through ArchiveMaterial.
// The shader follows the material, but clearing the material keeps the last shader, so the
// sub-model can still be drawn with a shader alone.
void CPlugParticleEmitterSubModel::SetMaterial(CPlugMaterial* material)
{
    Material = material;
    if (material) Shader = material->GetShader();
}

// Returns the splash model. Makes a new one if there is none: a file may have removed it before an older chunk sets its
// values.
CPlugParticleSplashModel& CPlugParticleEmitterSubModel::Splash()
{
    if (!SplashModel) SplashModel = new CPlugParticleSplashModel;
    return *SplashModel;
}

void CPlugParticleEmitterSubModel::ArchiveMaterial(CClassicArchive& archive)
{
    // The material has to come first, because it decides whether a shader follows in the file.
    // With a material, no shader is stored and reading takes it from the material. Writing leaves
    // the Shader member untouched.
    DoFields(archive, Material);
    if (!Material)
        DoFields(archive, Shader);
    else if (!archive.IsWriting)
        Shader = Material->GetShader();
}

void CPlugParticleEmitterSubModel::ArchiveRendering(CClassicArchive& archive)
{
    // Version 1 stores the view distance itself and no longer its square, version 2 added Solid2,
    // and version 3 added BeamLengthMax. Writing always starts from 3, so the branch for the
    // square runs only on reading.
    u32 version = 3;
    if (!CheckChunkVersion(archive, &version)) return;
    DoFields(archive, StandardRenderMode, MultiStateRenderMode, SortSprites);
    if (version >= 1)
        DoFields(archive, ViewDistMax);
    else
        ReadViewDistSquare(archive);
    // Material and shader sit in the middle of this chunk and take one or two references,
    // depending on whether there is a material. Nothing after them has a fixed place in the file.
    ArchiveMaterial(archive);
    DoFields(archive, SolidVisual);
    if (version >= 2) DoFields(archive, Solid2);
    DoFields(archive, SpritePivotPoint, CircularTrailVertPerPartCount, BeamLengthSpeedScale, WaterSplashVelY);
    if (version >= 3) DoFields(archive, BeamLengthMax);
}

void CPlugParticleEmitterSubModel::ArchiveAtlas(CClassicArchive& archive)
{
    // Serves both the older chunk 0x025 and the saved chunk 0x032. A change to this list would
    // change how both are read, so a new field needs a version that tells the layouts apart.
    if (CheckVersion(archive))
        DoFields(archive, TextureAtlas, TextureAtlasDimX, TextureAtlasDimY, TextureAtlasCount, TextureAtlasTopToBottom,
                 TextureAtlasFixedIndex, TextureAtlasAnimationPeriodMs, TextureAtlasAnimationRandomPhase);
}

void CPlugParticleEmitterSubModel::ArchiveLook(CClassicArchive& archive)
{
    // Both later versions put a flag in the middle of the chunk, ahead of the transparency. The
    // checks have to stay at these places: a file of version 0 goes from
    // ColorModulateWithTransparency straight to TransparencyBirth.
    u32 version = 2;
    if (!CheckChunkVersion(archive, &version)) return;
    DoFields(archive, SizeBirth, SizeBirthVariation, SizeBirthUseEmissionZone, SizeBirthEmissionZoneScale,
             SizeBirthRatioXY, SizeBirthUseIntensity, SizeOverLife, SizeUseSizeX, SizeXOverLife, RollSpeedBirth,
             RollSpeedBirthVariation, ColorBirthUseIntensity, ColorGradient, ColorGradientUse,
             ColorModulateWithTransparency);
    if (version >= 1) DoFields(archive, ColorUseEmitterHue);
    if (version >= 2) DoFields(archive, ColorIsEmitterHue00);
    DoFields(archive, TransparencyBirth, TransparencyBirthVariation, TransparencyBirthUseIntensity,
             TransparencyOverLife, UScaleDist, VScaleDist);
}

void CPlugParticleEmitterSubModel::ArchiveSmoke(CClassicArchive& archive)
{
    if (!CheckVersion(archive)) return;
    // Holds the place of a word between the particle values and the filament values. It is written
    // as 0, and whatever is read into it is dropped.
    u32 unused = 0;
    // ReadSmoke has most of the same members in another order, with the influence radius and the
    // gravity near its end. The two lists can't stand in for each other.
    DoFields(archive, SimulatedSmokeLifeSpanMs, SimulatedSmokeInfluenceRadius, SimulatedSmokeGravity,
             SimulatedSmokeParticleSizeOverLife, SimulatedSmokeParticleAlphaOverLife, SimulatedSmokeParticleBaseSize,
             SimulatedSmokeParticleSizeRandomness, SimulatedSmokeParticlePositionRandomRadius,
             SimulatedSmokeParticlePositionRandomness, SimulatedSmokeParticleBaseColor,
             SimulatedSmokeParticleLifeDistance, unused, SimulatedSmokeFilamentStrengthOverLife,
             SimulatedSmokeFilamentBaseStrength, SimulatedSmokeFilamentPositionRandomRadius,
             SimulatedSmokeFilamentPositionRandomness);
}

void CPlugParticleEmitterSubModel::ArchiveGpu(CClassicArchive& archive)
{
    u32 version = 1;
    if (!CheckChunkVersion(archive, &version)) return;
    // The present layout has two separate references, either of which may be empty. Writing always
    // ends here, as the version is then 1.
    if (version >= 1) return DoFields(archive, GpuSpawn, GpuModel);
    // Version 0 kept spawn and model together in one object. It is needed only until its two
    // halves are handed over.
    CMwNodRef<CPlugParticleEmitterSubModelGpu> both;
    DoFields(archive, both);
    // With an empty reference there is nothing to convert, and the present spawn and model stay.
    if (!both) return;
    // New objects take the values, because the present references may be empty and the objects
    // behind them may be in use elsewhere.
    GpuSpawn = new CPlugParticleGpuSpawn;
    GpuSpawn->Params = both->Spawn;
    GpuModel = new CPlugParticleGpuModel;
    GpuModel->Params = both->Model;
}

// Converts the view distance of chunk 0x01E and of version 0 of the rendering chunk, which store
// its square: 10000 in the file becomes 100.
void CPlugParticleEmitterSubModel::ReadViewDistSquare(CClassicArchive& archive)
{
    float square = 0;
    archive.DoReal(&square);
    // A negative square counts as 0, since its root would not be a number.
    ViewDistMax = std::sqrt(std::max(square, 0.f));
}

// Reads 21 references in a fixed order, or 20 without the life. Nine of them have no member and
// are read only to reach the next one. An empty reference among the plain numbers leaves that
// member unchanged.
void CPlugParticleEmitterSubModel::ReadValuesStoredAsEnvelopes(CClassicArchive& archive, bool withLife)
{
    if (withLife) ReadStart(archive, Life);
    ReadStart(archive, SpawnPeriod);
    ReadStart(archive, SizeBirth);
    DoUnusedNods(archive, 1);
    ReadStart(archive, WeightBirth);
    ReadStart(archive, RollSpeedBirth);
    DoUnusedNods(archive, 1);
    ReadStart(archive, TransparencyBirth);
    // The variations come after the birth values. The life's variation is here in every layout,
    // also where withLife is false.
    ReadStart(archive, LifeVariation);
    DoUnusedNods(archive, 1);
    ReadStart(archive, SizeBirthVariation);
    DoUnusedNods(archive, 1);
    ReadStart(archive, WeightBirthVariation);
    ReadStart(archive, RollSpeedBirthVariation);
    DoUnusedNods(archive, 1);
    // The two curves over the life are kept as whole envelopes, unlike the values above, of which
    // only the start is taken.
    DoFields(archive, SizeOverLife);
    DoUnusedNods(archive, 3);
    DoFields(archive, TransparencyOverLife);
    DoUnusedNods(archive, 1);
}

// Reads what follows the shader in the chunks 0x005 to 0x00D. Each chunk holds what the one before it does, and more.
void CPlugParticleEmitterSubModel::ReadValues(CClassicArchive& archive, u32 chunk)
{
    // The reference stays valid to the end of the method, because no field read below replaces
    // SplashModel.
    CPlugParticleSplashModel& splash = Splash();
    // These chunks always carry pitch and yaw for the splash, so the offset is switched on
    // whatever the angles are.
    splash.OrientationOffset = true;
    DoFields(archive, SizeBirthRatioXY, SpritePivotPoint, splash.Pitch, splash.PitchVariation, splash.Yaw,
             splash.YawVariation, ColorGradient, ColorGradientUse, ColorModulateWithTransparency, MaxParticleCount,
             SpawnPeriod, Life, LifeVariation, SizeBirth, SizeBirthVariation);
    // Words without a member lie between the groups, here two and further down one. They are part
    // of every chunk from 0x005 on, so no check guards them.
    SkipWords(archive, 2);
    DoFields(archive, WeightBirth, WeightBirthVariation, RollSpeedBirth, RollSpeedBirthVariation, TransparencyBirth,
             TransparencyBirthVariation, SizeOverLife, TransparencyOverLife, ParticleEmitterSubModel);
    SkipWords(archive, 1);
    // The checks build on each other and have to stay in rising order. Chunk 0x008, for example,
    // reads the render mode, skips one word, reads the spawn condition and the distance, and stops
    // there. Chunk 0x005 reads nothing more.
    if (chunk >= 0x006) DoFields(archive, MultiStateRenderMode);
    if (chunk >= 0x007) SkipWords(archive, 1);
    if (chunk >= 0x008) DoFields(archive, SpawnCond, SpawnMinDist);
    if (chunk >= 0x009) SkipWords(archive, 2);
    if (chunk >= 0x00A) DoFields(archive, UScaleDist);
    // StandardRenderMode comes with 0x00B, five chunks after its multi-state counterpart. Files
    // with an older chunk leave it as it was.
    if (chunk >= 0x00B) DoFields(archive, StandardRenderMode, VScaleDist);
    if (chunk >= 0x00C) DoFields(archive, FluidFrictionBirth, FluidFrictionBirthVariation);
    if (chunk >= 0x00D) DoFields(archive, SizeXOverLife, SizeUseSizeX);
}

void CPlugParticleEmitterSubModel::ReadSmoke(CClassicArchive& archive)
{
    // Reads the body of the chunks 0x028 and 0x029, which have the same layout and no version.
    // With no version to tell layouts apart, this list can't be extended.
    DoFields(archive, SimulatedSmokeLifeSpanMs, SimulatedSmokeParticleSizeOverLife, SimulatedSmokeParticleAlphaOverLife,
             SimulatedSmokeParticleBaseSize, SimulatedSmokeParticleSizeRandomness,
             SimulatedSmokeParticlePositionRandomRadius, SimulatedSmokeParticlePositionRandomness,
             SimulatedSmokeParticleBaseColor);
    SkipWords(archive, 1);
    DoFields(archive, SimulatedSmokeFilamentStrengthOverLife, SimulatedSmokeFilamentBaseStrength,
             SimulatedSmokeInfluenceRadius, SimulatedSmokeFilamentPositionRandomRadius,
             SimulatedSmokeFilamentPositionRandomness, SimulatedSmokeGravity, SimulatedSmokeParticleLifeDistance);
}

void CPlugParticleEmitterModel::OnWatchedNodEvent(const SEvent& event, CMwNod& subModel)
{
    // Acts only when the IsSolo member of a listed sub-model was written. The member is found by
    // its name, and the result is used without a check, so renaming it in the class table means
    // renaming it here too.
    if (event.Code != kEventListedNodMemberWritten || event.Value != CSubModel::ClassInfo.FindMember("IsSolo")->Id())
        return;
    // The new state is taken once, before the loop writes to the same sub-model.
    const bool isSolo = static_cast<CSubModel&>(subModel).IsSolo;
    for (const CMwNodRef<CSubModel>& each : ParticleEmitterSubModels) {
        if (!each) continue;
        // With three sub-models and the second set to solo, only the second is solo and active
        // afterwards. Solo moves along when another one is chosen, so there are never two.
        each->IsSolo = isSolo && each.Get() == &subModel;
        // Clearing solo makes all sub-models active, including those that were inactive before
        // solo was set. The earlier states are not remembered.
        each->IsActive = each->IsSolo || !isSolo;
    }
}
