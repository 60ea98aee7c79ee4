#include "game/map/decoration/size.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnDecorationSize) = {
    .ClassId = 0x0303B000,
    .Factory = MwNew<CGameCtnDecorationSize>,
    .Members = {
        NODE(Scene, CScene3d),
        FIELD(SizeX, SET(SetSizeX)),
        FIELD(SizeY, SET(SetSizeY)),
        FIELD(SizeZ, SET(SetSizeZ)),
        FIELD(BaseHeight),
        FIELD(OffsetBlockY),
        FIELD(EditionZoneMin),
        FIELD(EditionZoneMax),
        FIELD(VertexCount),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveEditionZone(archive))},
        {0x001, kReadOnly, RUNS(
            it.ArchiveHeightAndSizes(archive);
            DoFields(archive, it.Scene);
            it.OffsetBlockY = false)},
        {0x002, kSaved, RUNS(
            it.ArchiveHeightAndSizes(archive);
            DoFields(archive, it.OffsetBlockY, it.Scene))},
    },
};
// clang-format on

void CGameCtnDecorationSize::ArchiveEditionZone(CClassicArchive& archive)
{
    DoFields(archive, EditionZoneMin, EditionZoneMax, 0.f);
}

void CGameCtnDecorationSize::ArchiveSizes(CClassicArchive& archive)
{
    DoFields(archive, SizeX, SizeY, SizeZ);
    if (!SizeX || !SizeY || !SizeZ) archive.ThrowCorrupted("A map without room");
}

void CGameCtnDecorationSize::ArchiveHeightAndSizes(CClassicArchive& archive)
{
    DoFields(archive, BaseHeight);
    ArchiveSizes(archive);
}
