/*
 * Saves and loads macroblocks chunk by chunk, and empties and copies them. Files name the models
 * of blocks and items but do not hold them, so a macroblock is disconnected after its blocks are
 * read and has to be connected again. Read-only chunks turn old forms of items and decals into the
 * current members, and saving writes the current form alone. The properties of blocks and items
 * have a chunk of their own that matches them by index, so it must come after both lists.
 */
#include "game/map/macroblock/macro_block_info.h"

#include "core/chunk_rows.h"
#include "core/known_version.h"
#include "core/members/member_tags.h"
#include "core/skip_nod_list.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/blocks/block_skin.h"
#include "game/map/blocks/item_yaw.h"
#include "game/map/document/challenge_chunks.h"
#include "game/map/document/live_nods.h"
#include "script/traits/containers.h"
#include "system/archive_encapsuled_chunk.h"
#include "system/packs/used_files.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnMacroBlockInfo) = {
    .ClassId = 0x0310D000,
    .Factory = MwNew<CGameCtnMacroBlockInfo>,
    .ScriptDeclareFlags = 0x11, // scripts may declare variables for a macroblock: plain ones and metadata
    .Members = {
        FIELD(Connected),
        FIELD(Initialized),
        FIELD(GeneratedBlockInfo, .Target = ClassIdOf<CGameCtnBlockInfo>, .Access = kRead),
        FIELD(IsGround, .Access = kRead, .Tags = kReadOnlyForScripts),
        FIELD(HasStart, .Access = kRead, .Tags = kReadOnlyForScripts),
        FIELD(HasFinish, .Access = kRead, .Tags = kReadOnlyForScripts),
        FIELD(HasCheckpoint, .Access = kRead, .Tags = kReadOnlyForScripts),
        FIELD(IsPureTerrain),
        FIELD_AS(GeneratedBlockModel, GeneratedBlockInfo, .Target = ClassIdOf<CGameCtnBlockInfo>, .Access = kRead, .Tags = kReadOnlyForScripts),
        NODE(ScriptMetadata, CScriptTraitsMetadata, .Access = kReadWrite | kRefusesNull),
        NODE(TrafficPathSplines, CPlugSpline3D, .Access = kRead, .ElementName = "TrafficPathSpline"),
        FIELD(Name, .Access = kRead, .Tags = kReadOnlyForScripts | kUserText),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(
            if (!archive.IsWriting) {
                // The pointers, the watches and the generated block model all belong to the blocks
                // that are about to be replaced.
                it.Disconnect();
                it.GeneratedBlockInfo = {};
            }
            DoList(archive, it.Blocks, 11 * sizeof(u32)))},
        {0x001, kSaved, RUNS(DoList(archive, it.Skins, 5 * sizeof(u32)))},
        {0x002, kSaved, RUNS(DoList(archive, it.UnitIdentifierLists, 5 * sizeof(u32)))},
        {0x003, kReadOnly, RUNS(it.ArchiveOldItems(archive))},
        {0x004, kReadOnly, RUNS(DoUnusedNodList(archive))},
        {0x005, kReadOnly, RUNS(it.ArchiveOldDecals(archive))},
        {0x006, kSaved, STORES(u32(2), it.DecalSet)},
        {0x007, kSaved, RUNS(it.ArchiveClipGroups(archive))},
        {0x008, kSaved, RUNS(
            DoNodListWithoutNulls(archive, it.AutoTerrains);
            DoFields(archive, it.AutoTerrainHeightOffset, bool()))},
        {0x009, kReadOnly, RUNS(DoUnusedNodList(archive))},
        {0x00A, kReadOnly, STORES(u32())},
        {0x00B, kSaved | kSkippable, RUNS(
            CSystemArchiveEncapsuledChunk::Do(archive, [&](auto& chunk) { it.ScriptMetadata->Archive(chunk); }))},
        {0x00C, kSaved | kSkippable, VERSIONED(1, {
            // version 0 has four unused lists of objects, and after them data of an unknown form
            for (u32 i = 0; version == 0 && i < 4; ++i) DoUnusedNodList(archive);
            if (version >= 1) DoNodListWithoutNulls(archive, it.TrafficPathSplines);
        })},
        {0x00D, kSaved | kSkippable, VERSIONED(0, it.ArchiveAnimationSlots(archive))},
        {0x00E, kSaved, RUNS(it.ArchiveItems(archive))},
        {0x00F, kSaved, VERSIONED(0, DoFields(archive, it.OutOfZoneOrigin, it.OutOfZoneVolume))},
        // The high number leaves room for chunks that other programs may add to macroblocks. They step over this one.
        {0xF00, kSaved | kSkippable, VERSIONED(0, {
            // If such a program has removed blocks but kept this chunk, nobody knows which block a property belongs to.
            u32 blocks = u32(it.Blocks.size()), items = u32(it.Items.size());
            DoFields(archive, blocks, items);
            if (blocks != it.Blocks.size() || items != it.Items.size()) return;
            for (auto& block : it.Blocks) DoFields(archive, block.WaypointProperty, block.CharPhyProperty);
            for (auto& item : it.Items) DoFields(archive, item.WaypointProperty);
        }), [](const Self& it) {
            // A macroblock needs this chunk only if at least one of its blocks or items has a
            // property.
            const auto isSet = [](auto& block) { return block.WaypointProperty || block.CharPhyProperty; };
            return std::ranges::any_of(it.Blocks, isSet) ||
                   std::ranges::any_of(it.Items, [](auto& item) { return bool(item.WaypointProperty); });
        }},
    },
};
// clang-format on

CGameCtnMacroBlockInfo::CGameCtnMacroBlockInfo() : ScriptMetadata(new CScriptTraitsMetadata)
{
    IconUseAutoRender = true;
}

CGameCtnMacroBlockInfo::~CGameCtnMacroBlockInfo() = default;

void CGameCtnMacroBlockInfo::Archive(CClassicArchive& archive)
{
    CUsedFilesRecorder::NoteOrRecallContents(archive, MapCustomContents);
    CGameCtnCollector::Archive(archive);
}

SScriptTraitsSet* CGameCtnMacroBlockInfo::GetScriptTraits()
{
    m_ScriptTraits.Metadata = &ScriptMetadata->Storage; // tools may have replaced ScriptMetadata
    return &m_ScriptTraits;
}

// Reads or writes the version of a record or a list. Throws if the version is newer than this program, because nobody
// can know where the next record begins.
static u32 DoRecordVersion(CClassicArchive& archive, u32 newest)
{
    // When writing, this value goes into the file. When reading, the file's version replaces it,
    // so callers can test the result in the same way in both directions.
    u32 version = newest;
    DoFields(archive, version);
    RequireKnownVersion(archive, version, 0, newest, "A piece of a macroblock was saved by a newer program");
    return version;
}

void CGameCtnMacroBlockInfo::SBlock::Archive(CClassicArchive& archive)
{
    const u32 version = DoRecordVersion(archive, 1);
    DoFields(archive, Ident, Coord, Dir, MobilIndex, MobilVariantIndex, IsGround);
    // A record of version 0 lacks this field, so a new block keeps the variant 0.
    if (version >= 1) DoFields(archive, VariantIndex);
    // The coordinates are unsigned, so this one comparison also catches negative numbers: -1
    // arrives as 4294967295. The highest cell that passes is 255.
    if (!archive.IsWriting && std::max({ Coord.x, Coord.y, Coord.z }) > 255)
        archive.ThrowCorrupted("A block lies outside of every map");
}

CGameCtnBlockInfoVariant* CGameCtnMacroBlockInfo::SBlock::GetVariant() const
{
    return BlockInfo ? BlockInfo->GetVariant(IsGround, VariantIndex) : nullptr;
}

void CGameCtnMacroBlockInfo::SSkin::Archive(CClassicArchive& archive)
{
    // There is only one version so far, so the result is not needed, but the call still refuses
    // records from newer programs.
    DoRecordVersion(archive, 0);
    DoFields(archive, Skin, Coord);
}

void CGameCtnMacroBlockInfo::SUnitCards::Archive(CClassicArchive& archive)
{
    DoRecordVersion(archive, 0);
    DoList(archive, EventCards, 3 * sizeof(u32));
    DoFields(archive, Coord);
}

u32 CGameCtnMacroBlockInfo::SItem::Archive(CClassicArchive& archive)
{
    // Writing uses version 5, so the branch for the old yaw and the reading of the link below are
    // reached only when a file is read.
    const u32 version = DoRecordVersion(archive, 5);
    DoFields(archive, Ident);
    if (version >= 3)
        DoFields(archive, Yaw, Pitch, Roll);
    else
        Yaw = ReadOldItemYaw(archive, version >= 1);
    DoFields(archive, BlockCoord.x, BlockCoord.y, BlockCoord.z, AnchorTreeId, Position);
    // Versions 2 to 4 hold the index of another item. It is not kept in the item but handed to
    // ArchiveItems, which turns it into an entry of ItemLinks.
    const u32 link = version >= 2 && version <= 4 ? ReadField<u32>(archive) : kNone;
    if (version >= 4) DoFields(archive, PivotIndex);
    return link;
}

void CGameCtnMacroBlockInfo::ArchiveItems(CClassicArchive& archive)
{
    u32 version = 1;
    if (!CheckChunkVersion(archive, &version)) return;
    archive.DoCount(&Items, 11 * sizeof(u32));
    // An item may hang on one that comes later in the file, so the indexes are collected here and
    // checked once the number of items is certain.
    CFastBuffer<u32> oldLinks;
    for (SItem& item : Items) oldLinks.push_back(item.Archive(archive));
    if (version >= 1) archive.DoArray(&ItemLinks);
    // What follows repairs and converts data that was just read; saving must leave the items and
    // links as they are.
    if (archive.IsWriting) return;

    const u32 count = u32(Items.size());
    if (version == 0) {
        ItemLinks.clear();
        for (u32 i = 0; i < count; ++i) {
            // kNone is larger than any possible index, so the first test also skips items that
            // hang on nothing.
            if (oldLinks[i] >= count || oldLinks[i] == i) continue;
            // With three items, of which item 2 hangs on item 0, oldLinks[2] is 0 and the link
            // becomes { 0, 2 }. Item 2 then loses its block, because it hangs on an item instead.
            ItemLinks.push_back({ std::min(i, oldLinks[i]), std::max(i, oldLinks[i]) });
            Items[i].BlockCoord = kNoBlockCoord;
        }
    }
    // Links of version 1 come straight from the file, so they are checked here before anything
    // uses them as indexes into Items. With three items, { 0, 3 } and { 1, 1 } are dropped.
    std::erase_if(ItemLinks, [=](const SItemLink& link) {
        return std::max(link.First, link.Second) >= count || link.First == link.Second;
    });
}

// Old files hold the items of a macroblock as objects, like the items of a map.
void CGameCtnMacroBlockInfo::ArchiveOldItems(CClassicArchive& archive)
{
    CFastBuffer<CMwNodRef<CGameCtnAnchoredObject>> items;
    DoNodListWithoutNulls(archive, items);
    Items.clear();
    for (const auto& item : items) {
        const auto [x, y, z] = item->BlockUnitCoord;
        // Map items mark a missing cell with another value than macroblock items do. Without this
        // translation, the marker would pass for the coordinates of a real block.
        const bool isFree = item->BlockUnitCoord == CGameCtnAnchoredObject::kNoCell;
        Items.push_back({ .Ident = item->Identifier,
                          .BlockCoord = isFree ? kNoBlockCoord : GmInt3{ s32(x), s32(y), s32(z) },
                          .AnchorTreeId = item->AnchorTreeId,
                          .Position = item->RelativeOrAbsolutePosition,
                          .Yaw = item->Yaw,
                          .Pitch = item->Pitch,
                          .Roll = item->Roll });
    }
}

void CGameCtnMacroBlockInfo::ArchiveOldDecals(CClassicArchive& archive)
{
    CClassicBufferMemory data;
    // The old decals are converted in memory first, so that DecalSet has to deal with one form of
    // data only.
    ConvertLegacyDecals(2, archive, data);
    DecalSet.SetData(std::move(data.Bytes));
}

void CGameCtnMacroBlockInfo::ArchiveClipGroups(CClassicArchive& archive)
{
    // This is the order in the file. Changing it would load the groups of existing files into the
    // wrong members.
    CMwNodRef<CGameCtnMediaClipGroup>* const groups[] = { &ClipGroupInGame, &ClipGroupEndRace, &ClipGroupGamePlay };
    u32 count = u32(std::size(groups));
    DoFields(archive, count);
    // Each group takes at least 4 bytes, so a count that cannot fit is refused before the loop.
    // The product needs 64 bits: in 32 bits, 0x40000000 * 4 would wrap to 0 and pass.
    if (!archive.IsWriting) archive.CheckBytesLeft(count * u64(sizeof(u32)));
    // Groups beyond the third are read and dropped, so that the archive stands at the right place
    // for the next chunk. If the file has fewer than three, the other members keep their values.
    for (u32 i = 0; i < count; ++i) i < std::size(groups) ? DoFields(archive, *groups[i]) : DoUnusedNods(archive, 1);
}

void CGameCtnMacroBlockInfo::ArchiveAnimationSlots(CClassicArchive& archive)
{
    // The list has a version of its own besides that of the chunk, and it follows the count.
    // Swapping these two lines would make existing files unreadable.
    archive.DoCount(&AnimationSlots, 7 * sizeof(u32));
    DoRecordVersion(archive, 0);
    for (SGameCtnAnimSlot& slot : AnimationSlots) slot.Archive(archive);
}

void CGameCtnMacroBlockInfo::AddAnimationSlot(const SGameCtnAnimSlot& slot, const GmVec3& origin)
{
    const auto& [first, x, y, z, fifth, last] = slot.YawAndPosition;
    // Only the position depends on the map: a slot at x = 100 in a macroblock whose corner is at x
    // = 64 is stored with x = 36. The last number becomes 1 whatever the original had.
    AnimationSlots.push_back({ { first, x - origin.x, y - origin.y, z - origin.z, fifth, 1 }, slot.AnimId });
}

// Leaves the name, the height offset of the terrain, the out-of-zone volume and the script
// metadata as they are; CopyFrom overwrites these itself.
void CGameCtnMacroBlockInfo::Clear()
{
    Disconnect();
    GeneratedBlockInfo = {};
    Blocks.clear();
    Skins.clear();
    UnitIdentifierLists.clear();
    Items.clear();
    ItemLinks.clear();
    AutoTerrains.clear();
    DecalSet.SetData({});
    ClipGroupInGame = ClipGroupEndRace = ClipGroupGamePlay = {};
    TrafficPathSplines.clear();
    AnimationSlots.clear();
}

void CGameCtnMacroBlockInfo::CopyFrom(const CGameCtnMacroBlockInfo& source)
{
    // Clear would otherwise empty the source before anything is copied from it.
    if (&source == this) return;
    Clear();
    Blocks = source.Blocks;
    Items = source.Items;
    // clears the copied pointers to models, because this macroblock would not learn that such a model is destroyed
    Disconnect();
    // Clear has left the list empty, so appending gives exactly the terrains of the source, as
    // objects of this macroblock's own.
    AppendCopies(AutoTerrains, source.AutoTerrains);
    AutoTerrainHeightOffset = source.AutoTerrainHeightOffset;
    OutOfZoneOrigin = source.OutOfZoneOrigin;
    OutOfZoneVolume = source.OutOfZoneVolume;
    MapCustomContents = source.MapCustomContents;
    Name = source.Name;
    PageName = source.PageName;
    CatalogPosition = source.CatalogPosition;
    IconQuarterRotationY = source.IconQuarterRotationY;
    // Only the local traits are copied, not the whole set: its Metadata pointer would lead to the
    // storage of the source.
    m_ScriptTraits.Local.CopyFrom(source.m_ScriptTraits.Local);
    // Copies the contents and not the reference, so that later changes to one macroblock's
    // metadata do not show up in the other.
    ScriptMetadata->Storage.CopyFrom(source.ScriptMetadata->Storage);
}
