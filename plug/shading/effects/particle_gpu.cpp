/*
 * Describes the members and file chunks of the particle classes for the GPU, and converts older
 * layouts while reading. Each chunk function first settles its version, then handles the fields in
 * file order, and both the spawn and the look settings end up in parameter structs. Sizes and
 * lifetimes are kept as a maximum plus a variation, the fraction of it by which a particle may
 * fall short. Older files give a mean and a spread instead, which shared helpers convert. Setters
 * and OnArchiveRead keep the variations within the same limits.
 */
#include "plug/shading/effects/particle_gpu.h"

#include "core/archive_fields.h"
#include "plug/file/bitmap.h"

#include <algorithm>

// These specializations have to stand before the class tables, because C++ wants a specialization
// declared before the first use that would instantiate the template.
template <> inline constexpr SMwEnum EnumOf<CPlugParticleGpuSpawn::ESpawn> = { "ESpawn::", { "Splash", "Continuous" } };
template <>
inline constexpr SMwEnum EnumOf<CPlugParticleGpuSpawn::EPosition> = {
    "EPosition::", { "Point", "Sphere", "Disc", "Box", "LocalDisc", "LocalBox" }
};

namespace {

// Limits a variation, so that at least a twentieth of the value is left.
float ClampVar(float fraction) { return std::clamp(fraction, 0.f, 0.95f); }

// Reads a mean and how far values stray from it, and turns both into a maximum and a variation.
void ReadMeanAndSpread(CClassicArchive& archive, float* max, float* variation)
{
    // The zeros are what remains if nothing can be read.
    float mean = 0, spread = 0;
    DoFields(archive, mean, spread);
    // A negative spread counts as none. Mean 2 with spread 0.5 gives a maximum of 2.5 and a
    // variation of (2.5 - 1.5) / 2.5 = 0.4. Mean 1 with spread 3 gives 4, the lower end is raised
    // to 0.01, and the variation stops at 0.95. The floor of 0.001 avoids a division by zero when
    // both numbers are 0; the result is then negative and becomes 0.
    spread = std::max(spread, 0.f);
    *max = mean + spread;
    *variation = ClampVar((*max - std::max(mean - spread, 0.01f)) / std::max(*max, 0.001f));
}

} // namespace

// clang-format off
#define PARAM(name, ...) FIELD_AS(name, Params.name __VA_OPT__(,) __VA_ARGS__)
// Shows a stored fraction as a percentage. The accessors' names are built from the member's name,
// so both must exist under exactly that name. The range goes up to 100, but the setters store at
// most 0.95.
#define PERCENT(name) VALUE(float, name, .Min = 0, .Max = 100, GET(Get##name), SET(Set##name))

MW_CLASS_TABLE(CPlugParticleGpuSpawn) = {
    .ClassId = 0x090C5000,
    .Factory = MwNew<CPlugParticleGpuSpawn>,
    .Members = {
        PARAM(Spawn),
        PARAM(cParticleSplash),
        PARAM(cParticlePerSecond),
        VALUE(CFastString, LblPosition, .Access = kRead, GET(GetLblPosition)),
        PARAM(Position),
        PARAM(PosS_RadiusMin),
        PARAM(PosS_RadiusMax),
        PARAM(PosS_PitchMinDegree, .Min = 0, .Max = 180),
        PARAM(PosS_PitchMaxDegree, .Min = 0, .Max = 180),
        PARAM(PosD_RadiusMin),
        PARAM(PosD_RadiusMax),
        PARAM(PosD_MinZ),
        PARAM(PosD_MaxZ),
        PARAM(PosD_AngleMinDegree),
        PARAM(PosD_AngleMaxDegree),
        PARAM(PosD_VelocityRadial),
        PARAM(PosD_VelocityLongitude),
        PARAM(PosDL_RadiusMin),
        PARAM(PosDL_RadiusMax),
        PARAM(PosDL_VelocityRadial),
        PARAM(PosDL_VelocityLongitude),
        PARAM(PosB_CenterX),
        PARAM(PosB_CenterY),
        PARAM(PosB_CenterZ),
        PARAM(PosB_HDiagX),
        PARAM(PosB_HDiagY),
        PARAM(PosB_HDiagZ),
        VALUE(CFastString, LblVelocity, .Access = kRead, GET(GetLblVelocity)),
        PARAM(VelEmitterCoef),
        PARAM(VelLength),
        PARAM(VelLengthVariation),
        PARAM(VelPitchMin, .Min = 0, .Max = 180),
        PARAM(VelPitchMax, .Min = 0, .Max = 180),
        PARAM(VelocityLocalInWorld),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& spawn, CClassicArchive& archive) {
            // The version written on saving. On reading, the number in the file takes its place,
            // and the tests below then follow the file.
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            // Version 0 holds nothing but the kind of spawning. The counts and velocities of such
            // files come from chunks 0x001 to 0x003, which are still read but no longer written.
            if (version >= 1)
                spawn.Params.Archive(archive);
            else
                archive.DoUncheckedEnum(&spawn.Params.Spawn);
        }},
        {0x001, kReadOnly, [](Self& spawn, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) archive.DoNat32(&spawn.Params.cParticleSplash);
        }},
        {0x002, kReadOnly, [](Self& spawn, CClassicArchive& archive) {
            u32 version = 0;
            SParams& to = spawn.Params;
            // The larger pitch comes before the smaller one in files, here and in the other
            // layouts with both. Swapping the arguments would exchange the limits without any
            // error.
            if (CheckChunkVersion(archive, &version))
                DoFields(archive, to.VelEmitterCoef, to.VelLength, to.VelLengthVariation, to.VelPitchMax,
                                  to.VelPitchMin);
        }},
        {0x003, kReadOnly, [](Self& spawn, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) archive.DoReal(&spawn.Params.cParticlePerSecond);
        }},
    },
};

MW_CLASS_TABLE(CPlugParticleGpuModel) = {
    .ClassId = 0x090C6000,
    .Factory = MwNew<CPlugParticleGpuModel>,
    .Members = {
        PARAM(SizeMax),
        PERCENT(SizeVarPCent),
        PARAM(SizeEndScale),
        PARAM(BirthBegin),
        PARAM(BirthDuration),
        PARAM(LifeMax),
        PERCENT(LifeVarPCent),
        PARAM(Weight),
        PARAM(Viscosity),
        PARAM(Elasticity, .Min = 0, .Max = 1),
        PARAM(RestSpeed),
        FIELD_AS(Bitmap, Params.Bitmap, .Target = ClassIdOf<CPlugBitmap>),
        PARAM(AtlasGridCountX),
        PARAM(AtlasGridCountY),
        PARAM(PersistenceTime),
        PARAM(Intensity),
        PARAM(IntensityVariation),
        PARAM(IntensityAgeIn),
        PARAM(IntensityAgeOut),
        PARAM(IntensityAgePower),
        PARAM(VelScaleRot2d),
        PARAM(VelScaleRot2dVar),
        PARAM(MinScreenSizeY),
        PARAM(UseHueShift),
        PARAM(AnimateGrid),
        PARAM(UseDxDy0A),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& model, CClassicArchive& archive) {
            u32 version = 4;
            if (!CheckChunkVersion(archive, &version)) return;
            SParams& to = model.Params;
            // Before version 4, life and size are stored as mean and spread. Version 0 also gives
            // the size as a diameter, hence the flag.
            if (version >= 4)
                DoFields(archive, to.LifeMax, to.LifeVar, to.SizeMax, to.SizeVar);
            else
                to.ReadLifeAndSize(archive, version == 0);
            // Fields that a version lacks keep the value the object already had. They are appended
            // in the order in which the versions added them, so a new field belongs at the end,
            // with a higher version.
            if (version >= 2) DoFields(archive, to.BirthBegin, to.BirthDuration);
            if (version >= 3) archive.DoReal(&to.SizeEndScale);
        }},
        {0x001, kSaved, [](Self& model, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) DoFields(archive, model.Params.Weight, model.Params.Viscosity);
        }},
        {0x002, kSaved, [](Self& model, CClassicArchive& archive) { model.ArchiveLook(archive); }},
        {0x003, kSaved, [](Self& model, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version))
                DoFields(archive, model.Params.Elasticity, model.Params.RestSpeed);
        }},
    },
};

// Reads an older class that kept spawning and look in one object. All its chunks are read only and
// it lists no members; the values go into the same two parameter structs that the newer classes
// use.
MW_CLASS_TABLE(CPlugParticleEmitterSubModelGpu) = {
    .ClassId = 0x090C4000,
    .Factory = MwNew<CPlugParticleEmitterSubModelGpu>,
    .Chunks = {
        {0x000, kReadOnly, [](Self& emitter, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNat32(&emitter.Spawn.cParticleSplash);
            // The size is a diameter in each version of this chunk, so the flag is constant,
            // unlike in chunk 0x000 of CPlugParticleGpuModel.
            emitter.Model.ReadLifeAndSize(archive, true);
        }},
        {0x001, kReadOnly, [](Self& emitter, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) DoFields(archive, emitter.Model.Weight, emitter.Model.Viscosity);
        }},
        {0x002, kReadOnly, [](Self& emitter, CClassicArchive& archive) {
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            CPlugParticleGpuSpawn::SParams& to = emitter.Spawn;
            DoFields(archive, to.VelEmitterCoef, to.VelLength, to.VelLengthVariation, to.VelPitchMax);
            // Version 0 has no lower pitch, and VelPitchMin then keeps its earlier value.
            if (version >= 1) archive.DoReal(&to.VelPitchMin);
        }},
        {0x003, kReadOnly, [](Self& emitter, CClassicArchive& archive) {
            u32 version = 3;
            if (!CheckChunkVersion(archive, &version)) return;
            CPlugParticleGpuModel::SParams& to = emitter.Model;
            archive.DoReal(&to.PersistenceTime);
            // Has to follow the reading of PersistenceTime. It runs for all versions of this
            // chunk, while ArchiveLook needs it only for version 0.
            to.UpgradePersistence();
            // The versions are nested: each return ends the layout of an older one. Version 0
            // stops after the persistence, and version 1 adds the bitmap and intensity.
            if (version < 1) return;
            archive.DoNodRef(&to.Bitmap);
            DoFields(archive, to.Intensity, to.IntensityVariation);
            if (version < 2) return;
            archive.DoNat32(&to.AtlasGridCountX);
            archive.DoNat32(&to.AtlasGridCountY);
            // This chunk knows only the single exponent, so the three aging values are always
            // derived here.
            to.ReadIntensityAging(archive);
            DoFields(archive, to.VelScaleRot2d, to.VelScaleRot2dVar);
            if (version >= 3) archive.DoBool(&to.UseHueShift);
        }},
        {0x004, kReadOnly, [](Self& emitter, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) DoFields(archive, emitter.Model.Elasticity, emitter.Model.RestSpeed);
        }},
    },
};

// Lists members but no chunks. Intensity and the variations go through accessors that limit them;
// the other members are plain fields, written as given.
MW_CLASS_TABLE(CPlugParticleGpuVortex) = {
    .ClassId = 0x090F3000,
    .Factory = MwNew<CPlugParticleGpuVortex>,
    .Members = {
        FIELD(Density),
        VALUE(float, IntensMax, GET(GetIntensMax), SET(SetIntensMax)),
        PERCENT(IntensVarPCent),
        PERCENT(DiffuseVarPCent),
        FIELD(SizeMax),
        PERCENT(SizeVarPCent),
        FIELD(SizeByRadius),
        FIELD(Size__RadiusMin),
        FIELD(SizeAtRadiusMin),
        FIELD(Size__RadiusMax),
        FIELD(SizeAtRadiusMax),
        FIELD(DeltaVRadiusMin),
        FIELD(DeltaVRadiusMax),
        FIELD(WorldMinY),
        FIELD(WorldMaxY),
        FIELD(ShapeExp),
        FIELD(ShapeSize),
        FIELD(VelocityVertical),
        FIELD(VelocityLongitude),
        FIELD(VelocityCellRot),
        FIELD(VelocityCellTc),
        FIELD(TimeFadeIn),
        FIELD(HeightFieldEnable),
        FIELD(HeightUnderMin),
        FIELD(HeightUnderMax),
        FIELD(HeightPixelCount),
    },
};
// clang-format on

void CPlugParticleGpuSpawn::SParams::Archive(CClassicArchive& archive)
{
    // Counts the versions of this block alone. The chunk around it has its own version, so the two
    // can change separately.
    u32 version = 1;
    if (!CheckChunkVersion(archive, &version)) return;
    // The number is taken without a check against the enum, so code that uses it must cope with
    // values that have no name. The same holds for Position below.
    archive.DoUncheckedEnum(&Spawn);
    archive.DoNat32(&cParticleSplash);
    DoFields(archive, cParticlePerSecond, VelEmitterCoef, VelLength, VelLengthVariation, VelPitchMax, VelPitchMin);
    archive.DoUncheckedEnum(&Position);
    // Position must be handled first, because it decides what follows in the file. Only the fields
    // of the chosen shape are stored: after saving a Sphere, the settings for Disc or Box are not
    // in the file, and on reading they stay as they were.
    switch (Position) {
    case Sphere:
        return DoFields(archive, PosS_RadiusMin, PosS_RadiusMax, PosS_PitchMaxDegree, PosS_PitchMinDegree);
    case Disc:
        DoFields(archive, PosD_RadiusMin, PosD_RadiusMax, PosD_MinZ, PosD_MaxZ);
        // Only Disc depends on the version. In version 0 its data ends after the two heights.
        if (version >= 1)
            DoFields(archive, PosD_AngleMinDegree, PosD_AngleMaxDegree, PosD_VelocityRadial, PosD_VelocityLongitude);
        return;
    case Box:
        return DoFields(archive, PosB_CenterX, PosB_CenterY, PosB_CenterZ, PosB_HDiagX, PosB_HDiagY, PosB_HDiagZ);
    case LocalDisc:
        return DoFields(archive, PosDL_RadiusMin, PosDL_RadiusMax, PosDL_VelocityRadial, PosDL_VelocityLongitude);
    // No more data follows for the remaining values, including numbers that are not in the enum.
    default:
        return;
    }
}

void CPlugParticleGpuModel::SParams::ReadLifeAndSize(CClassicArchive& archive, bool isDiameter)
{
    // Life stands before size in each layout that uses this function.
    ReadMeanAndSpread(archive, &LifeMax, &LifeVar);
    ReadMeanAndSpread(archive, &SizeMax, &SizeVar);
    // Only the maximum is halved. The variation is a ratio and is the same for a radius as for a
    // diameter: diameter 2 with spread 0.5 gives SizeMax 1.25 and SizeVar 0.4.
    if (isDiameter) SizeMax *= 0.5f;
}

// Reads the single exponent by which older files say how the intensity falls with age. Sets IntensityAgeIn,
// IntensityAgeOut and IntensityAgePower in its place.
void CPlugParticleGpuModel::SParams::ReadIntensityAging(CClassicArchive& archive)
{
    float aging = 0;
    archive.DoReal(&aging);
    IntensityAgeIn = 0.01f;
    // Above 1 the exponent moves the start of the fade: 4 gives 1 - 1/4 = 0.75. Just above 1 the
    // result would approach 0, so it is kept at 0.01 or more.
    IntensityAgeOut = aging > 1 ? std::max(1 - 1 / aging, 0.01f) : 0.01f;
    // Up to 1 the exponent is inverted instead: 0.5 gives a power of 2, and 0.1 would give 10 but
    // stops at 6. Zero and negative numbers take 6 directly, which also avoids dividing by zero.
    IntensityAgePower = aging > 1 ? 1 : aging > 0 ? std::min(1 / aging, 6.f) : 6;
}

void CPlugParticleGpuModel::ArchiveLook(CClassicArchive& archive)
{
    // Newer versions insert values in the middle as well as at the end, so the order of the tests
    // below is the order of the file.
    u32 version = 5;
    if (!CheckChunkVersion(archive, &version)) return;
    SParams& to = Params;
    archive.DoReal(&to.PersistenceTime);
    archive.DoNodRef(&to.Bitmap);
    DoFields(archive, to.Intensity, to.IntensityVariation);
    archive.DoNat32(&to.AtlasGridCountX);
    archive.DoNat32(&to.AtlasGridCountY);
    if (version < 3)
        to.ReadIntensityAging(archive);
    else
        DoFields(archive, to.IntensityAgePower, to.IntensityAgeIn);
    // Version 3 has one value for both ends of the life, so IntensityAgeIn must be read before it
    // is copied. Below version 3, ReadIntensityAging has already set IntensityAgeOut, and nothing
    // is left to do.
    if (version >= 4)
        archive.DoReal(&to.IntensityAgeOut);
    else if (version == 3)
        to.IntensityAgeOut = to.IntensityAgeIn;
    DoFields(archive, to.VelScaleRot2d, to.VelScaleRot2dVar);
    archive.DoBool(&to.UseHueShift);
    if (version >= 2) archive.DoBool(&to.AnimateGrid);
    if (version >= 5) archive.DoBool(&to.UseDxDy0A);
    // Versions from 1 on hold PersistenceTime in its present form, and converting them again would
    // change it.
    if (version == 0) to.UpgradePersistence();
}

// Files from version 4 on store both variations directly, so a number from a file is first limited
// here. Values converted from mean and spread are already in range, and limiting them twice
// changes nothing.
void CPlugParticleGpuModel::OnArchiveRead()
{
    Params.LifeVar = ClampVar(Params.LifeVar);
    Params.SizeVar = ClampVar(Params.SizeVar);
}

// 40 percent is stored as 0.4. 99 is stored as 0.95, and negative input as 0.
void CPlugParticleGpuModel::SetSizeVarPCent(float percent) { Params.SizeVar = ClampVar(percent / 100); }
void CPlugParticleGpuModel::SetLifeVarPCent(float percent) { Params.LifeVar = ClampVar(percent / 100); }
// A plain value, not a percentage, and it may reach 1, while the variations below stop at 0.95.
void CPlugParticleGpuVortex::SetIntensMax(float value) { IntensMax = std::clamp(value, 0.f, 1.f); }
void CPlugParticleGpuVortex::SetIntensVarPCent(float percent) { IntensVar = ClampVar(percent / 100); }
void CPlugParticleGpuVortex::SetDiffuseVarPCent(float percent) { DiffuseVar = ClampVar(percent / 100); }
void CPlugParticleGpuVortex::SetSizeVarPCent(float percent) { SizeVar = ClampVar(percent / 100); }
