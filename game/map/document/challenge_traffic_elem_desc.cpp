/*
 * Describes one traffic object of a map to the class system, and reads and writes it. The old
 * chunk 0x000 is only read; its single id serves as both PathId and ElemId. Chunk 0x001 is the one
 * that is saved, and stores the two ids apart. Both leave the model part to ArchiveModel, which
 * has a version number of its own.
 */
#include "game/map/document/challenge_traffic_elem_desc.h"

#include "core/chunk_rows.h"
#include "plug/traffic/traffic_object_params.h"
#include "system/packs/pack_manager.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnChallengeTrafficElemDesc) = {
    .ClassId = 0x0316E000,
    .Factory = MwNew<CGameCtnChallengeTrafficElemDesc>,
    .Members = {
        FIELD(ElemId),
        FIELD(PathId),
        VALUE(CFastString, Name, .Access = kRead, GET(GetName)),
        NODE(Model, CPlugTrafficObjectParams),
        FIELD(Faction),
        FIELD(TimeOffset),
        NODE(PackDesc, CSystemPackDesc),
        FIELD_AS(TrafficObjectId, TrafficObject.Id),
        FIELD_AS(TrafficObjectAuthor, TrafficObject.Author),
        FIELD_AS(TrafficObjectCollection, TrafficObject.Collection),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            DoFields(archive, it.TrafficObject, it.PathId);
            it.ArchiveModel(archive);
            it.ElemId = it.PathId)},
        {0x001, kSaved, RUNS(
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, it.ElemId, it.TrafficObject, it.PathId);
            it.ArchiveModel(archive);
            if (version >= 1) CSystemPackManager::ArchivePackDescRef(archive, &it.PackDesc, false))},
    },
};
// clang-format on

void CGameCtnChallengeTrafficElemDesc::ArchiveModel(CClassicArchive& archive)
{
    u32 version = 6;
    if (!CheckChunkVersion(archive, &version)) return;
    if (version >= 5) {
        DoFields(archive, Model, Faction);
        if (version >= 6) DoFields(archive, TimeOffset);
        return;
    }
    DoFields(archive, float(), u32(), u32()); // skips what old files hold in place of `Model`
    // Versions 2 to 4 each appended to the old layout, so a version 3 file has this number and the
    // reals, but not the last number. Each must be read, or later data would be taken from the
    // wrong place.
    if (version >= 2) DoFields(archive, u32());
    if (version >= 3) DoFields(archive, OldReals<12>());
    if (version >= 4) DoFields(archive, u32());
    // The skipped values give no model, so an earlier one must not stay. Faction and TimeOffset
    // keep what they had.
    Model = {};
}
