/*
 * Reads and writes the settings of a vehicle's particle emitters. Three chunks hold the same run
 * of settings in different layouts, so one function serves them all and branches only for the
 * particle models and the location.
 */
#include "plug/vehicle/vehicle_vis_emitter_model.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CPlugVehicleVisEmitterModel) = {
    .ClassId = 0x090E6000,
    .Factory = MwNew<CPlugVehicleVisEmitterModel>,
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveSettings(archive, ELayout::PositionOnly))},
        {0x001, kReadOnly, RUNS(it.ArchiveSettings(archive, ELayout::OneModel))},
        {0x002, kSaved, STORES(it.AlignToVelocity)},
        {0x003, kSaved, STORES(it.PositionIfVelocityAligned, it.BoxHalfSize)},
        {0x004, kSaved, RUNS(it.ArchiveSettings(archive, ELayout::Current))},
        {0x005, kSaved, STORES(it.NeedsForcedSkid)},
        {0x006, kSaved, STORES(it.VideoParticleModel)},
    },
};
// clang-format on

void CPlugVehicleVisEmitterModel::ArchiveSettings(CClassicArchive& archive, ELayout layout)
{
    DoFields(archive, Kind);
    if (layout == ELayout::Current)
        DoFields(archive, ParticleModels);
    else
        ParticleModels[1] = ParticleModels[2] = ReadField<CMwNodRef<CPlugParticleEmitterModel>>(archive);
    // The two flags after NeedsSkid belong to no field: they are written as false, and what a file
    // holds there is dropped.
    DoFields(archive, Wheel, Light, MaterialGroup, NeedsSkid, false, false);
    if (layout == ELayout::PositionOnly)
        Location = { {}, ReadField<GmVec3>(archive) };
    else {
        DoFields(archive, Location);
        // In a saved file this chunk follows 0x003, so this replaces the position read there.
        if (!archive.IsWriting) PositionIfVelocityAligned = Location.Transl;
    }
    DoFields(archive, BaseRate, RateFactor, AddsOneToRateInForcedSkid, ParticleVelocity, VelocityFactor,
             ForcedSkidVelocityFactor);
}
