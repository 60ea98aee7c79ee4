/*
 * Ties the settings of clouds to the member tables and reads both the current file layout and the
 * older ones. CFuncClouds holds two parts, the solids and the parameters, and saves them in chunk
 * 0x007 as node references. Its other chunks are only read, and most of them hold values of the
 * parts inline. Their readers therefore go through EnsureSolids and EnsureParam, which create a
 * part that is absent, and let the part read its own values.
 */
#include "function/clouds.h"

#include "core/archive.h"
#include "core/buffer_column.h"

// clang-format off
MW_CLASS_TABLE(CFuncCloudsSolids) = {
    .ClassId = 0x05047000,
    .Factory = MwNew<CFuncCloudsSolids>,
    .Members = {
        FIELD(GridSizeXZ),
        FIELD(SolidFids, .Access = kRead | kAdd | kRemove, .ElementName = "Solid", ADD(AddSolid)),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& solids, CClassicArchive& archive) { solids.ArchiveSolids(archive); }},
        {0x001, kSaved, [](Self& solids, CClassicArchive& archive) { solids.GridSizeXZ.Archive(archive); }},
    },
};

// PointDists and PointHeights are two views of the one list HeightsByDist: setting PointHeights[1]
// changes the Height of the second point and leaves its Dist alone.
MW_CLASS_TABLE(CFuncCloudsParam) = {
    .ClassId = 0x05046000,
    .Factory = MwNew<CFuncCloudsParam>,
    .Members = {
        FIELD(HeightCenter),
        FIELD(HeightCenterXZ),
        FIELD(BottomNearZ),
        COLUMN(PointDists, HeightsByDist, &SPoint::Dist, .ElementName = "PointDist"),
        COLUMN(PointHeights, HeightsByDist, &SPoint::Height, .ElementName = "PointHeight"),
        FIELD(BottomFarZ),
        FIELD(SpeedScale),
        FIELD(Lighting),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& param, CClassicArchive& archive) {
            archive.DoUncheckedEnum(&param.HeightCenter);
            param.HeightCenterXZ.Archive(archive);
            archive.DoReal(&param.BottomNearZ);
            archive.DoReal(&param.BottomFarZ);
            archive.DoReal(&param.SpeedScale);
            archive.DoUncheckedEnum(&param.Lighting);
        }},
        {0x001, kSaved, [](Self& param, CClassicArchive& archive) { param.ArchiveHeightsByDist(archive); }},
    },
};

MW_CLASS_TABLE(CFuncClouds) = {
    .ClassId = 0x0503A000,
    .Factory = MwNew<CFuncClouds>,
    .Members = {
        NODE(Solids, CFuncCloudsSolids),
        NODE(ImageColorMin, CPlugFileImg),
        NODE(ImageColorMax, CPlugFileImg),
        NODE(MaterialModelToForce, CPlugMaterial),
        NODE(CloudsParam, CFuncCloudsParam),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& clouds, CClassicArchive& archive) { clouds.ArchiveOld(archive); }},
        {0x001, kReadOnly, [](Self& clouds, CClassicArchive& archive) {
            // This must come first: it also creates CloudsParam if there is none, and the next
            // lines use the pointer unchecked.
            clouds.ArchiveOld(archive);
            archive.DoReal(&clouds.CloudsParam->SpeedScale);
            // A stored speed of 50 becomes 97.192, which is also the default of SpeedScale.
            clouds.CloudsParam->SpeedScale *= 1.94384f; // these old files hold metres per second, not knots
        }},
        {0x002, kReadOnly, [](Self& clouds, CClassicArchive& archive) { clouds.EnsureParam().ArchiveHeightsByDist(archive); }},
        {0x003, kReadOnly, [](Self& clouds, CClassicArchive& archive) {
            archive.DoUncheckedEnum(&clouds.EnsureParam().HeightCenter);
            clouds.CloudsParam->HeightCenterXZ.Archive(archive);
        }},
        {0x004, kReadOnly, [](Self& clouds, CClassicArchive& archive) {
            clouds.ArchiveOld(archive);
            archive.DoReal(&clouds.CloudsParam->SpeedScale);
        }},
        {0x005, kReadOnly, [](Self& clouds, CClassicArchive& archive) {
            clouds.MaterialModelToForce.Archive(archive);
        }},
        {0x006, kReadOnly, [](Self& clouds, CClassicArchive& archive) {
            clouds.ImageColorMin.Archive(archive);
            clouds.ImageColorMax.Archive(archive);
            clouds.MaterialModelToForce.Archive(archive);
            // In this layout the solids are still inline, while the parameters are a node of their
            // own.
            clouds.EnsureSolids().ArchiveSolids(archive);
            archive.DoNodRef(&clouds.CloudsParam);
        }},
        {0x007, kSaved, [](Self& clouds, CClassicArchive& archive) {
            clouds.ImageColorMin.Archive(archive);
            clouds.ImageColorMax.Archive(archive);
            clouds.MaterialModelToForce.Archive(archive);
            archive.DoNodRef(&clouds.Solids);
            archive.DoNodRef(&clouds.CloudsParam);
        }},
    },
};
// clang-format on

void CFuncCloudsSolids::AddSolid(CMwNod* solid)
{
    if (solid && solid->Fid) SolidFids.emplace_back().Set(solid);
}

void CFuncCloudsSolids::ArchiveSolids(CClassicArchive& archive)
{
    // The loop serves both directions: when reading, DoCount has to give the list its length
    // before the entries can be filled.
    archive.DoCount(&SolidFids, 4);
    for (FidNodRef<CPlugSolid>& solid : SolidFids) solid.Archive(archive);
}

void CFuncCloudsParam::ArchiveHeightsByDist(CClassicArchive& archive)
{
    archive.DoArray(&HeightsByDist);
    // The list is cut only after all its points are read, so that the archive stands at the end of
    // the array. Writing leaves the list as it is.
    if (!archive.IsWriting && HeightsByDist.size() > 2) HeightsByDist.resize(2); // no more than two points are used
}

void CFuncClouds::OnCreate()
{
    Solids = new CFuncCloudsSolids;
    CloudsParam = new CFuncCloudsParam;
}

CFuncCloudsSolids& CFuncClouds::EnsureSolids()
{
    if (!Solids) Solids = new CFuncCloudsSolids;
    return *Solids;
}

// After this call CloudsParam is set, so a chunk reader needs it only for its first access.
CFuncCloudsParam& CFuncClouds::EnsureParam()
{
    if (!CloudsParam) CloudsParam = new CFuncCloudsParam;
    return *CloudsParam;
}

// Reads the part that chunks 0x000, 0x001 and 0x004 have in common. The order of the calls is the
// layout of the file, and the last two of these chunks continue with the speed right after
// Lighting.
void CFuncClouds::ArchiveOld(CClassicArchive& archive)
{
    CFuncCloudsParam& param = EnsureParam();
    EnsureSolids().ArchiveSolids(archive);
    archive.DoReal(&param.BottomNearZ);
    archive.DoReal(&param.BottomFarZ);
    ImageColorMin.Archive(archive);
    ImageColorMax.Archive(archive);
    archive.DoUncheckedEnum(&param.Lighting);
}
