// The part of CGameCtnChallenge about what stands on the map, and about the packs and files that it needs.
#include "core/archive_fields.h"
#include "core/log.h"
#include "core/radix_sort.h"
#include "game/current_game.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/cut_scene.h"
#include "game/map/document/challenge.h"
#include "game/map/object_files.h"
#include "game/map/terrain/genealogy.h"
#include "platform/files.h"
#include "system/engine.h"
#include "system/packs/sharing.h"

#include <algorithm>
#include <unordered_set>

// Searches Blocks in their stored order and returns the first block that `isWanted` accepts, or
// null. The map keeps ownership. Callers that return bool rely on the conversion of this pointer,
// where null becomes false.
template <class F> static CGameCtnBlock* FindBlock(const CGameCtnChallenge& map, F isWanted)
{
    const auto found = std::ranges::find_if(map.Blocks, [&](const auto& block) { return isWanted(*block); });
    return found == map.Blocks.end() ? nullptr : found->Get();
}

CGameCtnBlock* CGameCtnChallenge::GetFirstStartBlock() const
{
    return FindBlock(*this, [](const CGameCtnBlock& block) { return block.IsStart() || block.IsStartFinish(); });
}

CGameCtnBlock* CGameCtnChallenge::GetFirstFinishBlock() const
{
    return FindBlock(*this, [](const CGameCtnBlock& block) { return block.IsFinish(); });
}

bool CGameCtnChallenge::HasCheckpointBlock() const
{
    return FindBlock(*this, [](const CGameCtnBlock& block) { return block.IsCheckpoint(); });
}

bool CGameCtnChallenge::HasSpecialProperties() const
{
    return FindBlock(*this, [](const CGameCtnBlock& block) {
        return block.GetCharPhySpecialProperty() || (block.BlockInfo && block.BlockInfo->WaypointSpecialProperty);
    });
}

bool CGameCtnChallenge::HasSkinnableBlocks() const
{
    return Collection && FindBlock(*this, [&](const CGameCtnBlock& block) {
               const CGameCtnArticle* const article = Collection->FindBlockInfoArticle(block.Identifier);
               return article && !article->SkinPackDescs.empty();
           });
}

std::vector<CGameCtnBlock*> CGameCtnChallenge::GetPodiumBlocks() const
{
    std::vector<CGameCtnBlock*> podiums;
    for (const auto& block : Blocks)
        if (block->HasPodium()) podiums.push_back(block.Get());
    return podiums;
}

bool CGameCtnChallenge::RemoveAnchoredObject(const CGameCtnAnchoredObject* item)
{
    const auto found = std::ranges::find(AnchoredObjects, item, &CMwNodRef<CGameCtnAnchoredObject>::Get);
    // The null test is needed although the search has already run: an empty reference in the list
    // would match a null `item` and be erased.
    if (!item || found == AnchoredObjects.end()) return false;
    AnchoredObjects.erase(found);
    return true;
}

// Moves the map's contents vertically by TmpBlockOffsetMoulinetteY. Blocks must go first, because
// items in a cell with y 0 take their height from ground that has already been moved. The method
// keeps no mark of having run, so a second call moves things again.
void CGameCtnChallenge::TmpBlockOffsetMoulinette()
{
    for (const auto& block : Blocks) {
        const CGameCtnZone* const zone = block->IsTerrain() ? block->BlockInfo->ZoneLink.Get() : nullptr;
        // Terrain of the collection's default zone stays where it is. Without a collection this is
        // false for all blocks, so they all move.
        const bool isEmptyGround = zone && Collection && zone == Collection->DefaultZone.Get();
        if (!isEmptyGround) block->Coord.y += TmpBlockOffsetMoulinetteY;
    }
    for (const auto& item : AnchoredObjects) {
        GmNat3& cell = item->BlockUnitCoord;
        if (cell == CGameCtnAnchoredObject::kNoCell) continue;
        const auto isBelow = [&](const CGameCtnBlock& block) {
            return block.IsTerrain() && block.Coord.x == cell.x && block.Coord.z == cell.z;
        };
        // A cell with y 0 is not shifted but gets its height from the terrain in its column:
        // ground at y 9 with 3 units gives 9 + 3 - 1 = 11. If the column has no terrain, y stays
        // 0.
        if (cell.y != 0)
            cell.y += TmpBlockOffsetMoulinetteY;
        else if (const CGameCtnBlock* ground = FindBlock(*this, isBelow))
            cell.y = ground->Coord.y + u32(ground->BlockUnits.size()) - 1;
    }
}

// Rebuilds the checkpoint list and the lap flag from nothing, so it has to run again after Blocks
// changes. SGameCtnChallengeSummary counts the checkpoints from this list. If a block has no
// model, the result is marked as guessed.
void CGameCtnChallenge::UpdateCheckpointCoords()
{
    CheckpointCoords.clear();
    IsLapRace = false;
    m_AreCheckpointsGuessed = std::ranges::any_of(Blocks, [](const auto& block) { return !block->BlockInfo; });
    for (const auto& block : Blocks)
        if (block->IsCheckpoint())
            CheckpointCoords.push_back(block->Coord);
        else if (block->IsStartFinish())
            IsLapRace = true;
}

CGameCtnZoneGenealogy* CGameCtnChallenge::GetTerrainCell(u32 x, u32 z) const
{
    // Each x has Size.z cells in a row: with Size.z 32, the cell x 2, z 5 has index 2 * 32 + 5 =
    // 69. The coordinates are tested as well as the index, because x 1 with z 37 would also give
    // 69, which is another cell.
    const size_t index = size_t(x) * Size.z + z;
    return x < Size.x && z < Size.z && index < TerrainCells.size() ? TerrainCells[index].Get() : nullptr;
}

// Decides which entries of Blocks count beside BakedBlocks in GetContentHash. Plain terrain is
// dropped only where its cell is known to be a single flat; a cell outside the map or without data
// keeps its block. The test for a missing model comes first, so such blocks are kept whatever else
// they are.
bool CGameCtnChallenge::IsBlockKeptWhenBaked(const CGameCtnBlock& block) const
{
    if (!block.BlockInfo) return true;
    if (block.IsClip() || block.IsKind(EBlockKind::Pylon)) return false;
    if (!block.IsTerrain() || block.CharPhySpecialProperty || block.WaypointSpecialProperty) return true;
    const CGameCtnZoneGenealogy* const cell = GetTerrainCell(block.Coord.x, block.Coord.z);
    return !cell || !cell->IsSingleFlat();
}

// Returns a hash of the environment, the decoration, the blocks and the items. The order in which things were placed
// only counts for things at the same place.
u64 CGameCtnChallenge::GetContentHash()
{
    // 0 means that there is no hash. A computed hash of 0 is therefore turned into ~0 at the end.
    if (!Collection || !Decoration) return 0;
    RebuildBakedBlocks();
    std::vector<const CGameCtnBlock*> blocks;
    // Adds the ground of `list` first, and then its other blocks. The sort below keeps this order among blocks in the
    // same cell.
    const auto add = [&](const auto& list, auto isWanted) {
        for (const bool isTerrain : { true, false })
            for (const auto& block : list)
                if (block->IsTerrain() == isTerrain && isWanted(*block)) blocks.push_back(block.Get());
    };
    add(Blocks, [&](const CGameCtnBlock& block) { return IsBlockKeptWhenBaked(block); });
    add(BakedBlocks, [](const CGameCtnBlock&) { return true; });
    std::ranges::stable_sort(blocks, {}, [](const CGameCtnBlock* block) {
        return std::tuple(block->Coord.z, block->Coord.y, block->Coord.x);
    });
    CFastRadixSort items;
    // Sorts by the least important key first. Each pass keeps the order of the earlier one among
    // equal values, so the items end up sorted by z, then y, then x, like the blocks. The keys are
    // given in the order of AnchoredObjects each time, and Ranks holds indexes into that list.
    for (float GmVec3::*axis : { &GmVec3::x, &GmVec3::y, &GmVec3::z }) {
        std::vector<float> keys;
        for (const auto& item : AnchoredObjects) keys.push_back(item->GetPosition().*axis);
        items.SortReals(keys);
    }

    CClassicBufferMemory data;
    CClassicArchive archive(data, CClassicArchive::Writes);
    DoFields(archive, u32(1), Collection.Nod()->GetId(), CMwId(GetDecorationIdentifier().Id));
    // The hash covers exactly these bytes, so a change to the fields, their order or their widths
    // changes the hash of maps with blocks.
    for (const CGameCtnBlock* block : blocks) {
        const auto [x, y, z] = block->Coord;
        DoFields(archive, CMwId(block->Identifier.Id), u32(x), u32(y), u32(z), u32(block->Dir),
                 u32(block->Flags.MobilIndex), CMwId()); // stands for the id of the skin, because skins have none
    }
    for (const u32 rank : items.Ranks) {
        const CGameCtnAnchoredObject& item = *AnchoredObjects[rank];
        DoFields(archive, CMwId(item.Identifier.Id), item.GetPosition());
    }
    const u64 hash = ComputeCrc64({ reinterpret_cast<const char*>(data.Bytes.data()), data.Bytes.size() });
    return hash ? hash : ~0ull;
}

SGameCtnDeck* CGameCtnChallenge::GetDeckByName(std::string_view name)
{
    // The result points into Decks, so it must not be kept while decks are added or removed.
    const auto found = std::ranges::find(Decks, name, [](const SGameCtnDeck& deck) { return deck.Name.GetText(); });
    return found == Decks.end() ? nullptr : &*found;
}

CSystemPackDesc* CGameCtnChallenge::GetModPack(const SGameCtnMapOverrides& overrides) const
{
    const auto mod = std::ranges::find(overrides.Mods, Identifier.Collection, &SGameCtnMapOverrides::SMod::Collection);
    // The override counts only if it has a pack. It then wins if the map has no mod of its own, or
    // if AreMapModsReplaced is set.
    const bool isOverridden =
        mod != overrides.Mods.end() && mod->Pack && (!ModPackDesc || overrides.AreMapModsReplaced);
    return isOverridden ? mod->Pack.Get() : ModPackDesc.Get();
}

CSystemPackDesc* CGameCtnChallenge::GetMusicPack(const SGameCtnMapOverrides& overrides) const
{
    const bool isOverridden = overrides.Music && (!CustomMusicPackDesc || overrides.IsMapMusicReplaced);
    return isOverridden ? overrides.Music.Get() : CustomMusicPackDesc.Get();
}

// Lists skins first, then the mod, the music and the media of cut scenes. Packs are told apart by
// address, so one that several blocks use appears once, at its first place.
CGameCtnChallenge::FPacks CGameCtnChallenge::CollectPacks(const SGameCtnMapOverrides& overrides) const
{
    FPacks packs;
    std::unordered_set<const CMwNod*> known;
    const auto add = [&](CSystemPackDesc* pack) {
        if (pack && known.insert(pack).second) packs.emplace_back(pack);
    };
    for (const auto& block : Blocks) {
        if (!block->Skin) continue;
        add(block->Skin->PackDesc.Get());
        add(block->Skin->ParentPackDesc.Get());
    }
    add(GetModPack(overrides));
    add(GetMusicPack(overrides));
    std::vector<CMwNodRef<CSystemPackDesc>> media;
    // The cast is not checked at run time, so these five fields must hold objects of
    // CGameMapCutScene.
    for (CMwNod* clip :
         { ClipIntro.Nod(), ClipPodium.Nod(), ClipGroupInGame.Nod(), ClipGroupEndRace.Nod(), ClipGroupGamePlay.Nod() })
        if (clip) static_cast<CGameMapCutScene*>(clip)->CollectFileRefs(media);
    for (const auto& file : media) add(file.Get());
    return packs;
}

CGameCtnChallenge::SDependencies CGameCtnChallenge::CollectDependencies(const SGameCtnMapOverrides& overrides) const
{
    SDependencies all{ .Packs = CollectPacks(overrides), .Files = {} };
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    if (!catalog) return all;
    // Holds articles as well as files, so that a model placed many times is examined once.
    std::unordered_set<const CMwNod*> known;
    const auto add = [&](CSystemFid& file) {
        if (known.insert(&file).second) all.Files.emplace_back(&file);
    };
    // Lists the files of all items, but the files of blocks only if players or a title have brought the blocks: the
    // game's own blocks are on every machine, but other players may have another version of the title. Blocks and items
    // that are not the game's own also bring along the files that they need, except for the game's own files, and for
    // files that may not be shared.
    const auto isShared = [](const CSystemFid& file) { return CSystemEngine::s_Instance && IsMadeByPlayers(file); };
    const auto addModel = [&](const SGameCtnIdentifier& ident, bool isItem) {
        const CGameCtnArticle* const article = catalog->FindArticle(ident);
        if (!article || !known.insert(article).second || !article->CollectorFid) return;
        CSystemFid& file = *article->CollectorFid;
        const bool isOfUser = isShared(file);
        if (isItem || isOfUser) add(file);
        if (!isOfUser) return;
        std::vector<CFastStringInt> missing;
        for (const auto& needed : CollectFilesOfModel(file, &missing)) {
            if (known.contains(needed.Get()) || !isShared(*needed)) continue;
            if (IsInFolderOfMapItems(*needed) || IsSharedWithItem(*needed, file))
                add(*needed);
            else
                LogUnsharedFile(*needed, '"' + ToUtf8(file.FileName) + '"');
        }
    };
    // Items go first: an article used by both an item and a block is then treated as an item, and
    // its file is listed even if it is the game's own.
    for (const auto& item : AnchoredObjects) addModel(item->Identifier, true);
    for (const auto& block : Blocks) addModel(block->Identifier, false);
    return all;
}
