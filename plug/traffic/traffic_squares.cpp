/*
 * Tells the class system which members and chunks the two kinds of squares have. Both classes pass
 * their chunks to one shared function, so a path and a zone store the same fields in the same
 * order.
 */
#include "plug/traffic/traffic_squares.h"

#include "plug/physics/strict_version.h"

// clang-format off
MW_CLASS_TABLE(CPlugTrafficPathSquares) = {
    .ClassId = 0x090D0000,
    .Factory = MwNew<CPlugTrafficPathSquares>,
    .Members = {
        ID_FIELD(Id),
        VALUE(CFastString, Name, .Access = kRead, GET(GetName)),
        FIELD(Squares),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveCommonFields(archive))},
        {0x001, kSaved, [](Self& path, CClassicArchive& archive) {
            // Version 0 has one more u32 after the common fields. It is read into a temporary and
            // dropped.
            const u32 version = DoKnownVersion(archive, 1);
            path.ArchiveCommonFields(archive);
            if (version == 0) DoFields(archive, u32());
        }},
    },
};

MW_CLASS_TABLE(CPlugTrafficZoneSquares) = {
    .ClassId = 0x090D2000,
    .Factory = MwNew<CPlugTrafficZoneSquares>,
    .Members = {
        ID_FIELD(Id),
        VALUE(CFastString, Name, .Access = kRead, GET(GetName)),
        FIELD(Squares),
        FIELD(MinSpeed),
        FIELD(MaxSpeed),
        FIELD(MinSpeedDistance),
        FIELD(MaxSpeedDistance),
        FIELD(Acceleration),
        VALUE(float, CurrentSpeed, .Access = kRead, GET(GetCurrentSpeed)),
        FIELD(CurrentYaw),
        FIELD(CurrentPitch),
        FIELD(PitchSpeed),
        FIELD(YawSpeed),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveCommonFields(archive))},
    },
};
// clang-format on

void CPlugTrafficSquares::ArchiveCommonFields(CClassicArchive& archive)
{
    // The order of these calls is the layout in the file. Chunks 0x000 carry no version, so a
    // field added here would make their existing files unreadable.
    DoFields(archive, Id);
    archive.DoArray(&Squares);
    DoFields(archive, SquareSize, GroundY);
}
