/*
 * Stores one cell of a block model in chunks, and answers which clip or pylon it has on each side.
 * Chunk 0x000 can only set AcceptPylons to all eight bits or none, and chunk 0x004 holds the exact
 * bits, so it has to be read later. Chunk 0x000 also brings Clips back to four entries, because
 * the getters use a direction as the index and do not check the length. The lists stay in the
 * directions of the model, and the getters for a turned block convert the side instead.
 */
#include "game/map/terrain/block_unit_info.h"

#include "core/chunk_rows.h"
#include "core/members/member_tags.h"

// Handles one entry of SideParams, with the flag before the value. Chunk 0x006 stores the whole
// array.
static void DoField(CClassicArchive& archive, CGameCtnBlockUnitInfo::SSideParam& param)
{
    DoFields(archive, param.Enabled, param.Value);
}

// clang-format off
MW_CLASS_TABLE(CGameCtnBlockUnitInfo) = {
    .ClassId = 0x03036000,
    .Factory = MwNew<CGameCtnBlockUnitInfo>,
    .Members = {
        FIELD_AS(OffsetE, Offset),
        FIELD_AS(ClipsE, Clips, .Access = kReadWrite | kFixedLength, .ElementName = "ClipE", SUB(RemoveClip)),
        NODE(TopClip, CGameCtnBlockInfoClip),
        NODE(BottomClip, CGameCtnBlockInfoClip),
        NODE(Pylons, CGameCtnBlockInfoPylon, .Access = kReadWrite | kFixedLength, SUB(RemovePylon)),
        FIELD(AcceptPylons),
        FIELD(PlacePylons),
        FIELD(Underground, .Tags = kReadOnlyForScripts),
        NODE(ReplacementBlockInfo, CGameCtnBlockInfo),
        FIELD(ReplacementIndex),
        FIELD(ReplacementDir),
        FIELD(TerrainModifierId, .Tags = kReadOnlyForScripts),
        NODE(OriginalBlockUnitInfo, CGameCtnBlockUnitInfo, SET(SetOriginal)),
        NODE(PillarBlockInfo, CGameCtnBlockInfo),
        FIELD(PillarDir),
        FIELD(TopClipDir),
        FIELD(BottomClipDir),
        FIELD(Offset, .Access = kRead, .Tags = kReadOnlyForScripts),
        FIELD(Clips, .Access = kRead, .Tags = kReadOnlyForScripts, .ElementName = "Clip"),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(
            bool acceptsAll = false;
            DoFields(archive, it.PlacePylons, acceptsAll, bool(), it.Offset.x, it.Offset.y, it.Offset.z);
            if (!archive.IsWriting) it.AcceptPylons = acceptsAll ? 0xFF : 0;
            archive.DoUnversionedNodList(&it.Clips);
            it.Clips.resize(4))},
        {0x001, kSaved, STORES(it.TerrainZoneId, it.TerrainZoneIndex, it.TerrainZoneDir)},
        {0x002, kSaved | kSkippable, STORES(it.Underground)},
        {0x003, kReadOnly, STORES(it.ReplacementBlockInfo, CMwId(), it.ReplacementDir, it.ReplacementIndex)},
        {0x004, kSaved, STORES(it.AcceptPylons)},
        {0x005, kSaved, STORES(it.TerrainModifierId)},
        {0x006, kSaved, STORES(it.UnitFlag, it.SideParams)},
        {0x007, kSaved, RUNS(for (auto& pylon : it.Pylons) DoFields(archive, pylon))},
        {0x008, kReadOnly, STORES(it.BottomClip, it.TopClip)},
        {0x009, kSaved, VERSIONED(0, DoFields(archive, it.ReplacementBlockInfo, it.ReplacementDir, it.ReplacementIndex))},
        {0x00A, kSaved, VERSIONED(0, DoFields(archive, it.PillarBlockInfo, it.PillarDir))},
        {0x00B, kSaved, VERSIONED(0, DoFields(archive, it.BottomClip, it.TopClip, it.BottomClipDir, it.TopClipDir))},
    },
};
// clang-format on

CGameCtnBlockUnitInfo::CGameCtnBlockUnitInfo(const GmNat3& offset, u32 acceptPylons, u32 placePylons)
    : AcceptPylons(acceptPylons), PlacePylons(placePylons), Offset(offset)
{
}

// Only the references are copied, so both units share their clips, pylons and blocks. The base is
// built anew, so the copy starts as a node of its own.
CGameCtnBlockUnitInfo::CGameCtnBlockUnitInfo(const CGameCtnBlockUnitInfo& source)
    : CMwNod(), AcceptPylons(source.AcceptPylons), PlacePylons(source.PlacePylons), Underground(source.Underground),
      Clips(source.Clips), TopClip(source.TopClip), BottomClip(source.BottomClip), Pylons(source.Pylons),
      Offset(source.Offset), ReplacementBlockInfo(source.ReplacementBlockInfo), ReplacementDir(source.ReplacementDir),
      ReplacementIndex(source.ReplacementIndex), PillarBlockInfo(source.PillarBlockInfo), PillarDir(source.PillarDir)
{
    // The original is not shared but copied, together with its own original and so on. This ends
    // at a unit without an original, so the chain must not form a loop.
    if (source.OriginalBlockUnitInfo) OriginalBlockUnitInfo = new CGameCtnBlockUnitInfo(*source.OriginalBlockUnitInfo);
}

CMwNodRef<CGameCtnBlockInfoClip> CGameCtnBlockUnitInfo::GetClip(u32 side) const
{
    // These are sides of the model, so the direction of a placed block plays no part here.
    if (side < 4) return Clips[side];
    return side == kUp ? TopClip : side == kDown ? BottomClip : CMwNodRef<CGameCtnBlockInfoClip>();
}

void CGameCtnBlockUnitInfo::SetClip(u32 side, const CMwNodRef<CGameCtnBlockInfoClip>& clip)
{
    // This relies on kUp and kDown being the only sides after the first four, with kDown as the
    // last. A larger side is ignored.
    if (side <= kDown) (side < 4 ? Clips[side] : side == kUp ? TopClip : BottomClip) = clip;
}

CMwNodRef<CGameCtnBlockInfoClip> CGameCtnBlockUnitInfo::GetClipForDir(u32 side, u32 blockDir) const
{
    // Turns a side of the world back into one of the model: side 0 of a block with direction 1 is
    // side 3 of the model. The subtraction may wrap around, which does no harm, as 2^32 is a
    // multiple of 4. A side above 3 ends up as a horizontal one, so the top and bottom clips need
    // GetClip.
    return Clips[(side - blockDir) % 4];
}

CMwNodRef<CGameCtnBlockInfoPylon> CGameCtnBlockUnitInfo::GetPylonForDir(u32 side, u32 blockDir) const
{
    return Pylons[(side - blockDir) % 4];
}

CMwNodRef<CGameCtnBlockInfoPylon> CGameCtnBlockUnitInfo::GetFirstPylon() const
{
    // If several sides have a pylon, the one with the lowest direction is returned.
    for (const auto& pylon : Pylons)
        if (pylon) return pylon;
    return {};
}

// Changes nothing if `original` is this unit, or has it as its own original, directly or through others. Otherwise, the
// units would hold each other, and would never be destroyed.
void CGameCtnBlockUnitInfo::SetOriginal(CGameCtnBlockUnitInfo* original)
{
    // A null `original` skips the loop and clears the field.
    for (const CGameCtnBlockUnitInfo* unit = original; unit; unit = unit->OriginalBlockUnitInfo.Get())
        if (unit == this) return;
    OriginalBlockUnitInfo = original;
}

void CGameCtnBlockUnitInfo::RemoveClip(u32 side)
{
    // The entry is emptied and not erased, because its index is its direction.
    if (side < 4) Clips[side] = {};
}

void CGameCtnBlockUnitInfo::RemovePylon(u32 side)
{
    // Chunk 0x007 stores the pylons without a count, so this list has to keep its four entries,
    // too.
    if (side < 4) Pylons[side] = {};
}
