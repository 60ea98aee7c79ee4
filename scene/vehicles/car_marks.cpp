/*
 * Registers the tyre mark classes: which fields tools see, and which chunks load and save them.
 * Old chunk layouts stay readable beside the ones that are written. The model classes hold
 * settings, while the samples class carries stored marks as raw records. Existing files depend on
 * the chunk numbers and on the order of the values inside each chunk.
 */
#include "scene/vehicles/car_marks.h"

#include "core/chunk_rows.h"

// Ten u32 of 4 bytes make 40. Files hold records of this size, so another size would misplace all
// that is read after them.
static_assert(sizeof(CSceneVehicleCarMarksSamples::SSample) == 40);

// Moves the archive past an array that is no longer wanted, by reading it into a buffer dropped on
// return. Size must be the record's exact size in the file, or the next read starts at the wrong
// byte.
template <size_t Size> static void SkipRecords(CClassicArchive& archive)
{
    std::vector<std::array<u8, Size>> records;
    archive.DoArray(&records);
}

// clang-format off
MW_CLASS_TABLE(CSceneVehicleCarMarksModel) = {
    .ClassId = 0x0A081000,
    .Factory = MwNew<CSceneVehicleCarMarksModel>,
    .Members = {
        FIELD(Disabled),
        NODE(Models, CSceneVehicleCarMarksModelSub, .Access = kReadWrite | kAdd | kRemove),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(archive.DoNodList(&it.Models))},
        {0x001, kSaved, STORES(it.Disabled)},
    },
};

// Fields that an older chunk lacks keep their defaults: after chunk 0x002, WidthMax is still 50.
MW_CLASS_TABLE(CSceneVehicleCarMarksModelSub) = {
    .ClassId = 0x0A082000,
    .Factory = MwNew<CSceneVehicleCarMarksModelSub>,
    .Members = {
        FIELD(SampleMinDist),
        FIELD(Width),
        FIELD(WidthCoefForceX),
        FIELD(WidthCoefForceZ),
        FIELD(WidthMax),
        FIELD(Alpha),
        FIELD(AlphaCoefForceX),
        FIELD(AlphaCoefForceZ),
        FIELD(AlphaMax),
        FIELD(GroundOffset),
        FIELD(TexVPerMeter),
        FIELD(FadeDist),
        FIELD(CondGroundContact),
        FIELD(CondSliding),
        VALUE(EMaterialIdForTools, CondMaterialId, GET(GetMaterialIdForTools), SET(SetMaterialIdForTools)),
        FIELD(CondForceXGreaterThan),
        FIELD(CondForceZGreaterThan),
        NODE(Material, CPlugMaterial),
        FIELD(DebugDisplay),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.SampleMinDist, it.Width, it.GroundOffset, it.TexVPerMeter, it.Material)},
        {0x001, kReadOnly, RUNS(it.ArchiveFields(archive, 1))},
        {0x002, kReadOnly, RUNS(it.ArchiveFields(archive, 2))},
        {0x003, kSaved, RUNS(it.ArchiveFields(archive, 3))},
    },
};

// Chunk 0x005 has 160-byte records behind the samples, which 0x006 leaves out.
MW_CLASS_TABLE(CSceneVehicleCarMarksSamples) = {
    .ClassId = 0x0A083000,
    .Factory = MwNew<CSceneVehicleCarMarksSamples>,
    .Members = {
        FIELD(Name),
        VALUE(u32, ByteSize, .Access = kRead, GET(GetByteSize)),
        FIELD(Disabled),
        FIELD(Stops),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(SkipRecords<160>(archive))},
        {0x001, kReadOnly, RUNS(SkipRecords<40>(archive); SkipRecords<160>(archive))},
        {0x002, kSaved, RUNS(archive.DoArray(&it.Stops))},
        {0x003, kSaved, STORES(it.Name)},
        {0x004, kSaved, STORES(it.Disabled)},
        {0x005, kReadOnly, RUNS(archive.DoArray(&it.Samples); SkipRecords<160>(archive))},
        {0x006, kSaved, VERSIONED(0, archive.DoArray(&it.Samples))},
    },
};
// clang-format on

void CSceneVehicleCarMarksModelSub::ArchiveFields(CClassicArchive& archive, u32 chunk)
{
    // This order is the file layout. A higher chunk number only appends: 1 stops after Material, 2
    // adds two values and 3 adds four more. A new field therefore needs a new number.
    DoFields(archive, Switch, SampleMinDist, Width, GroundOffset, TexVPerMeter, FadeDist, Alpha, WidthCoefForceX,
             CondGroundContact, CondSliding, CondMaterialId, CondForceXGreaterThan, Material);
    if (chunk >= 2) DoFields(archive, WidthCoefForceZ, CondForceZGreaterThan);
    if (chunk >= 3) DoFields(archive, WidthMax, AlphaCoefForceX, AlphaCoefForceZ, AlphaMax);
}
