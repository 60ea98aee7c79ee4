/*
 * Describes four kinds of effect settings to the class system, with their editable members and
 * their file chunks, and finds impact models that are equal. A chunk function serves both reading
 * and writing, so the order of its calls is the file layout. Each versioned chunk starts from the
 * newest number, and the version checks then skip what an older file lacks, which leaves those
 * members as they were. ShareImpactModels relies on IsSameAs to decide which models one object can
 * stand for.
 */
#include "plug/shading/effects/particle_models.h"

#include "core/archive_fields.h"
#include "core/gm/gm_real.h"
#include "plug/physics/surface_id.h"
#include "plug/shading/decals/decal_model.h"

#include <algorithm>

// The names follow the order of the enumerators: Helix has the value 2 and is the third name. A
// new enumerator needs its name at the same position.
template <>
inline constexpr SMwEnum EnumOf<CPlugBeamEmitterModel::EDisplayType> = {
    "EDisplayType::",
    { "LinesWide", "Cylinder", "Helix", "HelixWithCylinder", "DoubleHelix", "DoubleHelixWithHelix",
      "BeamWithCylinders" }
};
// Also in enumerator order, from Fixed at 0 to RandomOnCircleXZ at 5.
template <>
inline constexpr SMwEnum EnumOf<CPlugParticleSplashModel::EPosType> = {
    "EPosType::",
    { "Fixed", "RandomInZone", "FixedPosTimeHalfSize", "RandomInEllipsoid", "RandomOnCircleXY", "RandomOnCircleXZ" }
};

// clang-format off
#define ANGLE(name, max) FIELD(name, .Min = 0, .Max = max)

MW_CLASS_TABLE(CPlugBeamEmitterModel) = {
    .ClassId = 0x090B4000,
    .Factory = MwNew<CPlugBeamEmitterModel>,
    .Members = {
        NODE(Material, CPlugMaterial),
        FIELD(DisplayType),
        FIELD(UVScale),
        FIELD(CylinderSideCount),
        FIELD(Duration),
        FIELD(Radius),
        FIELD(USpeed),
        FIELD(VSpeed),
        FIELD(BackFace),
        FIELD(Helix_VerticesCountPerTurn),
        FIELD(Helix_TurnLength),
        FIELD(Helix_OutterRadius),
        FIELD(Helix_InnerRadius),
        FIELD(Helix_ClockWise),
        FIELD(Helix_DistLOD),
        FIELD(Helix_CoeffLowDef),
        FIELD(Helix_MaxHelixCount),
        FIELD(DoubleHelix_StartAngle),
        FIELD(DoubleHelix_ClockWise),
        FIELD(BeamWithCylinders_NbSubDiv),
        FIELD(BeamWithCylinders_StepSize),
        FIELD(BeamWithCylinders_InnerRadius),
        FIELD(BeamWithCylinders_OutterRadius),
        FIELD(BeamWithCylinders_HalfWidth),
        FIELD(BeamWithCylinders_FadeSpeed),
        FIELD(BeamWithCylinders_TimeStartFade),
        FIELD(BeamWithCylinders_DistLOD),
        FIELD(BeamWithCylinders_CoeffLowDef),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& beam, CClassicArchive& archive) {
            // This chunk has no version number, so its three values are fixed; what came on top of
            // them is in the next chunk, which has one.
            archive.DoNodRef(&beam.Material);
            archive.DoReal(&beam.Radius);
            archive.DoUncheckedEnum(&beam.DisplayType);
        }},
        {0x001, kSaved, [](Self& beam, CClassicArchive& archive) {
            // A file of version 3, for example, holds UVScale, CylinderSideCount, Duration, USpeed
            // and VSpeed. BackFace and the Helix values then keep their defaults in a new object.
            u32 version = 6;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoReal(&beam.UVScale);
            archive.DoNat32(&beam.CylinderSideCount);
            if (version >= 2) archive.DoNat32(&beam.Duration);
            if (version >= 3) DoFields(archive, beam.USpeed, beam.VSpeed);
            if (version >= 4) archive.DoBool(&beam.BackFace);
            if (version >= 5) {
                archive.DoNat32(&beam.Helix_VerticesCountPerTurn);
                DoFields(archive, beam.Helix_TurnLength, beam.Helix_OutterRadius, beam.Helix_InnerRadius,
                                  beam.Helix_DistLOD, beam.Helix_CoeffLowDef);
            }
            // Stored after the Helix reals, not beside Helix_VerticesCountPerTurn, because files
            // of version 5 end before it.
            if (version >= 6) archive.DoNat32(&beam.Helix_MaxHelixCount);
        }},
    },
};

MW_CLASS_TABLE(CPlugParticleImpactModel) = {
    .ClassId = 0x090B6000,
    .Factory = MwNew<CPlugParticleImpactModel>,
    .Members = {
        NODE(ParticleModel, CPlugParticleEmitterModel),
        NODE(Sound, CPlugSound),
        NODE(Decal2dModel, CPlugDecalModel),
        FIELD(Decal2dGroupId),
        FIELD(Decal2dSize),
        FIELD(Decal2dOpacity, .Min = 0, .Max = 1),
        FIELD(Decal3dDiscardRadius),
        FIELD(Decal3dDiscardDelayMs),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& impact, CClassicArchive& archive) {
            u32 version = 3;
            if (!CheckChunkVersion(archive, &version)) return;
            // Files hold the sound before the particle model, the reverse of the member order.
            // Swapping these calls would put each reference into the wrong member.
            archive.DoNodRef(&impact.Sound);
            archive.DoNodRef(&impact.ParticleModel);
            archive.DoNodRef(&impact.Decal2dModel);
            if (version >= 1) archive.DoReal(&impact.Decal3dDiscardRadius);
            // Versions 0 and 1 have no size of their own, so it comes from the decal model, which
            // must therefore be read before this point. With no decal model the size stays as it
            // was, 1 in a new object.
            if (version >= 2) {
                impact.Decal2dGroupId.Archive(archive);
                archive.DoReal(&impact.Decal2dSize);
            } else if (impact.Decal2dModel)
                impact.Decal2dSize = impact.Decal2dModel->ImpactSize;
            // Files up to version 2 leave the opacity at its default of 1, fully opaque.
            if (version >= 3) archive.DoReal(&impact.Decal2dOpacity);
        }},
    },
};

MW_CLASS_TABLE(CPlugParticleMaterialImpactModel) = {
    .ClassId = 0x090B7000,
    .Factory = MwNew<CPlugParticleMaterialImpactModel>,
    .Members = {
        NODE(ImpactModels, CPlugParticleImpactModel, .Access = kReadWrite | kRemove, SUB(ClearModel)),
        FIELD(DefaultMaterial),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& impact, CClassicArchive& archive) {
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNodList(&impact.ImpactModels);
            // The position in the list is the surface, so a list with fewer entries than there are
            // surface names gets null entries at its end. A longer list is not cut.
            if (impact.ImpactModels.size() < kSurfaceNames.size()) impact.ImpactModels.resize(kSurfaceNames.size());
            if (version >= 1) archive.DoNat32(&impact.DefaultMaterial);
        }},
    },
};

MW_CLASS_TABLE(CPlugParticleSplashModel) = {
    .ClassId = 0x090B5000,
    .Factory = MwNew<CPlugParticleSplashModel>,
    .Members = {
        FIELD(SplashCount),
        FIELD(Pos),
        FIELD(PosType),
        FIELD(OrientationOffset),
        ANGLE(Pitch, 360),
        ANGLE(PitchVariation, 180),
        ANGLE(Yaw, 360),
        ANGLE(YawVariation, 180),
        ANGLE(Roll, 360),
        ANGLE(RollVariation, 180),
        FIELD(VelBaseCoef),
        FIELD(VelAlongDir),
        FIELD(VelLength),
        FIELD(VelLengthVariation),
        ANGLE(VelPitch, 360),
        ANGLE(VelPitchVariation, 180),
        ANGLE(VelYaw, 360),
        ANGLE(VelYawVariation, 180),
        FIELD(SizeScale),
        FIELD(NormalVel),
        FIELD(NormalVelVariation),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& splash, CClassicArchive& archive) {
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNat32(&splash.SplashCount);
            splash.Pos.Archive(archive);
            archive.DoUncheckedEnum(&splash.PosType);
            splash.SizeScale.Archive(archive);
            // Sits in the middle of the layout: in a file of version 0, Pitch follows SizeScale
            // directly. Moving this line would shift all the values after it.
            if (version >= 1) archive.DoBool(&splash.OrientationOffset);
            DoFields(archive, splash.Pitch, splash.PitchVariation, splash.Yaw, splash.YawVariation, splash.Roll,
                              splash.RollVariation, splash.VelBaseCoef);
            archive.DoBool(&splash.VelAlongDir);
            // Yaw comes before pitch here, while the orientation above has pitch first. All of
            // these are reals, so a swap would go unnoticed and turn the velocity the wrong way.
            DoFields(archive, splash.VelLength, splash.VelLengthVariation, splash.VelYaw, splash.VelYawVariation,
                              splash.VelPitch, splash.VelPitchVariation);
            if (version >= 2) DoFields(archive, splash.NormalVel, splash.NormalVelVariation);
        }},
    },
};
// clang-format on

bool CPlugParticleImpactModel::IsSameAs(const CPlugParticleImpactModel& other) const
{
    // References, the group and the delay must match exactly, while the three reals may differ
    // slightly. Near equality does not carry over: a can match b and b match c without a matching
    // c, so which models get merged can depend on their order. The delay counts although files do
    // not hold it.
    return ParticleModel == other.ParticleModel && Sound == other.Sound && Decal2dModel == other.Decal2dModel &&
           Decal2dGroupId == other.Decal2dGroupId && Decal3dDiscardDelayMs == other.Decal3dDiscardDelayMs &&
           RealsAreNearlyEqual(Decal2dSize, other.Decal2dSize) &&
           RealsAreNearlyEqual(Decal2dOpacity, other.Decal2dOpacity) &&
           RealsAreNearlyEqual(Decal3dDiscardRadius, other.Decal3dDiscardRadius);
}

// Gives each surface a null entry from the start, so that a model can be set by surface index
// before anything is read.
CPlugParticleMaterialImpactModel::CPlugParticleMaterialImpactModel() { ImpactModels.resize(kSurfaceNames.size()); }

void CPlugParticleMaterialImpactModel::ClearModel(u32 surface)
{
    // An index past the end is ignored. The entry is set to null, not erased, because erasing
    // would move later models to other surfaces.
    if (surface < ImpactModels.size()) ImpactModels[surface] = nullptr;
}

// Searches `shared` from its start for each model, and `shared` grows on the way, so equal models
// within this one object are found too. With an empty `shared` and the entries A, null, a copy of
// A, and B, it ends up holding A and B, and the result is 1. A second call with the same `shared`
// returns 3, because each model then finds itself or its equal there.
u32 CPlugParticleMaterialImpactModel::ShareImpactModels(CFastBuffer<CMwNodRef<CPlugParticleImpactModel>>& shared,
                                                        bool keepsDuplicates)
{
    u32 count = 0;
    for (auto& model : ImpactModels) {
        if (!model) continue;
        // Entries of `shared` are dereferenced without a check, so the caller must not pass null
        // ones. Those added here are never null, as empty surfaces are skipped above.
        const auto same = std::ranges::find_if(shared, [&](const auto& other) { return other->IsSameAs(*model); });
        if (same == shared.end()) {
            shared.push_back(model);
            continue;
        }
        ++count;
        // `model` is a reference into ImpactModels, so this changes the surface's own entry. With
        // `keepsDuplicates` the list stays untouched, but `shared` has still grown.
        if (!keepsDuplicates) model = *same;
    }
    return count;
}
