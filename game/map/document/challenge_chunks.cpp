/*
 * Turns the parts of a map into chunks of its file and back. The same calls serve both directions,
 * so the order of the fields is the file format, and archive.IsWriting marks the steps that belong
 * to one direction. Blocks go through a shared routine whose record version depends on the blocks
 * themselves, and a digest is taken from the bytes as they pass. Items are stored with their links
 * as indexes into the item list, so that list must keep its order until the links are restored.
 * The functions for old chunks bring their data into the form that the map uses today.
 */
#include "game/map/document/challenge_chunks.h"

#include "core/chunk_rows.h"
#include "core/compress.h"
#include "core/text/encode.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/live_nods.h"
#include "hms/lightmap/cache/cache_small.h"
#include "plug/anim/anim_file.h"
#include "system/archive_encapsuled_chunk.h"

#include <algorithm>
#include <unordered_map>

void DoField(CClassicArchive& archive, GmNat3& value) { DoFields(archive, value.x, value.y, value.z); }

void SGameCtnDeck::Archive(CClassicArchive& archive)
{
    // The temporary number holds a place in the file: it is written as 0, and what is read is
    // dropped.
    DoFields(archive, u32(), Name);
    DoList(archive, EventCards, 3 * sizeof(u32));
}

void SGameCtnBakedClipSides::Archive(CClassicArchive& archive) { DoFields(archive, Sides, Coord); }

namespace {

// While an object of this class lives, it keeps a copy of all that passes through the archive.
class CCopiedBuffer : public CClassicBuffer {
public:
    // Puts itself in place of the archive's buffer and passes all calls on to the former one. The
    // archive must outlive this object.
    explicit CCopiedBuffer(CClassicArchive& archive) : m_Archive(archive), m_Buffer(*archive.Buffer)
    {
        archive.Buffer = this;
    }
    ~CCopiedBuffer() override { m_Archive.Buffer = &m_Buffer; }

    // Keeps as many bytes as were really read, so a short read adds no bytes that did not come
    // from the file.
    u32 Read(void* data, u32 size) override { return Keep(data, m_Buffer.Read(data, size)); }
    u32 Write(const void* data, u32 size) override { return Keep(data, m_Buffer.Write(data, size)); }
    // Leaves the real buffer open, because the archive goes on using it after the copy has ended.
    SResult Close() override { return {}; }
    u32 GetPosition() const override { return m_Buffer.GetPosition(); }
    u32 GetSize() const override { return m_Buffer.GetSize(); }
    bool IsSeekable() const override { return m_Buffer.IsSeekable(); }

    CFastString Bytes;

private:
    u32 Keep(const void* data, u32 size) { return Bytes.append(static_cast<const char*>(data), size), size; }

    CClassicArchive& m_Archive;
    CClassicBuffer& m_Buffer;
};

using FBlocks = CFastBuffer<CMwNodRef<CGameCtnBlock>>;

// Returns the version in which blocks are saved. Old files store terrain at another level than newer ones, and this
// level can only be corrected when the models of the terrain are known. Until then, the blocks are saved in the old
// version, so that the level is corrected later.
u32 GetRecordVersion(const FBlocks& blocks)
{
    constexpr u32 kLastOldVersion = 3;
    // The version applies to the whole list, so one old block is enough to save all of them in the
    // old version. An empty list gets the newest version.
    return std::ranges::any_of(blocks, &CGameCtnBlock::IsOldFormat, &CMwNodRef<CGameCtnBlock>::operator*)
               ? kLastOldVersion
               : CGameCtnBlock::kRecordVersion;
}

void DoBlocks(CGameCtnChallenge& map, CClassicArchive& archive, FBlocks& blocks, u32 version)
{
    constexpr u32 kSmallestRecord = 10;
    archive.DoCount(&blocks, kSmallestRecord);
    for (auto& block : blocks) {
        // In reading, DoCount has set the length of the list, and its new entries are still null.
        if (!block) block = new CGameCtnBlock;
        block->ArchiveMapRecord(archive, map.Identifier.Collection, kMakerId, version);
    }
}

} // namespace

void ArchiveMapIdentifierAndBlocks(CGameCtnChallenge& map, CClassicArchive& archive, bool hasRecordVersion)
{
    // The file must name the collection and the decoration that the map uses now, so both
    // identifiers are renewed before they are written.
    if (archive.IsWriting) {
        if (map.Collection) map.Identifier.Collection = map.Collection.Nod()->GetId();
        map.DecorationIdentifier = map.GetDecorationIdentifier();
    }
    DoFields(archive, map.Identifier, map.MapName);
    // Copying starts after the identifier and the name, so a renamed map keeps its digest. The
    // decoration, the size, NeedUnlock, the version and the blocks do count.
    CCopiedBuffer copy(archive);
    DoFields(archive, map.DecorationIdentifier, map.Size, map.NeedUnlock);
    // In reading, the version from the file replaces this value. Files without the field use
    // version 0.
    u32 version = hasRecordVersion ? GetRecordVersion(map.Blocks) : 0;
    if (hasRecordVersion) DoFields(archive, version);
    if (archive.IsWriting && map.BakedMode != CGameCtnChallenge::EBaked::Unused) {
        // Works on a copy of the list, so the blocks that are not saved stay in the map.
        FBlocks kept = map.Blocks;
        std::erase_if(kept, [&](const auto& block) { return !map.IsBlockKeptWhenBaked(*block); });
        DoBlocks(map, archive, kept, version);
    } else
        DoBlocks(map, archive, map.Blocks, version);
    map.BlocksDigest = ComputeMd5(copy.Bytes);
}

void ArchiveOldMapBlocks(CGameCtnChallenge& map, CClassicArchive& archive)
{
    DoNodListWithoutNulls(archive, map.Blocks);
}

void ArchiveMapBakedBlocks(CGameCtnChallenge& map, CClassicArchive& archive)
{
    // Must come before the version is chosen, because that depends on the blocks in the rebuilt
    // list.
    if (archive.IsWriting) map.RebuildBakedBlocks();
    u32 version = GetRecordVersion(map.BakedBlocks);
    DoFields(archive, version);
    DoBlocks(map, archive, map.BakedBlocks, version);
    DoFields(archive, u32());
    DoList(archive, map.BakedClips, 15 * sizeof(u32));
}

// Reads or writes which items are linked, as pairs of indexes into AnchoredObjects.
static void DoItemLinks(CGameCtnChallenge& map, CClassicArchive& archive)
{
    struct SPair {
        u32 First, Second;
    };
    CFastBuffer<SPair> pairs;
    auto& items = map.AnchoredObjects;
    if (archive.IsWriting) {
        std::unordered_map<const CGameCtnAnchoredObject*, u32> places;
        // The size is taken before the item is added, so the first item gets 0 and the second gets
        // 1.
        for (const auto& item : items) places.emplace(item.Get(), u32(places.size()));
        for (u32 i = 0; i < items.size(); ++i)
            for (const CGameCtnAnchoredObject* linked : items[i]->GetLinkedObjects())
                if (const auto found = places.find(linked); found != places.end() && found->second > i)
                    pairs.push_back({ i, found->second });
    }
    archive.DoArray(&pairs);
    if (archive.IsWriting) return;
    for (const auto& [first, second] : pairs) {
        // The indexes come from the file, so they are checked before they are used.
        if (std::max(first, second) >= items.size())
            archive.ThrowCorrupted("An item is linked to an item that does not exist");
        // An item that could not be loaded is still a null entry here, and its links are dropped.
        if (items[first] && items[second]) CGameCtnAnchoredObject::Link(*items[first], *items[second]);
    }
}

// Reads old links: each item may name another one that it hangs on.
static void ReadOldItemLinks(CGameCtnChallenge& map, CClassicArchive& archive)
{
    constexpr u32 kNoLink = 0xFFFFFFFF;
    CFastBuffer<u32> links;
    archive.DoArray(&links);
    auto& items = map.AnchoredObjects;
    for (u32 i = 0; i < links.size(); ++i) {
        // Must come before the check of the range, which this value would fail.
        if (links[i] == kNoLink) continue;
        if (std::max(i, links[i]) >= items.size())
            archive.ThrowCorrupted("An item is linked to an item that does not exist");
        // With links of { kNoLink, 0 }, item 1 hangs on item 0, and item 1 alone gets the mark.
        if (!items[i] || !items[links[i]]) continue;
        CGameCtnAnchoredObject::Link(*items[i], *items[links[i]]);
        items[i]->LinkMark = true;
    }
}

void ArchiveMapItems(CGameCtnChallenge& map, CClassicArchive& archive)
{
    u32 version = 2;
    if (!CheckChunkVersion(archive, &version)) return;
    CSystemArchiveEncapsuledChunk::Do(archive, [&](CClassicArchive& chunk) {
        chunk.DoNodList(&map.AnchoredObjects);
        // Version 1 has one link for each item, later versions have pairs, and version 0 has no
        // links.
        if (version == 1) ReadOldItemLinks(map, chunk);
        if (version >= 2) DoItemLinks(map, chunk);
    });
    // Must wait until the links are restored, because their indexes also count the missing items.
    DropMissingNods(map.AnchoredObjects);
}

void ArchiveMapClips(CGameCtnChallenge& map, CClassicArchive& archive)
{
    u32 version = 0;
    if (!CheckChunkVersion(archive, &version)) return;
    // The number must match the count of fields in the line below, so that the chunk keeps its
    // layout without the clips.
    if (archive.IsWriting && CWhileSavingMapsWithoutClips::IsAny()) return DoUnusedNods(archive, 4);
    DoFields(archive, map.ClipIntro, map.ClipPodium, map.ClipGroupInGame, map.ClipGroupEndRace);
}

void ArchiveMapTraffic(CGameCtnChallenge& map, CClassicArchive& archive, bool isEncapsulated)
{
    u32 version = SGameCtnMapTraffic::kVersion;
    if (!CheckChunkVersion(archive, &version)) return;
    const auto doTraffic = [&](CClassicArchive& chunk) { map.Traffic.Archive(chunk, version); };
    // The version has already been handled, so it lies outside the capsule in both forms.
    isEncapsulated ? CSystemArchiveEncapsuledChunk::Do(archive, doTraffic) : doTraffic(archive);
}

void ArchiveMapAnimations(CGameCtnChallenge& map, CClassicArchive& archive)
{
    DoFields(archive, map.AnimLibrary);
    // An unused number lies between the count and the slots, so the count is handled apart from
    // the entries.
    archive.DoCount(&map.AnimSlots, 7 * sizeof(u32));
    DoFields(archive, u32());
    for (SGameCtnAnimSlot& slot : map.AnimSlots) slot.Archive(archive);
}

void ArchiveOldMapAnimations(CGameCtnChallenge& map, CClassicArchive& archive)
{
    ArchiveMapAnimations(map, archive);
    // A map without a library has no clips to convert.
    if (!map.AnimLibrary) return;
    for (SPlugAnimEditionClip& clip : map.AnimLibrary->EditionClips) clip.KeepHipHandFootEffectors();
}

void ArchiveMapLightMaps(CGameCtnChallenge& map, CClassicArchive& archive)
{
    SHmsLightMapCacheSmall& cache = *map.LightMapCacheSmall;
    // The hash stays 0 when nothing is to be compared: in reading, and for an empty cache.
    const u64 hash = archive.IsWriting && !cache.IsEmpty() ? map.GetContentHash() : 0;
    // A light map that belongs to a former state of the map is not saved. It stays in memory, because that state may
    // come back.
    const bool isOfFormerState = hash != 0 && hash != cache.Cache->Key.ChallengeJointId;
    // Is written in place of an outdated light map, so the chunk keeps its form. In reading, the
    // hash is 0 and the map's own cache is filled.
    SHmsLightMapCacheSmall none;
    bool isThere = true;
    DoFields(archive, isThere);
    if (isThere) (isOfFormerState ? none : cache).Archive(archive);
}

// Returns a number that shows whether somebody has changed the password in the file by hand. The number also depends on
// the map's id, so that such a change takes some effort.
static u32 GetPasswordCheck(const CGameCtnChallenge& map)
{
    // The reversed order, the hexadecimal text and the id all enter the checksum. Changing one of
    // them would make the passwords in existing files fail the check.
    CFastString bytes(map.HashedPassword.rbegin(), map.HashedPassword.rend());
    const CFastString text = BytesToHex(bytes, true) + "???" + map.Identifier.Id.GetText();
    return ComputeCrc32(std::span(reinterpret_cast<const u8*>(text.data()), text.size()));
}

void ArchiveMapPassword(CGameCtnChallenge& map, CClassicArchive& archive)
{
    u32 check = archive.IsWriting ? GetPasswordCheck(map) : 0;
    // The map's identifier must have been read before this chunk, since the check depends on it.
    // In writing, both values are equal and the password stays.
    DoFields(archive, map.HashedPassword, check);
    // If somebody has changed the password in the file by hand, locks the map with a password that nobody knows.
    if (check != GetPasswordCheck(map)) map.HashedPassword = { 1 };
}

void ArchiveOldMapPassword(CGameCtnChallenge& map, CClassicArchive& archive)
{
    constexpr std::array<char, 5> kMask{ 0x35, 0x5A, 0x17, 0x6C, 0x29 };
    CFastString password;
    DoFields(archive, bool());
    archive.DoRawString(&password);
    // The mask repeats after five bytes, so byte 5 uses kMask[0] again. The map then keeps the
    // result of MakeCheckValue instead of the text.
    for (size_t i = 0; i < password.size(); ++i) password[i] ^= kMask[i % kMask.size()];
    map.HashedPassword = MakeCheckValue(password);
}

void ArchiveMapAuthor(CGameCtnChallenge& map, CClassicArchive& archive)
{
    u32 version = 1;
    if (!CheckChunkVersion(archive, &version)) return;
    // If the map now belongs to another login, the details of the former author must not be saved
    // with it.
    if (archive.IsWriting && map.Identifier.Author.GetText(true) != map.Author.Login) map.Author = {};
    DoFields(archive, map.Author);
}

void ArchiveOldMapDecals(CGameCtnChallenge& map, CClassicArchive& archive, bool haveIds)
{
    struct SDecal {
        u32 Model = 0;
        CMwId Id;
        OldReals<15> Location; // the location and the size of the decal
    };
    CFastBuffer<CFastStringInt> models;
    CFastBuffer<SDecal> decals;
    DoList(archive, models);
    // The smallest decal has one model number and 15 reals, which makes 16 values of four bytes.
    // An Id comes on top of that.
    archive.DoCount(&decals, 16 * sizeof(u32));
    for (SDecal& decal : decals) {
        DoFields(archive, decal.Model);
        if (haveIds) DoFields(archive, decal.Id);
        DoFields(archive, decal.Location);
    }

    // Writes the decals again into memory in a single layout with an Id for each. Decals from
    // files without Ids get an unset one, so readers of DecalsData need not tell the two old forms
    // apart.
    CClassicBufferMemory data;
    CClassicArchive writer(data, CClassicArchive::Writes);
    DoFields(writer, u32());
    DoList(writer, models);
    writer.DoCount(&decals);
    for (SDecal& decal : decals) DoFields(writer, decal.Model, decal.Id, decal.Location);
    map.DecalsData.assign(data.Bytes.begin(), data.Bytes.end());
}
