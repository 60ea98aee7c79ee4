/*
 * Describes how the zones of a map's ground are stored, and completes frontiers that come from
 * older files. Each class table lists the members and the chunks of one class; the read-only
 * chunks turn older layouts into the present members, while the saved ones are also written. For a
 * frontier the chunks may leave gaps, so OnArchiveRead works out the height change and the number
 * of levels afterwards from what was read.
 */
#include "game/map/terrain/zone.h"

#include "core/chunk_rows.h"
#include "core/skip_nod_list.h"
#include "game/map/blocks/block_info_kinds.h"

namespace {

// Reads a zone's name from an old file. Such files hold only the name's place in kNames.
CMwId ReadOldZoneId(CClassicArchive& archive)
{
    // The order is part of the old file format, since files hold the index: 2 means
    // OrvastToVelkan. Moving or removing a name would change the zones of old files.
    constexpr const char* kNames[] = { "Orvast",    "Velkan",   "OrvastToVelkan", "Dirt",           "Mud",
                                       "DirtToMud", "ToyGrass", "ToyWater",       "ToyGrassToWater" };
    const u32 place = ReadField<u32>(archive);
    // An index of 9 or more falls back to the first name, so a bad number still gives a zone id
    // and does not read past the array.
    return CMwId(kNames[place < std::size(kNames) ? place : 0]);
}

} // namespace

// clang-format off
MW_CLASS_TABLE(CGameCtnZone) = {
    .ClassId = 0x0305C000,
    .Factory = MwNew<CGameCtnZone>,
    .Members = {
        FIELD(ZoneId),
        FIELD(SurfaceId),
        FIELD(WaterType),
        FIELD(IsLargeZone),
        FIELD(VisualTopGroundHeight),
        FIELD(Height, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            DoFields(archive, it.RaiseHeight);
            it.SurfaceId = it.ZoneId = ReadOldZoneId(archive);
            DoFields(archive, u32());
            DoUnusedNodList(archive))},
        {0x001, kReadOnly, RUNS(
            DoFields(archive, it.RaiseHeight, it.ZoneId, u32());
            it.SurfaceId = it.ZoneId;
            DoUnusedNodList(archive))},
        {0x002, kReadOnly, RUNS(
            DoFields(archive, it.RaiseHeight, it.ZoneId, u32());
            it.SurfaceId = it.ZoneId)},
        {0x003, kSaved, STORES(it.RaiseHeight, it.ZoneId, it.SurfaceId, u32(0x0305C003))},
        {0x004, kSaved | kSkippable, STORES(it.LowerHeight, it.IsSetAside)},
        {0x005, kReadOnly, RUNS(
            it.WaterType = ReadField<bool>(archive) ? EZoneWaterType::Deep : EZoneWaterType::None)},
        {0x006, kSaved, STORES(it.IsLargeZone)},
        {0x007, kSaved, STORES(it.VisualTopGroundHeight)},
        {0x008, kReadOnly, STORES(it.Height)},
        {0x009, kReadOnly, STORES(OldNod())},
        {0x00A, kSaved, STORES(it.WaterType)},
    },
};

// Chunk 0x000 holds no pylon model, so reading it clears BlockInfoPylon rather than keeping an
// earlier one. The unnamed u32 and bool in chunk 0x002 only keep places in the layout: they are
// dropped on reading but must stay for GroundOnly to be found.
MW_CLASS_TABLE(CGameCtnZoneFlat) = {
    .ClassId = 0x0305D000,
    .Factory = MwNew<CGameCtnZoneFlat>,
    .Members = {
        FIELD(GroundOnly),
        NODE(BlockInfoFlat, CGameCtnBlockInfoFlat),
        NODE(BlockInfoClip, CGameCtnBlockInfoClip),
        NODE(BlockInfoRoad, CGameCtnBlockInfoRoad),
        NODE(BlockInfoPylon, CGameCtnBlockInfoPylon),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            DoFields(archive, it.BlockInfoFlat, it.BlockInfoClip, it.BlockInfoRoad);
            it.BlockInfoPylon = {})},
        {0x001, kSaved, STORES(it.BlockInfoFlat, it.BlockInfoClip, it.BlockInfoRoad, it.BlockInfoPylon)},
        {0x002, kSaved | kSkippable, STORES(u32(), it.GroundOnly, bool())},
    },
};

MW_CLASS_TABLE(CGameCtnZoneFusionInfo) = {
    .ClassId = 0x03151000,
    .Factory = MwNew<CGameCtnZoneFusionInfo>,
    .Members = {
        FIELD(CompatibleZoneId),
        FIELD(FusionType),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.CompatibleZoneId, it.FusionType)},
    },
};

// Setting ParentToChildHeightChange as a member goes through SetHeightChange, so the block offset
// follows it. Chunk 0x002 instead restores both numbers as they were stored, and on reading clears
// IsLegacyHeightPending, so that OnArchiveRead keeps them. Chunk 0x004 repeats the two flags of
// chunk 0x003 before it adds its own.
MW_CLASS_TABLE(CGameCtnZoneFrontier) = {
    .ClassId = 0x0305E000,
    .Factory = MwNew<CGameCtnZoneFrontier>,
    .Members = {
        FIELD(ParentToChildHeightChange, SET(SetHeightChange)),
        FIELD(BlockYOffsetFromParent, .Access = kRead),
        FIELD(ParentZoneId),
        FIELD(ChildZoneId),
        NODE(BlockInfoFrontier, CGameCtnBlockInfoFrontier),
        FIELD(FrontierParentBorder_AcceptPylons),
        FIELD(FrontierChildBorder_AcceptPylons),
        FIELD(FrontierTransitionMiddle_AcceptPylons),
        FIELD(FrontierStraightMiddle_AcceptPylons),
        NODE(CompatibleZones, CGameCtnZoneFusionInfo),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            DoFields(archive, it.BlockInfoFrontier);
            it.ParentZoneId = ReadOldZoneId(archive);
            it.ChildZoneId = ReadOldZoneId(archive))},
        {0x001, kSaved, STORES(it.BlockInfoFrontier, it.ParentZoneId, it.ChildZoneId)},
        {0x002, kSaved, RUNS(
            DoFields(archive, it.ParentToChildHeightChange, it.BlockYOffsetFromParent);
            if (!archive.IsWriting) it.IsLegacyHeightPending = false)},
        {0x003, kSaved, STORES(it.FrontierParentBorder_AcceptPylons, it.FrontierChildBorder_AcceptPylons)},
        {0x004, kSaved, STORES(it.FrontierParentBorder_AcceptPylons, it.FrontierChildBorder_AcceptPylons,
                               it.FrontierTransitionMiddle_AcceptPylons, it.FrontierStraightMiddle_AcceptPylons)},
        {0x005, kSaved | kSkippable, RUNS(archive.DoNodList(&it.CompatibleZones))},
    },
};
// clang-format on

CMwNodRef<CGameCtnBlockInfo> CGameCtnZoneFlat::GetBlockInfo() const
{
    return AsBlockInfoUnchecked(BlockInfoFlat.Nod());
}
CMwNodRef<CGameCtnBlockInfo> CGameCtnZoneFrontier::GetBlockInfo() const
{
    return AsBlockInfoUnchecked(BlockInfoFrontier.Nod());
}

// The height change is given here, so IsLegacyHeightPending starts false; otherwise OnArchiveRead
// would replace the change with 0, as RaiseHeight and LowerHeight are both 0. The offset is taken
// as given and not derived from the change.
CGameCtnZoneFrontier::CGameCtnZoneFrontier(CMwId zoneId, CMwId parentZoneId, CMwId childZoneId,
                                           const CMwNodRef<CGameCtnBlockInfoFrontier>& blockInfo, u32 height,
                                           s32 heightChange, s32 yOffset)
    : BlockInfoFrontier(blockInfo), ParentZoneId(parentZoneId), ChildZoneId(childZoneId),
      ParentToChildHeightChange(heightChange), BlockYOffsetFromParent(yOffset), IsLegacyHeightPending(false)
{
    ZoneId = SurfaceId = zoneId;
    Height = height;
}

void CGameCtnZoneFrontier::SetHeightChange(s32 change)
{
    ParentToChildHeightChange = change;
    // The block begins at the lower of the two levels: a change of -2 gives an offset of -2, a
    // change of 2 gives 0.
    BlockYOffsetFromParent = std::min(change, 0);
}

void CGameCtnZoneFrontier::OnArchiveRead()
{
    // The exchange makes this happen once at most. RaiseHeight wins if it is not 0. Otherwise the
    // unsigned subtraction wraps and the cast makes it negative: a LowerHeight of 3 becomes
    // 0xFFFFFFFD, which is -3.
    if (std::exchange(IsLegacyHeightPending, false))
        ParentToChildHeightChange = s32(RaiseHeight ? RaiseHeight : 0 - LowerHeight);
    // A height that was read or passed to the constructor is kept. Otherwise each entry of
    // BlockUnitInfos counts as one level, and without a block model the height stays kNoHeight.
    if (Height == kNoHeight && BlockInfoFrontier)
        Height = u32(BlockInfoFrontier->VariantBaseGround->BlockUnitInfos.size());
}
