/*
 * Describes two classes to the tools and to the archive by means of tables: the members that can
 * be edited, and the chunks by which objects are stored. Chunks marked kReadOnly serve to load
 * older files, while those marked kSaved are also written. The order of fields within a chunk is
 * its file layout, so it must stay as it is; the two functions at the end hold layouts that
 * several chunks share.
 */
#include "plug/vehicle/vehicle_material.h"

#include "plug/physics/strict_version.h"

// clang-format off
MW_CLASS_TABLE(CPlugVehicleMaterial) = {
    .ClassId = 0x090F1000,
    .Factory = MwNew<CPlugVehicleMaterial>,
    .Members = {
        VALUE(EMaterialIdForTools, MaterialId, GET(GetMaterialIdForTools), SET(SetMaterialIdForTools)),
        FIELD(Speed, .Min = 0, .Max = 1),
        FIELD(AccelerationCoef, .Min = 0, .Max = 1),
        FIELD(BrakeCoef, .Min = 0, .Max = 1),
        FIELD(Grip, .Min = 0, .Max = 1),
        FIELD(VibrationMax),
        FIELD(VibrationSpeedCoef),
        NODE(MaterialHeightDetailBitmap, CPlugBitmap),
        FIELD(MaterialHeightDetailBitmapScale),
        FIELD(Rumble_BumpsSpacing),
        FIELD(Rumble_VibrationCorrection),
        FIELD(M7_BumpReplacementMax),
        FIELD(M7_BumpReplacementMin),
        FIELD(M7_BumpCellSize),
        FIELD(M7_BumpReplacementSpeedCoef),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.MaterialId, bool(), OldNod())},
        {0x001, kReadOnly, STORES(it.MaterialId, bool(), OldNod(), it.VibrationSpeedCoef, it.VibrationMax)},
        {0x002, kReadOnly, STORES(0.f, it.Speed, OldReals<2>())},
        {0x003, kReadOnly, STORES(it.Speed, it.Grip)},
        {0x004, kSaved, STORES(it.MaterialHeightDetailBitmap, it.MaterialHeightDetailBitmapScale)},
        {0x005, kReadOnly, RUNS(it.DoFactors(archive))},
        {0x006, kReadOnly, STORES(OldNod())},
        {0x007, kReadOnly, RUNS(it.ReadVibration(archive, 3))},
        {0x008, kReadOnly, RUNS(it.ReadVibration(archive, 4))},
        {0x009, kReadOnly, RUNS(it.ReadVibration(archive, 5))},
        {0x00A, kReadOnly, STORES(OldNod())},
        {0x00B, kReadOnly, STORES(OldNod())},
        {0x00C, kReadOnly, STORES(OldNod())},
        {0x00D, kReadOnly, STORES(OldNod())},
        {0x00E, kReadOnly, STORES(it.MaterialId, it.VibrationSpeedCoef, it.VibrationMax)},
        {0x00F, kSaved, STORES(it.Rumble_BumpsSpacing, it.Rumble_VibrationCorrection)},
        {0x010, kSaved, [](Self& material, CClassicArchive& archive) {
            // A new field needs a higher number here and its own version test below, so that older
            // data is still read with its own length.
            const u32 version = DoKnownVersion(archive, 2);
            material.DoFactors(archive);
            // Here the material follows the factors, whereas the older chunks that hold it begin
            // with it.
            DoFields(archive, material.MaterialId);
            // Version 1 alone has these two values, hence `==` and not `>=`: version 2 goes
            // straight on to the bump values.
            if (version == 1) DoFields(archive, material.VibrationSpeedCoef, material.VibrationMax);
            if (version >= 1)
                DoFields(archive, material.M7_BumpReplacementMax, material.M7_BumpReplacementMin,
                         material.M7_BumpCellSize);
            if (version >= 2) DoFields(archive, material.M7_BumpReplacementSpeedCoef);
        }},
    },
};

MW_CLASS_TABLE(CPlugVehicleMaterialGroup) = {
    .ClassId = 0x090E9000,
    .Factory = MwNew<CPlugVehicleMaterialGroup>,
    .Members = {
        FIELD(MaterialIds),
        ACTION(AddMaterialId),
    },
    .Chunks = {{0x000, kSaved, RUNS(archive.DoArray(&it.MaterialIds))}},
};
// clang-format on

void CPlugVehicleMaterial::DoFactors(CClassicArchive& archive)
{
    // This order differs from that of the member table. Chunks 0x005 and 0x010 both depend on it.
    DoFields(archive, Speed, Grip, AccelerationCoef, BrakeCoef);
}

// Chunks 0x007 to 0x009 differ only in how many unused references follow: 3, 4 or 5. A wrong count
// would make the archive read the next chunk from the wrong place.
void CPlugVehicleMaterial::ReadVibration(CClassicArchive& archive, u32 skippedNodCount)
{
    // The temporary bool takes up a stored flag that no field keeps.
    DoFields(archive, MaterialId, VibrationSpeedCoef, VibrationMax, bool());
    DoUnusedNods(archive, skippedNodCount);
}
