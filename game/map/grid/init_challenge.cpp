// Prepares a map for being played or edited, and undoes this afterwards.
#include "core/log.h"
#include "core/text/text.h"
#include "game/current_game.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/catalog.h"
#include "game/map/cut_scene.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "scene/scene3d.h"
#include "system/load_progress.h"

#include <algorithm>

constexpr u32 kMaxSize = 255; // files keep the cells of blocks as bytes

// Finds the decoration of a map. A map that names none gets the only decoration of its environment, or else the default
// one, and names it from then on. If the named decoration is missing, the map shows the default one in its place.
void CGameCtnChallenge::FindDecoration(CGameCtnChapter& chapter, const SGameCtnMapOverrides& overrides)
{
    CSystemPackDesc* const modPack = GetModPack(overrides);
    const bool isNamed = DecorationIdentifier.Id.IsAssigned();
    Decoration = CGameCtnDecoration::ActivateById(DecorationIdentifier, modPack);
    const auto tryIdent = [&](const SGameCtnIdentifier& ident) {
        Decoration = CGameCtnDecoration::ActivateById(ident, modPack);
        if (Decoration && !isNamed) DecorationIdentifier = ident;
    };
    const CGameCtnArticle* const single = chapter.GetSingleDecorationArticle();
    if (!Decoration && !isNamed && single) tryIdent(single->Ident);
    if (Decoration) return;
    if (const auto ident = Collection->GetDefaultDecorationIdent()) tryIdent(*ident);
    if (!isNamed) return;
    Log("[Map] Missing decoration \"" + GetDecorationName() + '"');
    MarkIncomplete();
    m_StandIn = Decoration;
}

bool CGameCtnChallenge::BindCollection(CGameCtnChapter& chapter, const SGameCtnMapOverrides& overrides)
{
    if (!Collection || !Decoration) { // if both are set, an editor has chosen them
        const CMwNodRef<CGameCtnCollection> collection = NodAs<CGameCtnCollection>(chapter.LoadCollection().Get());
        if (!collection) return false;
        Collection = collection;
        FindDecoration(chapter, overrides);
    }
    const CGameCtnDecorationSize* const size = Decoration ? Decoration->DecoSize.Get() : nullptr;
    if (!size || std::max({ size->SizeX, size->SizeY, size->SizeZ, size->BaseHeight }) > kMaxSize) return false;
    Size = { size->SizeX, size->SizeY, size->SizeZ };
    return true;
}

bool CGameCtnChallenge::TryLoadScene(const SGameCtnMapOverrides& overrides)
{
    CGameCtnChapter* const chapter = GetChapter();
    const bool hasScene = chapter && BindCollection(*chapter, overrides) && Decoration->DecoSize->Scene.GetOrLoad();
    // BindCollection has set Collection and Decoration only to look for the scene. Clears them, so that InitChallenge
    // activates the decoration again: until then, another map with another decoration may be shown.
    Collection = {};
    Decoration = m_StandIn = {};
    return hasScene;
}

void CGameCtnChallenge::InitChallenge(const SGameCtnMapOverrides& overrides, bool useBaked)
{
    ClearBlocks(false);
    CGameCtnChapter* const chapter = GetChapter();
    if (!chapter || !chapter->CollectionId.IsAssigned()) return;
    Log("[GameCtnApp] init challenge '" + ToUtf8(MapName) + "', '" + GetUidText() + "', env= " + GetCollectionName() +
        ", deco= " + GetDecorationName());
    if (!BindCollection(*chapter, overrides)) {
        Log("[Map] \"" + ToUtf8(MapName) +
            "\" cannot be built, because its environment or decoration is missing or damaged");
        Collection = {};
        Decoration = m_StandIn = {};
        return;
    }
    const bool isBaked = useBaked && !BakedBlocks.empty();
    BakedMode = isBaked ? EBaked::InUse : EBaked::Rebuilt;
    Collection->BuildArticleLists();
    Grid = std::make_shared<CMapGrid>(*this);
    CMapGrid& grid = *Grid;
    grid.ResolveBlockModels();
    if (isBaked) grid.AssignBakedClips();
    if (!CheckpointsKnown) UpdateCheckpointCoords();
    if (!Collection->DefaultZone) return;

    if (!BlockStock) BlockStock = new CGameCtnCollectorList;
    grid.InitTerrainCells();
    // Removes the clips, because those that are needed are placed anew.
    std::erase_if(Blocks, [](const auto& block) { return block->IsClip(); });
    grid.PrepareBlockModels();
    const CMapGrid::EUpdates updates = isBaked ? CMapGrid::EUpdates::None : CMapGrid::EUpdates::All;
    grid.AddTerrainBlocks(updates);
    if (isBaked) grid.AddBakedTerrain();
    grid.FillDefaultGround(); // new maps have no ground yet, and files keep plain ground out of `Blocks`
    const CMapGrid::CPylonUpdateBatch pylons(grid);
    grid.AddNonTerrainBlocksToGrid(updates);
    grid.ApplyTerrainModifiers();
    isBaked ? grid.AddBakedClipsAndPylons() : grid.ResolveClips();
    // items are placed after the clips, because items can stand on clips, too
    for (const auto& item : AnchoredObjects) grid.PlaceLoadedItem(*item);
    ComputeOffZone();
    if (!ThumbnailCamera.IsSet()) ThumbnailCamera = grid.GetDefaultThumbnailCamera(ThumbnailCamera);
    CleanBlockStock();
}

void CGameCtnChallenge::ClearBlocks(bool alsoRemoveBlocks)
{
    if (!alsoRemoveBlocks) RebuildBakedBlocks();
    if (!alsoRemoveBlocks && Collection && Decoration)
        m_HeaderValues = { GetPackMask(), GetContentHash(), GetMoodName() };
    // The map may be saved later, so `Blocks` must not hold blocks that can be computed from others.
    if (BakedMode != EBaked::Unused)
        std::erase_if(Blocks, [&](const auto& block) { return !IsBlockKeptWhenBaked(*block); });
    BakedMode = EBaked::Unused;
    if (alsoRemoveBlocks) {
        Blocks.clear();
        TerrainCells.clear();
    }
    if (!Grid) return;
    for (auto* blocks : { &Blocks, &BakedBlocks })
        for (const auto& block : *blocks) {
            block->ReleaseMobils();
            block->BlockUnits.clear();
            block->BlockInfo = {};
            block->IsCovered = false;
            block->SceneIndex = -1;
            block->AppliedTerrainModifierId = {};
        }
    for (const auto& item : AnchoredObjects) item->ObjectInfo = {};
    Grid.reset();
    if (Decoration) Decoration->Reset();
    Decoration = m_StandIn = {};
    Collection = {};
}

void CGameCtnChallenge::RebuildBakedBlocks()
{
    if (BakedMode == EBaked::Rebuilt && Grid) Grid->RebuildBakedBlocks();
}

// In old maps, a cut scene named "OffZone" marks the cells where nobody may drive: these cells start the cut scene.
// Takes the cells from the cut scene, and puts them into OutOfZoneVolume if that volume is empty, because editors
// change only OutOfZoneVolume.
void CGameCtnChallenge::ComputeOffZone()
{
    if (!ClipGroupGamePlay) return;
    auto* const clips = static_cast<CGameMapCutScene*>(ClipGroupGamePlay.Nod());
    const std::vector<GmNat3> cells = clips->TakeTriggerCells(u"OffZone");
    if (cells.empty() || !OutOfZoneVolume.Boxes.empty()) return;
    SGameCtnBoxVolume::SGrid marked(Size);
    for (const GmNat3& cell : cells)
        if (Grid->IsInSize(cell)) marked.At(cell.x, cell.y, cell.z) = 1;
    OutOfZoneVolume.ExtractBoxes(std::move(marked), { 1, 1, 1 }, {});
    OutOfZoneVolume.Scale({ 3, 1, 3 });
}

static void GiveUp(CGameCtnArticle& article)
{
    article.NbAvailableCurrent = article.NbAvailableMax = 0;
    article.UpdateAmountString({ .Max = true });
}

void CGameCtnChallenge::CleanBlockStock()
{
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    std::erase_if(BlockStock->Stocks, [&](const SGameCtnIdentifier& ident) {
        CGameCtnArticle* const article = catalog->FindArticle(ident);
        if (article && article->IsBlockInfo()) return false;
        if (article) GiveUp(*article);
        return true;
    });
}

void CGameCtnChallenge::ReleaseBlockStock()
{
    if (!BlockStock) return;
    const CGameCtnCatalog* const catalog = Collection ? CurrentGame().Catalog.Get() : nullptr;
    for (const SGameCtnIdentifier& ident : std::exchange(BlockStock->Stocks, {}))
        if (CGameCtnArticle* article = catalog ? catalog->FindArticle(ident) : nullptr) GiveUp(*article);
}
