// Takes the edited map back to a former state, or forth again. Blocks and items that are the same in both states keep
// their objects. What belongs to no undo step, such as lanes and decals that are drawn by hand, stays as it is.
// RestoreBlocks, RestoreItems and RestoreOffZone return whether the course has changed. A new skin does not change the
// course.
#include "core/gm/gm_real.h"
#include "core/scoped_value.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/undo_stack.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/terrain/genealogy_relations.h"
#include "game/map_editor/block_editor/block_editor.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/selection/outlines.h"
#include "game/map_editor/tools/map_extras.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "plug/character/char_phy_special_property.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"

#include <algorithm>
#include <map>
#include <unordered_map>

namespace {

// Undoing changes of blocks.

// Returns whether both objects would be saved as the same bytes.
bool IsSameNod(CMwNod* a, CMwNod* b)
{
    const auto save = [](CMwNod& nod) {
        CClassicBufferMemory file;
        CSystemArchiveNod::SaveNodToBuffer(file, nod);
        return std::move(file.Bytes);
    };
    return a == b || (a && b && save(*a) == save(*b));
}

bool IsSameSkin(const CGameCtnBlockSkin* a, const CGameCtnBlockSkin* b)
{
    const auto isSame = [&](CMwNodRef<CSystemPackDesc> CGameCtnBlockSkin::*pack) {
        return (a ? (a->*pack).Get() : nullptr) == (b ? (b->*pack).Get() : nullptr);
    };
    return isSame(&CGameCtnBlockSkin::PackDesc) && isSame(&CGameCtnBlockSkin::ParentPackDesc);
}

bool IsSameBlock(const CGameCtnBlock& a, const CGameCtnBlock& b)
{
    return a.Identifier.Id == b.Identifier.Id && a.Coord == b.Coord && a.Dir == b.Dir &&
           a.Flags.IsGround == b.Flags.IsGround && a.Flags.VariantIndex == b.Flags.VariantIndex &&
           a.Flags.MobilIndex == b.Flags.MobilIndex && a.Flags.MobilVariantIndex == b.Flags.MobilVariantIndex &&
           a.Flags.Editable == b.Flags.Editable;
}

void TakeWhatItHeld(CGameCtnBlock& block, const CGameCtnBlock& former)
{
    block.CopySkinAndPropertiesFrom(former);
    block.DecalTypeId = former.DecalTypeId;
    block.DecalIntensity = former.DecalIntensity;
    block.DecalIndex = former.DecalIndex;
}

// Gives a block that stays where it is its former skin, properties and decal. Returns true if this changes the course,
// because the block had another WaypointSpecialProperty or CharPhySpecialProperty.
bool ChangeBack(CMapGrid& grid, CGameCtnBlock& block, const CGameCtnBlock& former)
{
    const bool isDriven = !IsSameNod(block.CharPhySpecialProperty.Get(), former.CharPhySpecialProperty.Get()) ||
                          !IsSameNod(block.WaypointSpecialProperty.Get(), former.WaypointSpecialProperty.Get());
    const bool isSeen = !IsSameSkin(block.Skin.Get(), former.Skin.Get()) || block.DecalIndex != former.DecalIndex;
    TakeWhatItHeld(block, former);
    if (isSeen) block.ApplySkin(), grid.Scene.QueueBlockToRebuild(&block);
    return isDriven;
}

// Returns the cells that a block of a former state covers.
std::vector<GmNat3> GetCells(const CGameCtnBlock& former)
{
    std::vector<GmNat3> cells;
    const CGameCtnBlockInfoVariant* const variant = former.GetVariant();
    for (u32 i = 0; variant && i < variant->BlockUnitInfos.size(); ++i)
        cells.push_back(CMapGrid::GetUnitCell(*variant, i, former.Coord, former.Dir));
    return cells;
}

// Returns whether the block `former`, which is to come back, shares cells with others. All blocks that do not belong to
// the restored state are gone by then, except clips.
bool SharesCells(const CMapGrid& grid, const CGameCtnBlock& former)
{
    return std::ranges::any_of(GetCells(former), [&](const GmNat3& cell) {
        const CGameCtnBlock* const there = grid.GetBlockAt(cell);
        return there && !there->IsTerrain() && !there->IsClip();
    });
}

void PlaceFormerBlock(CEditedMap& map, const CGameCtnBlock& former)
{
    if (!former.BlockInfo) return;
    const CScopedValue mixes(map.HackMixMapping, map.HackMixMapping || SharesCells(GetGrid(map), former));
    CGameCtnBlock* const block = map.PlaceBlockRaw(*former.BlockInfo, nullptr, GetPlace(former), false);
    if (!block) return;
    block->Dir = former.Dir; // placing may have chosen another direction or look
    block->Flags = former.Flags;
    TakeWhatItHeld(*block, former);
}

bool HasSameGround(const CEditedMap& map, const CGameCtnChallenge& state, const GmNat3& cell)
{
    const CGameCtnZoneGenealogy *now = GetGrid(map).GetTerrainCell(cell), *then = state.GetTerrainCell(cell.x, cell.z);
    return !now || !then || IsSameGenealogy(*now, *then);
}

// The blocks that have to be placed, in the order of the state. Blocks that have replaced others come last.
using MissingBlocks = std::map<std::pair<bool, size_t>, CMwNodRef<CGameCtnBlock>>;
MissingBlocks RemoveSurplusBlocks(CEditedMap& map, const CGameCtnChallenge& state, bool* isOtherCourse)
{
    // Indices into state.Blocks, by the key of the block's cell. Equal blocks in one cell keep their order.
    std::multimap<u64, size_t> former;
    for (size_t i = 0; i < state.Blocks.size(); ++i)
        if (const CGameCtnBlock& block = *state.Blocks[i]; !block.IsTerrain() && !block.IsClip())
            former.emplace(GetCellKey(block.Coord), i);
    std::vector<CMwNodRef<CGameCtnBlock>> surplus;
    // For each block of `state`, the place of the same block in the map's list, or kNone if the map lacks it.
    constexpr size_t kNone = size_t(-1);
    std::vector<size_t> places(state.Blocks.size(), kNone);
    const auto& blocks = map.Challenge->Blocks;
    for (size_t place = 0; place < blocks.size(); ++place) {
        const CMwNodRef<CGameCtnBlock>& block = blocks[place];
        if (block->IsTerrain()) continue;
        const bool hasSameGround = HasSameGround(map, state, block->Coord);
        if (block->IsClip() && hasSameGround) continue;
        const auto [first, last] = former.equal_range(GetCellKey(block->Coord));
        const auto same =
            std::find_if(first, last, [&](const auto& it) { return IsSameBlock(*state.Blocks[it.second], *block); });
        if (same != last && (!block->Flags.IsGround || hasSameGround)) {
            // Blocks of the puzzle's author are not changed back: if `state` is a saved solution, the author may have
            // given them other skins or properties since.
            const bool isAuthors = IsOriginalGroundFixed(map) && IsBlockFixed(map, *block);
            if (!isAuthors) *isOtherCourse |= ChangeBack(GetGrid(map), *block, *state.Blocks[same->second]);
            places[same->second] = place;
            former.erase(same);
        } else
            surplus.push_back(block);
    }
    *isOtherCourse |= !surplus.empty() || !former.empty();
    // If blocks share a cell, the one that comes last in the list covers the others. So a block is placed again, too,
    // if one that it covers in `state` is missing, or comes after it in the map's list.
    MissingBlocks missing;
    std::unordered_map<u64, size_t> lastPlaces; // for each cell, the highest of `places` so far
    for (size_t i = 0; i < places.size(); ++i) {
        CMwNodRef<CGameCtnBlock> block = state.Blocks[i];
        if (block->IsTerrain() || block->IsClip()) continue;
        const std::vector<GmNat3> cells = GetCells(*block);
        const auto isOutOfOrder = [&](const GmNat3& cell) { return lastPlaces[GetCellKey(cell)] > places[i]; };
        const bool stays = places[i] != kNone && std::ranges::none_of(cells, isOutOfOrder);
        for (const GmNat3& cell : cells) lastPlaces[GetCellKey(cell)] = stays ? places[i] : kNone;
        if (stays) continue;
        if (places[i] != kNone) surplus.push_back(block = blocks[places[i]]);
        missing.emplace(std::pair(bool(block->Flags.HasReplacementUnits), i), block);
    }
    const CMapGrid::CBlockRemovalBatch removals(GetGrid(map));
    for (size_t i = surplus.size(); i-- > 0;) {
        map.DirtyCells.Add(surplus[i]->Coord);
        if (!map.RemoveBlockRaw(*surplus[i], false, false)) GetGrid(map).RemoveBlock(surplus[i].Get());
    }
    return missing;
}

bool RestoreGround(CEditedMap& map, const CGameCtnChallenge& state)
{
    bool isOther = false;
    CMapGrid& grid = GetGrid(map);
    std::vector<CGameCtnBlock*> surplus;
    std::vector<const CGameCtnBlock*> missing;
    for (u32 x = 0; x < grid.GetSize().x; ++x)
        for (u32 z = 0; z < grid.GetSize().z; ++z) {
            if (HasSameGround(map, state, { x, 0, z })) continue;
            isOther = true;
            grid.GetTerrainCell({ x, 0, z })->CopyFrom(*state.GetTerrainCell(x, z));
            if (CGameCtnBlock* const block = grid.GetTerrainBlockAt(x, z)) {
                MarkCellsBeforeRemoval(map, *block);
                surplus.push_back(block);
            }
            if (const CGameCtnBlock* const block = state.Grid->GetTerrainBlockAt(x, z)) missing.push_back(block);
        }
    grid.RemoveBlocks(surplus);
    for (const CGameCtnBlock* const block : missing) PlaceFormerBlock(map, *block);
    grid.FillDefaultGround(); // fills the empty columns, because undo states do not store the default ground
    map.Changes.Ground |= !surplus.empty();
    return isOther;
}

} // namespace

bool RestoreBlocks(CEditedMap& map, const CGameCtnChallenge& state)
{
    bool isOtherCourse = false;
    const CMapGrid::CPylonUpdateBatch pylons(GetGrid(map));
    CellKeys cells; // collects the cells of removed blocks, but nobody reads them, so the items and lanes there stay
    const CScopedValue together(map.CellsLosingItemsAndLanes, &cells);
    const CScopedValue crossing(map.PlacesRoadsOverSameRoads, true);
    const MissingBlocks missing = RemoveSurplusBlocks(map, state, &isOtherCourse);
    isOtherCourse |= RestoreGround(map, state);
    for (const auto& [order, block] : missing) PlaceFormerBlock(map, *block);
    for (CDirtyCells* const cells : { &map.DirtyCells, &map.ClipCells })
        while (const auto cell = cells->Pop())
            // Mends clips only, because roads have their former shapes already.
            GetGrid(map).FixCellClip(*cell);
    map.MustFit.clear();
    ReattachItemsToBlocks(map);
    return isOtherCourse;
}

// Undoing changes of items.

namespace {

bool IsSameItem(const CGameCtnAnchoredObject& a, const CGameCtnAnchoredObject& b)
{
    constexpr float kTolerance = 0.00001f;
    const auto isNear = [](float x, float y) { return std::abs(x - y) <= kTolerance * std::abs(y); };
    const GmVec3 &from = a.RelativeOrAbsolutePosition, &to = b.RelativeOrAbsolutePosition;
    return a.Identifier.Id == b.Identifier.Id && a.Identifier.Collection == b.Identifier.Collection &&
           a.BlockUnitCoord == b.BlockUnitCoord && a.AnchorTreeId == b.AnchorTreeId && a.PivotIndex == b.PivotIndex &&
           std::abs(a.Yaw - b.Yaw) < kTolerance && std::abs(a.Pitch - b.Pitch) < kTolerance &&
           std::abs(a.Roll - b.Roll) < kTolerance && isNear(from.x, to.x) && isNear(from.y, to.y) &&
           isNear(from.z, to.z);
}

using CItems = std::vector<CGameCtnAnchoredObject*>;
struct SItemLinks {
    CGameCtnAnchoredObject* Item;
    CItems Others; // the items that `Item` is linked to in the state, sorted
};
// Returns the items whose links to other items must change, each with the links that it has in `state`. `now` tells
// which item of the map stands for an item of `state`. If two equal items are at the same place, `now` may name either
// of them.
std::vector<SItemLinks> ListChangedLinks(const CGameCtnChallenge& state, const auto& now)
{
    std::vector<SItemLinks> changed;
    for (const auto& item : state.AnchoredObjects) {
        CGameCtnAnchoredObject* const mine = now.at(item.Get());
        if (mine->GetLinkedObjects().empty() && item->GetLinkedObjects().empty()) continue;
        CItems others, former = mine->GetLinkedObjects();
        for (const CGameCtnAnchoredObject* const other : item->GetLinkedObjects()) others.push_back(now.at(other));
        std::ranges::sort(others);
        std::ranges::sort(former);
        if (others != former) changed.push_back({ mine, std::move(others) });
    }
    return changed;
}

// Gives the map the items of the state. Missing ones are taken from the state itself, with all that they hold.
bool RestoreItems(CEditedMap& map, const CGameCtnChallenge& state)
{
    bool isOtherCourse = false;
    auto& items = map.Challenge->AnchoredObjects;
    // The map's items by their cells. Items that the state has, too, are taken out below. Items in one cell keep the
    // order of the map, so that most are found at the first try.
    std::multimap<u64, CGameCtnAnchoredObject*> surplus;
    for (const auto& item : items) surplus.emplace(GetCellKey(item->BlockUnitCoord), item.Get());
    // For each item of the state: the same item on the map or, if the map lacks it, the state's own item.
    std::unordered_map<const CGameCtnAnchoredObject*, CGameCtnAnchoredObject*> now;
    std::vector<CMwNodRef<CGameCtnAnchoredObject>> missing;
    for (const auto& item : state.AnchoredObjects) {
        const auto [first, last] = surplus.equal_range(GetCellKey(item->BlockUnitCoord));
        const auto same = std::find_if(first, last, [&](const auto& it) { return IsSameItem(*item, *it.second); });
        now.emplace(item.Get(), same == last ? item.Get() : same->second);
        if (same == last) {
            missing.push_back(item);
            continue;
        }
        auto& waypoint = same->second->WaypointSpecialProperty;
        isOtherCourse |= !IsSameNod(waypoint.Get(), item->WaypointSpecialProperty.Get());
        waypoint = item->WaypointSpecialProperty;
        // Both items are at the same place except for rounding. Copying the exact numbers keeps items from drifting
        // when the user often goes back and forth.
        same->second->RelativeOrAbsolutePosition = item->RelativeOrAbsolutePosition;
        surplus.erase(same);
    }
    isOtherCourse |= !surplus.empty() || !missing.empty();
    const std::vector<SItemLinks> links = ListChangedLinks(state, now);
    for (const auto& [cell, item] : surplus) RemoveAnchoredObject(map, item, false);
    CMapStage* const stage = map.GameScene ? map.GameScene->Stage.get() : nullptr;
    for (const auto& item : missing) {
        items.push_back(item);
        GetGrid(map).PlaceLoadedItem(*item);
        if (stage && item->ObjectInfo) stage->AddAnchoredObjectMobil(*item);
    }
    for (const auto& [item, others] : links) {
        for (CGameCtnAnchoredObject* const former : CItems(item->GetLinkedObjects()))
            if (!std::ranges::binary_search(others, former)) CGameCtnAnchoredObject::Unlink(*item, *former);
        for (CGameCtnAnchoredObject* const other : others) CGameCtnAnchoredObject::Link(*item, *other);
    }
    return isOtherCourse;
}

bool RestoreOffZone(CEditedMap& map, const SGameCtnBoxVolume& former)
{
    SGameCtnBoxVolume& volume = map.Challenge->OutOfZoneVolume;
    if (volume.Steps == former.Steps && volume.Boxes == former.Boxes) return false;
    volume = former;
    return map.Changes.OffZone = true;
}

} // namespace

void CGameCtnEditorCommon::AutoSave()
{
    const CPreviewHider withoutPreview(*this);
    if (App) App->UndoStack->PushState(std::exchange(Map.MapExtrasChanges, {}));
}

void CGameCtnEditorCommon::UndoRedo(bool isUndo)
{
    if (!App || !HasMap()) return;
    const CPreviewHider withoutPreview(*this);
    const SGameCtnChallengeUndoStack::FMapExtrasChanges changes = App->UndoStack->GetMapExtrasChanges(isUndo);
    const CMwNodRef<CGameCtnChallenge> state = App->UndoStack->RestoreState(isUndo);
    if (!state) return;
    CMapGrid::PrepareFormerStateToCompare(*state, *Challenge);
    const CScopedValue isKnown(Map.IsRecordingMapExtras, true); // keeps these changes out of the next undo step
    const bool wereToolsPaused = m_AreToolsPaused;
    PauseTools(true); // tools know lanes and items by their places in the map's lists, which change here
    bool isOtherCourse = RestoreBlocks(Map, *state);
    isOtherCourse |= RestoreItems(Map, *state);
    if (RestoreOffZone(Map, state->OutOfZoneVolume)) {
        isOtherCourse = true;
        if (Features & kOffZoneFeature && Modes.Place != EPlaceMode::OffZone) SetPlaceMode(EPlaceMode::OffZone);
    }
    const auto apply = [this](SGameCtnChallengeUndoStack::FMapExtrasChanges changes, bool isTakenBack) {
        if (isTakenBack) std::ranges::reverse(changes);
        for (const auto& change : changes) ApplyMapExtrasChange(*this, *change, isTakenBack);
    };
    apply(std::exchange(Map.MapExtrasChanges, {}), true); // takes back the changes that are in no step yet
    apply(changes, isUndo);
    // If the map is not validated, the course counts as changed, too: otherwise the map would not get back the results
    // of the restored state. It has lost them if plug-ins have changed the course and then changed it back.
    isOtherCourse |= !Challenge->IsValidated();
    MarkChanged(isOtherCourse ? EChange::Course : EChange::Looks);
    App->UndoStack->OnRestored();
    OutlineSelectionOrPickableBlocks(*this);
    PauseTools(wereToolsPaused);
}
