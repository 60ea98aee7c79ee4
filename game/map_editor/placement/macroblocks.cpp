/*
 * Places a macroblock, a saved group of blocks, items, lanes, decals, clips, animation slots and
 * off-zone, on the map in one step and in any of the four directions. PlaceMacroblock prepares the
 * model, shapes the ground where the macroblock asks for it, and then lets a CMacroblockPlacer
 * turn and add the parts. Blocks have to come first, because skins, event cards and items find
 * their blocks by looking into the turned cells. The parts are cloned or copied, so that later
 * changes on the map do not reach the model. CanPlaceMacroblock answers beforehand whether the
 * whole group fits and is in stock; PlaceMacroblock itself does not ask it.
 */
#include "game/map_editor/placement/macroblocks.h"

#include "core/gm/gm_real.h"
#include "core/scoped_value.h"
#include "game/clips/clip_group.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/catalog/article.h"
#include "game/map/document/challenge.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/terrain.h"
#include "game/map_editor/tools/map_extras.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "plug/anim/anim_file.h"
#include "plug/character/char_phy_special_property.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "scene/decals/decals_manager.h"
#include "scene/decals/layer.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"

#include <algorithm>

// Prepares the model on first use and remembers that in Initialized. The flag is set after the
// last step has succeeded, so a model that failed is tried again at the next call. Callers
// dereference GeneratedBlockInfo without a check, so they have to call this first and stop if it
// returns false.
bool IsMacroblockModelOffered(CGameCtnCollection& collection, CGameCtnMacroBlockInfo& macroblock)
{
    if (macroblock.Connected && macroblock.Initialized) return true;
    if (!collection.ConnectMacroBlock(macroblock)) return false;
    CGameCtnBlockInfoClassic* const all = macroblock.Initialize();
    if (!all) return false;
    collection.PrepareBlockInfo(all);
    return macroblock.Initialized = true;
}

// Adds up the need per article before comparing, because several blocks can draw on the same
// article. With three blocks of an article of which two are left, each block alone would pass, but
// 3 <= 2 fails. Pillars cost nothing, and kinds of editor other than Puzzle have no limit.
static bool HasStockFor(const CEditedMap& map, const CGameCtnMacroBlockInfo& macroblock)
{
    if (map.Kind != CEditedMap::EMapEditor::Puzzle) return true;
    std::unordered_map<const CGameCtnArticle*, u32> needed;
    for (const CGameCtnMacroBlockInfo::SBlock& block : macroblock.Blocks)
        if (!block.BlockInfo->IsPillar) ++needed[map.Challenge->Collection->FindBlockInfoArticle(block.Ident)];
    // Blocks without an article are gathered under the null key, and one of them is enough to
    // refuse the macroblock.
    return std::ranges::all_of(
        needed, [](const auto& each) { return each.first && each.second <= each.first->NbAvailableCurrent; });
}

// Tests the generated block in place of the single parts, so one call of CanPlaceBlock covers the
// whole shape. The stock is looked at last, so a reason why the place does not fit is kept. If the
// model cannot be prepared, the answer is no, without a reason.
SBlockPlacementCheck CanPlaceMacroblock(CEditedMap& map, CGameCtnMacroBlockInfo& macroblock, const GmNat3& cell,
                                        u32 dir, bool noDestruction)
{
    if (!IsMacroblockModelOffered(*map.Challenge->Collection, macroblock)) return { .Dir = dir };
    SBlockPlacementCheck check = map.CanPlaceBlock(*macroblock.GeneratedBlockInfo, cell, dir, noDestruction);
    if (check.CanPlace && !HasStockFor(map, macroblock)) check.CanPlace = Refuse(&check.Reason, u"Out of stock!");
    return check;
}

namespace {

// Puts the parts of a macroblock where they belong once it is turned.
class CMacroblockPlacer {
public:
    // Members are initialised in the order of their declarations, and several are computed from
    // earlier ones: m_Grid from m_Map, m_Place from m_Grid and m_Size, m_WorldPlace from m_Place.
    // Keep that order when adding or moving members. The map must have a Challenge.
    CMacroblockPlacer(CEditedMap& map, CGameCtnMacroBlockInfo& macroblock, const GmNat3& cell, u32 dir)
        : m_Edited(map), m_Map(*map.Challenge), m_Grid(*m_Map.Grid), m_Macroblock(macroblock), m_Coord(cell),
          m_Dir(dir), m_Size(macroblock.GetSize()), m_Place(m_Grid.GetCellGeometry().BlockLocation(cell, dir, m_Size)),
          m_WorldPlace(m_Place, m_Place.Transl - GmVec3{ 0, m_Grid.GetGroundOffset(), 0 })
    {
    }
    const GmIso4& GetWorldPlace() const { return m_WorldPlace; }

    // These methods are const although they change the map: the placer holds references to it, and
    // its own members stay as they are.
    u32 PlaceBlocks() const;
    void ApplySkins() const;
    void ApplyEventCards() const;
    u32 PlaceItems() const;
    void AddDecals() const;
    void AddClips(CMwNodRef<CGameCtnMediaClipGroup>& group, const CMwNodRef<CGameCtnMediaClipGroup>& added) const;
    void AddAnimationSlots() const;
    void AddOffZone() const;

private:
    // A block of the macroblock with its cell and direction on the map, already turned. It refers
    // to the block and the variant without owning them, so the macroblock must outlive it.
    struct SPart {
        SPart(const CGameCtnMacroBlockInfo::SBlock& block, const CGameCtnBlockInfoVariant& variant, const GmNat3& coord,
              u32 dir)
            : Block(block), Variant(variant), Coord(coord), Dir(dir)
        {
        }
        std::vector<GmNat3> GetCells() const
        {
            std::vector<GmNat3> cells;
            for (u32 unit = 0; unit < Variant.BlockUnitInfos.size(); ++unit)
                cells.push_back(CMapGrid::GetUnitCell(Variant, unit, Coord, Dir));
            return cells;
        }
        const CGameCtnMacroBlockInfo::SBlock& Block;
        const CGameCtnBlockInfoVariant& Variant;
        GmNat3 Coord;
        u32 Dir;
    };
    bool PlacePart(const SPart& part) const;
    // Turns the offset inside the box of the unturned macroblock, and then moves it to the target
    // cell. A negative turned offset still gives the right sum, because u32 addition wraps around:
    // 10 + u32(-1) is 9.
    GmNat3 GetCell(const GmInt3& offset) const
    {
        const GmInt3 turned = RotateUnitOffset(offset, m_Size, m_Dir);
        return { m_Coord.x + u32(turned.x), m_Coord.y + u32(turned.y), m_Coord.z + u32(turned.z) };
    }
    GmNat3 GetCell(const GmNat3& offset) const
    {
        return GetCell(GmInt3{ s32(offset.x), s32(offset.y), s32(offset.z) });
    }
    // Returns the lowest corner of the cells that a block will cover on the map.
    GmNat3 GetBlockCell(const CGameCtnMacroBlockInfo::SBlock& block, const CGameCtnBlockInfoVariant& variant) const;

    CEditedMap& m_Edited;
    CGameCtnChallenge& m_Map;
    CMapGrid& m_Grid;
    CGameCtnMacroBlockInfo& m_Macroblock;
    const GmNat3 m_Coord;
    const u32 m_Dir;
    // The size before turning, which the functions that turn places take together with m_Dir.
    const GmNat3 m_Size;
    const GmIso4 m_Place; // turns places in the macroblock into places on the map, for items and jump pads
    // Turns places in the macroblock into places on the map, for lanes, decals and animation slots. Unlike m_Place,
    // this one leaves out the ground offset, because the heights in the macroblock already include that.
    const GmIso4 m_WorldPlace;
};

// Turns each unit twice, first within its block and then with the macroblock, and takes the
// minimum afterwards. Turning just the block's own corner would not do, since another corner may
// be the lowest after the turn. If units at x 3 and 4 land at x 6 and 5, the block belongs at x 5.
GmNat3 CMacroblockPlacer::GetBlockCell(const CGameCtnMacroBlockInfo::SBlock& block,
                                       const CGameCtnBlockInfoVariant& variant) const
{
    // Starts at the highest value, so that the first unit replaces it on each axis. The axes are
    // compared separately, so the result can be a cell that no unit covers, as with an L-shaped
    // block.
    GmNat3 lowest{ 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF };
    for (u32 unit = 0; unit < variant.BlockUnitInfos.size(); ++unit) {
        const GmNat3 cell = GetCell(CMapGrid::GetUnitCell(variant, unit, block.Coord, block.Dir % 4));
        lowest = { std::min(lowest.x, cell.x), std::min(lowest.y, cell.y), std::min(lowest.z, cell.z) };
    }
    return lowest;
}

// Works in passes: finds the place of each part and counts the parts per cell, clears the shared
// cells, and then places the parts. Returns how many blocks were really placed, which can be fewer
// than the macroblock has.
u32 CMacroblockPlacer::PlaceBlocks() const
{
    const CMapGrid::CPylonUpdateBatch pylons(m_Grid);
    std::vector<SPart> parts;
    std::unordered_map<u64, u32> uses; // for each cell, how many parts of the macroblock cover it
    for (const CGameCtnMacroBlockInfo::SBlock& block : m_Macroblock.Blocks) {
        const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
        // A block whose variant is not found is left out, and the others are still placed.
        if (!variant) continue;
        // The reference is good until the next emplace_back, which may move the parts in memory.
        const SPart& part =
            parts.emplace_back(block, *variant, GetBlockCell(block, *variant), AddCardinal(m_Dir, block.Dir % 4));
        for (const GmNat3& cell : part.GetCells()) ++uses[GetCellKey(cell)];
    }
    // Parts that share a cell must not remove each other when they are placed, so their cells are cleared before. With
    // HackMixMapping, nothing is removed, because all blocks can then share cells.
    const auto isShared = [&](const SPart& part) {
        return std::ranges::any_of(part.GetCells(), [&](const GmNat3& cell) { return uses[GetCellKey(cell)] > 1; });
    };
    // This needs a loop of its own. If parts A and B share a cell and the clearing for B came
    // after A was placed, it would remove A again.
    for (const SPart& part : parts)
        if (!m_Edited.HackMixMapping && isShared(part)) ClearCells(m_Edited, { part.Variant, part.Coord, part.Dir });
    u32 count = 0;
    for (const SPart& part : parts) {
        const bool shares = isShared(part);
        // Lets a sharing part enter cells that an earlier part has just taken. Both settings hold
        // for one part and then return to their former values, so parts with cells of their own
        // follow the user's setting of HackMixMapping.
        const CScopedValue mixes(m_Edited.HackMixMapping, m_Edited.HackMixMapping || shares);
        const CScopedValue crosses(m_Edited.PlacesRoadsOverSameRoads, shares);
        count += PlacePart(part);
    }
    // Runs once, after the last part, so that blocks adapt to the finished group and not to half
    // of it. The changed settings are out of scope by now.
    FixTransitions(m_Edited);
    return count;
}

bool CMacroblockPlacer::PlacePart(const SPart& part) const
{
    const CGameCtnMacroBlockInfo::SBlock& block = part.Block;
    // The skin is null because ApplySkins sets it later. Neighbours are not fixed here, since
    // PlaceBlocks does that for all parts together. No pillars are added either: a macroblock can
    // list them among its own blocks, as HasStockFor shows.
    CGameCtnBlock* const placed = m_Edited.PlaceBlockAt(*block.BlockInfo, nullptr,
                                                        { .Coord = part.Coord,
                                                          .Dir = part.Dir,
                                                          .MobilIndex = block.MobilIndex,
                                                          .MobilVariantIndex = block.MobilVariantIndex,
                                                          .VariantIndex = block.VariantIndex,
                                                          .IsGround = block.IsGround,
                                                          .Editable = m_Edited.IsPuzzleOrSimple() },
                                                        false, false);
    if (!placed) return false;
    // Adds 1 at most, even if the block has both properties.
    m_Edited.Changes.Others += block.WaypointProperty || block.CharPhyProperty;
    // The block gets a copy of its own. With a shared one, editing this waypoint would also change
    // the macroblock and each other place where it was used.
    if (block.WaypointProperty) placed->WaypointSpecialProperty = CloneNodViaArchive(*block.WaypointProperty);
    if (block.CharPhyProperty) {
        placed->CharPhySpecialProperty = CloneNodViaArchive(*block.CharPhyProperty);
        // This is an offset and not a position, so it is turned but not moved. Its length stays
        // the same wherever the macroblock stands.
        placed->CharPhySpecialProperty->JumpPadDestinationOffset.MultMat3(m_Place);
    }
    return true;
}

void CMacroblockPlacer::ApplySkins() const
{
    for (const auto& [skin, coord] : m_Macroblock.Skins) {
        CGameCtnBlock* const block = m_Grid.GetBlockAt(GetCell(coord));
        // If the macroblock's block could not be placed, the cell may hold ground instead, which
        // must not get the skin.
        if (!block || block->IsTerrain() || !skin) continue;
        block->Skin = CloneNodViaArchive(*skin);
        ++m_Edited.Changes.Others;
        // The block was placed without this skin, so what is shown of it has to be built again.
        m_Grid.Scene.QueueBlockToRebuild(block);
    }
}

void CMacroblockPlacer::ApplyEventCards() const
{
    for (const auto& [eventCards, coord] : m_Macroblock.UnitIdentifierLists) {
        const CGameCtnBlockUnit* const unit = m_Grid.GetBlockUnitAt(GetCell(coord));
        if (!unit) continue;
        // Event cards belong to a single unit of a block. The unit found in the cell is therefore
        // translated into its index within the block, by its offset.
        unit->Block->SetIdentifierList(unit->Block->FindUnitByOffset(unit->Offset), eventCards);
        ++m_Edited.Changes.Others;
    }
}

u32 CMacroblockPlacer::PlaceItems() const
{
    std::vector<CMwNodRef<CGameCtnAnchoredObject>> placed;
    u32 count = 0;
    for (const CGameCtnMacroBlockInfo::SItem& item : m_Macroblock.Items) {
        SItemPlacement place{ .AnchorTreeId = item.AnchorTreeId,
                              .Position = GmVec3(item.Position).MultIso4(m_Place),
                              .Yaw = WrapRealToRange(DirectionToAngle(m_Dir) + item.Yaw, -kPi, kPi),
                              .Pitch = item.Pitch,
                              .Roll = item.Roll,
                              .PivotIndex = item.PivotIndex };
        // Without a block, BlockCoord keeps its default kNoCell, and the item stands freely at
        // Position. With one, PlaceAnchoredObject looks for the anchor in the turned cell, and
        // returns null if no block is there.
        if (item.BlockCoord != CGameCtnMacroBlockInfo::kNoBlockCoord) place.BlockCoord = GetCell(item.BlockCoord);
        // Items that fail leave a null entry. ItemLinks names items by their index in the
        // macroblock, so skipping an entry would make later links join the wrong items.
        placed.emplace_back(item.ObjectInfo ? PlaceAnchoredObject(m_Edited, *item.ObjectInfo, place) : nullptr);
        count += bool(placed.back());
        if (placed.back() && item.WaypointProperty)
            placed.back()->WaypointSpecialProperty = CloneNodViaArchive(*item.WaypointProperty);
    }
    // Links are made after all items are placed, because a link can name an item that comes later
    // in the list. Pairs with an index out of range or an item that was not placed are passed
    // over.
    for (const auto& [first, second] : m_Macroblock.ItemLinks)
        if (std::max(first, second) < placed.size() && placed[first] && placed[second])
            CGameCtnAnchoredObject::Link(*placed[first], *placed[second]);
    return count;
}

// Adds the decals to the layer in the scene, and then stores that layer in the map. So without a
// scene, a decals manager or the folder of models, the map gets no decals.
void CMacroblockPlacer::AddDecals() const
{
    CGameScene* const scene = m_Edited.GameScene.Get();
    CScene3d* const scene3d = scene && scene->Stage ? scene->GetScene() : nullptr;
    auto* const manager = scene3d ? scene3d->GetManager<CSceneDecalsManager>() : nullptr;
    CSystemFids* const folder = m_Map.Collection->FolderDecalModels.Get();
    if (!manager || !folder) return;
    const std::vector<SBitmapDecal>& decals = m_Macroblock.DecalSet.GetDecals(*folder);
    if (decals.empty()) return;
    CMapStage& stage = *scene->Stage;
    if (!stage.Decals) stage.Decals = manager->CreateLayer(0);
    // The layer is archived below with this list of models, so new models must be in it before
    // that.
    for (const auto& model : m_Macroblock.DecalSet.DecalModels)
        if (!std::ranges::count(scene->ChallengeDecals_Models, model)) scene->ChallengeDecals_Models.push_back(model);
    for (SBitmapDecal decal : decals) {
        decal.Location.MultLeft(m_WorldPlace);
        decal.LightMapUv = { -1, -1 };
        stage.Decals->AddBitmapDecal(std::move(decal));
    }
    CClassicBufferMemory buffer; // the map holds its decals in the form that its file stores
    CClassicArchive writer(buffer, CClassicArchive::Writes);
    // Writes the whole layer with the earlier decals, which is why the result replaces DecalsData
    // instead of being appended to it.
    stage.Decals->Archive(writer, *folder, scene->ChallengeDecals_Models);
    m_Map.DecalsData.assign(buffer.Bytes.begin(), buffer.Bytes.end());
    manager->DrawSync();
}

// `group` is a reference to the map's own member, so that a map without such a group can be given
// one here.
void CMacroblockPlacer::AddClips(CMwNodRef<CGameCtnMediaClipGroup>& group,
                                 const CMwNodRef<CGameCtnMediaClipGroup>& added) const
{
    if (!added) return;
    // TransformTriggers changes the triggers in place. Without the clone, each placement would
    // move those of the macroblock itself.
    const CMwNodRef<CGameCtnMediaClipGroup> clips = CloneNodViaArchive(*added);
    if (!clips) return;
    const SCellGeometry& cells = m_Grid.GetCellGeometry();
    clips->TransformTriggers({ .Cell = m_Coord, .Dir = m_Dir, .Size = m_Size }, cells.SquareSize, cells.SquareHeight);
    if (!group) {
        group = clips;
        return;
    }
    // Trigger i belongs to clip i. The clip can get another index in the map's group, so its
    // trigger is stored under the index that AddClip returns.
    for (u32 i = 0; i < clips->Clips.size(); ++i)
        group->Triggers[group->AddClip(clips->Clips[i].Get())] = clips->Triggers[i];
}

void CMacroblockPlacer::AddAnimationSlots() const
{
    for (SGameCtnAnimSlot slot : m_Macroblock.AnimationSlots) {
        const CPlugAnimFile* const library = m_Map.AnimLibrary.Get();
        // The map's library must know the animation, as a phased clip or as a plain one. Otherwise
        // the slot is skipped with a message, and the next ones are still tried.
        if (!library ||
            (library->FindPhasedClip(slot.AnimId) == kNoAnimIndex && library->FindClip(slot.AnimId) == kNoAnimIndex)) {
            m_Edited.ShowMessage(u"Spot not loaded", false);
            continue;
        }
        auto& [yaw, x, y, z, fifth, last] = slot.YawAndPosition;
        // Each step of m_Dir adds a quarter turn. With m_Dir 3 and a saved yaw of pi/2, the sum is
        // 2 pi, which wraps to 0.
        yaw = WrapRealToRange(yaw + float(m_Dir) * kPi / 2, -kPi, kPi);
        const GmVec3 position = GmVec3{ x, y, z }.MultIso4(m_WorldPlace);
        x = position.x, y = position.y, z = position.z;
        m_Map.AnimSlots.push_back(slot);
    }
}

// Adds the macroblock's off-zone, where players may not go, to that of the map. The macroblock and the map must divide
// their cells into the same steps. What would lie outside the map is cut off.
void CMacroblockPlacer::AddOffZone() const
{
    const SGameCtnBoxVolume& volume = m_Macroblock.OutOfZoneVolume;
    SGameCtnBoxVolume& target = m_Map.OutOfZoneVolume;
    // The boxes count in steps and not in cells, so the same numbers would mean other places if
    // the steps differed.
    if (volume.Boxes.empty() || volume.Steps != target.Steps) return;
    const auto isNear = [](const GmNat3& cell) { // without this check, numbers from a damaged file could overflow below
        constexpr u32 kFar = 1 << 24;
        return cell.x < kFar && cell.y < kFar && cell.z < kFar;
    };
    // Turns cells into steps: with 3 steps per cell, cell 5 starts at step 15. From here on, all
    // places and sizes are in steps.
    const auto scale = [&](const GmNat3& cells) {
        return GmInt3{ s32(cells.x * volume.Steps.x), s32(cells.y * volume.Steps.y), s32(cells.z * volume.Steps.z) };
    };
    // The scaled origin may have wrapped around if the file holds a huge number, but the loop uses
    // it only after isNear has accepted the unscaled one.
    const GmInt3 origin = scale(m_Macroblock.OutOfZoneOrigin), size = scale(m_Size), start = scale(m_Coord);
    const GmInt3 end = scale(m_Map.Size);
    for (const SGameCtnBoxVolume::SBox& box : volume.Boxes) {
        if (!isNear(box.Min) || !isNear(box.Max) || !isNear(m_Macroblock.OutOfZoneOrigin)) continue;
        SBlockBox moved;
        for (const GmNat3* corner : { &box.Min, &box.Max }) {
            const GmInt3 turned =
                RotateUnitOffset({ s32(corner->x) - origin.x, s32(corner->y) - origin.y, s32(corner->z) - origin.z },
                                 { u32(size.x), u32(size.y), u32(size.z) }, m_Dir);
            const GmInt3 at{ turned.x + start.x, turned.y + start.y, turned.z + start.z };
            // A turn can swap which corner is the lower one, so the box is built up from both. If
            // x 2 and 5 turn into 9 and 6, the box reaches from 6 to 9.
            if (corner == &box.Min) moved = { at, at };
            moved.Add(at);
        }
        bool isInside = true;
        // Both ends of a box belong to it, hence the - 1. On a map of 48 cells with 3 steps each,
        // `end` is 144 and the last step 143. A box from 140 to 150 is cut to 140 to 143, while
        // one from 144 to 150 would end before it starts and is dropped.
        for (s32 GmInt3::*axis : { &GmInt3::x, &GmInt3::y, &GmInt3::z }) {
            moved.Min.*axis = std::max(moved.Min.*axis, 0);
            moved.Max.*axis = std::min(moved.Max.*axis, end.*axis - 1);
            isInside &= moved.Min.*axis <= moved.Max.*axis;
        }
        const auto toNat = [](const GmInt3& cell) { return GmNat3{ u32(cell.x), u32(cell.y), u32(cell.z) }; };
        if (isInside) target.Boxes.push_back({ toNat(moved.Min), toNat(moved.Max) });
    }
    m_Edited.Changes.OffZone = true;
}

// Adds the points of `added` to `lane`, so that the given ends of both meet.
void JoinLanes(CPlugSpline3D& lane, bool isAtStart, const CPlugSpline3D& added, bool isAddedAtStart)
{
    // The flag is true where `added` has to run backwards. If A-B is extended at its end by B-C,
    // the points follow as they are. If A-C meets A-B at A, it must be read from C to A before it
    // is put in front.
    if (isAtStart)
        lane.PrependSpline(added, isAddedAtStart);
    else
        lane.AppendSpline(added, !isAddedAtStart);
}

} // namespace

// Adds the macroblock's lanes, moved by `place`, and joins them to lanes of the graph that end
// where they begin or end. One new lane can so close the gap between two others, and the three
// become one. The graph is searched anew for each lane, so lanes of the same macroblock can join
// each other, too.
void InsertMacroblockTrafficSplines(CPlugTrafficGraph& graph, const CGameCtnMacroBlockInfo& macroblock,
                                    const GmIso4& place)
{
    for (const auto& spline : macroblock.TrafficPathSplines) {
        if (!spline || spline->GetPointCount() < 2) continue;
        const CMwNodRef<CPlugSpline3D> lane = new CPlugSpline3D;
        for (u32 i = 0; i < spline->GetPointCount(); ++i) lane->AddPoint(GmVec3(spline->GetPoint(i)).MultIso4(place));
        if (lane->GetPointCount() < 2) continue;
        bool isFirstAtStart = false, isLastAtStart = false;
        const GmVec3 end = lane->GetPoint(lane->GetPointCount() - 1);
        // Both ends are looked up before anything is joined, so both indices refer to the same
        // state of the graph. A closed lane has no free end and is not joined.
        const s32 first = lane->IsClosed() ? -1 : graph.FindSplineByEndPoint(lane->GetPoint(0), &isFirstAtStart);
        const s32 last = lane->IsClosed() ? -1 : graph.FindSplineByEndPoint(end, &isLastAtStart);
        if (first >= 0) {
            CPlugSpline3D& met = *graph.Splines[size_t(first)];
            JoinLanes(met, isFirstAtStart, *lane, true);
            // Stops if the other end is free, or if it meets the same lane again, which cannot be
            // appended to itself and must not be removed below.
            if (last < 0 || last == first) continue;
            // The new lane now forms the end of `met` on the side where it was joined, so the
            // other lane goes on the same side. With A-B, the new B-C and C-D, `met` grows to A-C
            // and then to A-D. The lane C-D is removed once its points are taken over.
            JoinLanes(met, isFirstAtStart, *graph.Splines[size_t(last)], isLastAtStart);
            graph.RemoveSpline(u32(last));
        } else if (last >= 0)
            JoinLanes(*graph.Splines[size_t(last)], isLastAtStart, *lane, false);
        else
            graph.AddSpline(lane.Get(), new CPlugTrafficFlowDescriptor);
    }
}

bool PlaceMacroblock(CEditedMap& map, CGameCtnMacroBlockInfo& macroblock, const GmNat3& cell, u32 dir,
                     bool noDestruction)
{
    CGameCtnChallenge& challenge = *map.Challenge;
    // Keeps the model alive until the function returns, even if its other holders let go of it
    // meanwhile.
    const CMwNodRef<CGameCtnMacroBlockInfo> held = &macroblock;
    if (!IsMacroblockModelOffered(*challenge.Collection, macroblock) || !challenge.Grid->IsInSize(cell)) return false;
    // Must be created before the first change and last until the end, so that its record for undo
    // spans all that follows.
    const CMapExtrasRecorder loose(map);
    const CGameCtnBlockInfoVariantGround& ground = *macroblock.GeneratedBlockInfo->VariantBaseGround;
    const bool shapesTerrain = macroblock.IsGround && ground.ShouldPlaceAutoTerrain(true);
    if (shapesTerrain && !ShapeTerrainForBlock(map, { ground, cell, dir },
                                               noDestruction || map.HackForceTerrainBulldozeForbidden, true)) {
        map.ShowMessage(u"Could not terraform to place the Macroblock.");
        // PlaceBlocks, which otherwise calls this, is not reached on this path.
        FixTransitions(map);
        return false;
    }
    const CMacroblockPlacer placer(map, macroblock, cell, dir);
    // PlaceBlocks stands on the left so that it runs in each case. Shaped ground counts as a
    // result, even if no block could be placed.
    bool isAnything = placer.PlaceBlocks() > 0 || shapesTerrain;
    placer.ApplySkins();
    placer.ApplyEventCards();
    // With || instead of |=, the items would be left out as soon as a block had been placed.
    isAnything |= placer.PlaceItems() > 0;
    // A macroblock with neither blocks nor items may still bring lanes, decals or clips, so
    // placing nothing is no failure for it. If it has some and none could be placed, its other
    // parts are not added either.
    if (!isAnything && !(macroblock.Blocks.empty() && macroblock.Items.empty())) return false;
    if (challenge.Traffic.Graph)
        InsertMacroblockTrafficSplines(*challenge.Traffic.Graph, macroblock, placer.GetWorldPlace());
    placer.AddDecals();
    placer.AddClips(challenge.ClipGroupInGame, macroblock.ClipGroupInGame);
    placer.AddClips(challenge.ClipGroupEndRace, macroblock.ClipGroupEndRace);
    placer.AddClips(challenge.ClipGroupGamePlay, macroblock.ClipGroupGamePlay);
    placer.AddAnimationSlots();
    placer.AddOffZone();
    return true;
}
