/*
 * Shows the blocks, items and decals of a map in a game scene, and takes them out again. The map's
 * grid queues its blocks, and UpdateChallengeBlockMobils empties the queues: AddBlockMobils
 * records in an SBlock what it adds, and RemoveBlockFromScene undoes it from there. Items go
 * through AddAnchoredObjectMobil and are kept by address in m_Items. Blocks and items draw on one
 * budget of parts, m_PartsLeft. New surfaces set a flag, and the next update of the blocks reports
 * them to the collision zone together.
 */
#include "game/scene/stage/map_stage.h"

#include "core/log.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/grid/scene_objects.h"
#include "game/map/object_files.h"
#include "game/map/object_info.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/item_look.h"
#include "game/scene/stage/scene_grids.h"
#include "game/scene/stage/shadows.h"
#include "hms/item.h"
#include "hms/mgr_vis_dyna_decal_2d.h"
#include "hms/mgr_vis_volume.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/physics/coll_zone.h"
#include "hms/view/viewport.h"
#include "hms/zone.h"
#include "plug/anim/anim_file.h"
#include "plug/engine.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/physics/map_object_models.h"
#include "plug/physics/surface.h"
#include "plug/physics/tree_surfaces.h"
#include "plug/sound/sound.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/decals/decals_manager.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/sound_manager.h"
#include "scene/pocs/sound_source.h"
#include "scene/scene3d.h"
#include "scene/scene_phy.h"
#include "system/load_progress.h"

#include <cmath>

CMapStage::CMapStage(CGameScene& scene, CGameCtnChallenge& map) : m_Game(scene), m_Map(&map)
{
    m_Game.UpdateMapColoringBases(0, {}); // removes the colours that the bases (CMapBases) of the last map had
}

// The order matters. Blocks that wait for removal go first, so that they are not queued again
// below. The others are collected before the loop that removes them, because RemoveBlockFromScene
// sets SceneIndex to -1.
CMapStage::~CMapStage()
{
    RemoveChallengeDecals();
    for (const auto& [object, item] : m_Items) RemoveMobilFromScene(item.Shown);
    if (m_Map->Grid)
        while (const CMwNodRef<CGameCtnBlock> block = m_Map->Grid->Scene.PopBlockToRemove()) RemoveBlockMobils(*block);
    // the shown blocks that are still on the map
    std::vector<CMwNodRef<CGameCtnBlock>> blocks;
    for (const SBlock& shown : m_Blocks)
        if (shown.Block->SceneIndex >= 0) blocks.push_back(shown.Block);
    for (; !m_Blocks.empty(); m_Blocks.pop_back()) RemoveBlockFromScene(m_Blocks.back());
    if (m_Map->Grid) // queues the blocks, so that the next CMapStage of this map shows them
        for (const CMwNodRef<CGameCtnBlock>& block : blocks) m_Map->Grid->Scene.QueueBlockToAdd(block.Get());
}

void CMapStage::UpdateChallengeBlockMobils()
{
    if (!m_Map->Grid) return;
    CMapSceneQueues& queues = m_Map->Grid->Scene;
    // All of these blocks are removed before the first one is built again. Otherwise one that still shows the former
    // version of a skin would keep it in memory for the others.
    std::vector<CMwNodRef<CGameCtnBlock>> rebuilt;
    while (const CMwNodRef<CGameCtnBlock> block = queues.PopBlockToRebuild()) {
        if (queues.GetBlocksToAdd().Contains(*block) || queues.GetBlocksToRemove().Contains(*block)) continue;
        RemoveBlockMobils(*block);
        rebuilt.push_back(block);
    }
    for (const CMwNodRef<CGameCtnBlock>& block : rebuilt) AddBlockMobils(*block);
    bool hasChanged = !rebuilt.empty();
    for (; const CMwNodRef<CGameCtnBlock> block = queues.PopBlockToAdd(); hasChanged = true) {
        AddBlockMobils(*block);
        AddLoadProgress(CMapGrid::kProgressPerBlock);
    }
    for (; const CMwNodRef<CGameCtnBlock> block = queues.PopBlockToRemove(); hasChanged = true)
        RemoveBlockMobils(*block);
    for (; CSceneMobil* const mobil = queues.PeekMobilToUpdate(); hasChanged = true) {
        mobil->RemoveFromScene();
        queues.PopMobilToUpdate();
    }
    // This stands before the early return, because items add surfaces without touching the queues
    // of blocks. AddCollItem sets the flag only after it has found a collision zone.
    if (std::exchange(m_HasNewSurfaces, false)) m_Game.GetMgrCollision()->UpdateNewStatic();
    if (!hasChanged) return;
    // The exchange comes first, so the flag is cleared in either case. While the map has colours,
    // any change leads to an update, because a newly built block must get its colour, too.
    if (std::exchange(m_HaveBasesChanged, false) || m_HasColours) UpdateBases();
    if (auto* const decals = m_Game.GetScene()->GetManager<CSceneDecalsManager>()) decals->DrawSync();
    BuildBlockVisVolumes(m_Game, *m_Map, false);
    BuildWaterGrid(*m_Map, m_Game); // there may be new lakes
}

// Returns whether a corpus had another colour before. For colour 0, a corpus without VisCst is
// passed over, as it has no colour to take back.
static bool SetColour(CSceneMobil& mobil, u32 colour)
{
    bool hasChanged = false;
    for (const auto& corpus : mobil.Item->GetCorpora())
        if (colour || corpus->VisCst) hasChanged |= std::exchange(corpus->GetVisCst().SplitIndex, colour) != colour;
    return hasChanged;
}

void CMapStage::UpdateBases()
{
    CMapBases& bases = m_Map->Grid->Bases;
    bases.UpdateAndFindExtraGenerator(*m_Map);
    const auto colours = bases.GetBaseNumbers(*m_Map);
    bool hasChanged = false;
    // The exchange tells whether there were colours before, the second operand whether there are
    // some now. So the loop runs once more after the last colour has gone, and sets the blocks
    // back to 0.
    if (std::exchange(m_HasColours, !colours.empty()) || m_HasColours)
        for (const SBlock& shown : m_Blocks) {
            const auto colour = colours.find(shown.Block.Get());
            for (const SShown& mobil : shown.Mobils)
                hasChanged |= SetColour(*mobil.Mobil, colour == colours.end() ? 0 : colour->second);
        }
    CHmsZoneVPacker* const packer = m_Game.GetZone() ? m_Game.GetZone()->GetVertexPacker() : nullptr;
    if (hasChanged && packer) packer->FillObjectIndexStream();

    std::vector<CSceneMobil*> poles;
    for (const CMapBases::SWaypointBlock& pole : bases.GetWaypointBlocks())
        poles.push_back(pole.Block->GetFirstMobil());
    m_Game.UpdateMapColoringBases(u32(bases.GetBases().size()), poles);
}

// Returns where a pylon stands. Pylons stand on the edges of their cell, and `Dir` tells at which place.
static GmIso4 GetPylonPlace(const CGameCtnBlock& block, const SCellGeometry& cells)
{
    const float offset = static_cast<const CGameCtnBlockInfoPylon&>(*block.BlockInfo).PylonOffset;
    const float size = cells.SquareSize;
    // Each edge has two places, one measured from either corner. With a square size of 32 and an
    // offset of 4, `Dir` 0 is at x 28, z 32 with two quarter turns, and `Dir` 1 at x 4 on the same
    // edge with none. In the cell x 2, z 3, `Dir` 0 gives x = 64 + 28 = 92 and z = 96 + 32 = 128.
    const struct {
        float X, Z;
        u32 Turns;
    } places[] = {
        { size - offset, size, 2 }, { offset, size, 0 },     { 0, size - offset, 1 }, { 0, offset, 3 },
        { offset, 0, 0 },           { size - offset, 0, 2 }, { size, offset, 3 },     { size, size - offset, 1 },
    };
    const auto& [x, z, turns] = places[block.Dir < std::size(places) ? block.Dir : 0];
    GmIso4 place;
    place.SetRotYQuarterTurns(turns);
    place.Transl = { float(s32(block.Coord.x)) * size + x, cells.GridFloorY + float(block.Coord.y) * cells.SquareHeight,
                     float(s32(block.Coord.z)) * size + z };
    return place;
}

GmIso4 CMapStage::GetBlockPlace(const CGameCtnBlock& block) const
{
    const SCellGeometry& cells = m_Map->Grid->GetCellGeometry();
    return block.IsKind(EBlockKind::Pylon) ? GetPylonPlace(block, cells) : block.GetLocation(cells);
}

void CMapStage::MarkFogForRebuild(const CGameCtnBlock& block) const
{
    const CHmsZone* const zone = m_Game.GetZone();
    if (block.BlockInfo && block.BlockInfo->FogVolumeBox && zone && zone->VisVolumes)
        zone->VisVolumes->AreVolumesOutdated = true;
}

// A missing BlockInfo is tested first and counts as yes, so the calls after it run only if there
// is one.
static bool ConcernsBases(const CGameCtnBlock& block)
{
    return !block.BlockInfo || block.IsConductorOrGenerator() || block.GetWaypointSpecialProperty();
}

// A block gets its entry in m_Blocks even if it has no BlockInfo or no room for its parts, so that
// SceneIndex and m_Blocks agree and it can be removed like the others.
void CMapStage::AddBlockMobils(CGameCtnBlock& block)
{
    // This many parts of each mobil are free. A mobil with 50 parts from a player's block takes 30
    // from the budget, one with 15 takes nothing.
    constexpr s64 kUsualParts = 20;
    if (block.SceneIndex >= 0) return;
    const auto isOfPlayers = [&] {
        return block.BlockInfo && block.BlockInfo->Fid && IsMadeByPlayers(*block.BlockInfo->Fid);
    };
    // Blocks that are not made by players are built even if the budget is used up. HasRoom is
    // asked last, because it logs a message when there is no room.
    if (m_PartsLeft > 0 || !isOfPlayers() || HasRoom()) InstantiateBlock(*m_Map, block);
    block.SceneIndex = s32(m_Blocks.size());
    // The reference holds only as long as nothing else is added to m_Blocks, so the calls below
    // must not do that.
    SBlock& shown = m_Blocks.emplace_back(SBlock{ &block });
    if (!block.BlockInfo) return;
    m_HaveBasesChanged |= ConcernsBases(block);
    MarkFogForRebuild(block);
    const CGameCtnCollection& collection = *m_Map->Collection;
    const bool castsShadow = block.IsKind(EBlockKind::Pylon) ? collection.BlocksShadow > EBlocksShadow::AllButLandscape
                                                             : collection.DoesBlockCastShadow(block);
    const GmIso4 location = GetBlockPlace(block);
    const auto add = [&](const CMwNodRef<CSceneMobil>& mobil, const GmIso4& place) {
        if (!mobil || !mobil->GetTree()) return;
        shown.Mobils.push_back(AddMobilToScene(*mobil, place, castsShadow, true));
        const s64 more = s64(mobil->GetTree()->GetHierarchy().size()) - kUsualParts;
        if (more > 0 && isOfPlayers()) shown.PartsTaken += more;
    };
    add(block.Mobil, location);
    const float size = m_Map->Grid->GetCellGeometry().SquareSize;
    for (u32 dir = 0; !block.Mobil && dir < 4; ++dir)
        add(block.ExtraMobils[dir], BlockOffsetLocation(location, { size, 0, size }, dir));
    // HelperMobil has no collision, and does not count for the number of vertices of the map.
    if (const auto& helper = block.HelperMobil; helper && helper->GetTree()) {
        m_Game.GetScene()->AddObject(*helper, { location });
        shown.Mobils.push_back({ helper });
    }
    // A block is let in while anything is left, so the last one may take more than that. With 5
    // left and 30 taken, the count falls to -25, and further blocks of players are not built until
    // removals bring it above 0.
    m_PartsLeft -= shown.PartsTaken;
    AddTriggers(shown, location);
    AddSounds(shown, location);
}

void CMapStage::AddTriggers(SBlock& shown, const GmIso4& location)
{
    constexpr u32 kWayPoint = 10;
    // The kind of the trigger surface for each EPhysicsModTrigger.
    constexpr u32 kPhysicsMod[] = { 16, 14, 12, 17, 15, 13 };
    CGameCtnBlock& block = *shown.Block;
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    if (!variant) return;
    // AddCollItem may return null. Such an entry stays in Triggers, and RemoveCollItem passes over
    // it.
    const auto add = [&](const CPlugSolid* solid, u32 kind) {
        if (!solid || !solid->GetTree()) return;
        const SPlugPlacedTree tree = { solid->GetTree(), {} };
        shown.Triggers.push_back(
            AddCollItem(BuildSurfacesOfTrees({ &tree, 1 }), kind, &block, SHmsCollItem::Detection, location));
    };
    add(variant->WayPointTriggerSolid.Get(), kWayPoint);
    // As an unsigned number, a type below 0 lies beyond the table, so one comparison covers both
    // ends. The type 2 gives the kind 12.
    if (const u32 type = u32(variant->PhysicsModTriggerType); type < std::size(kPhysicsMod))
        add(variant->PhysicsModTriggerSolid.Get(), kPhysicsMod[type]);
}

// A block has at most two sounds, and the first ones found win: those of its mobil's solid, then
// Sound1, then Sound2. If the solid brings one and Sound1 is added, there is no room for Sound2.
void CMapStage::AddSounds(SBlock& shown, const GmIso4& location)
{
    constexpr size_t kMaxSounds = 2;
    const CGameCtnBlock& block = *shown.Block;
    auto* const manager = m_Game.GetScene()->GetManager<CSceneSoundManager>();
    if (!manager) return;
    // `place` is relative to the block. A null sound does not use up one of the two places.
    const auto add = [&](CPlugSound* sound, const GmIso4& place) {
        if (sound && shown.Sounds.size() < kMaxSounds)
            shown.Sounds.emplace_back(manager->CreateSoundSource(sound, EAudioBalanceGroup::Ambiance,
                                                                 CHmsSoundSource::kNone,
                                                                 GmIso4().SetMult(place, location), {}, true));
    };
    if (const CPlugSolid* const solid = block.Mobil ? block.Mobil->GetSolid() : nullptr) {
        const CPlugSolid::SPlacements& sounds = solid->Model ? solid->Model->Sounds : solid->Sounds;
        // Entry i of one list belongs to entry i of the other. The shorter list ends the loop, and
        // an index beyond Models is skipped.
        for (size_t i = 0; i < std::min(sounds.ModelIndexs.size(), sounds.Locations.size()); ++i)
            if (sounds.ModelIndexs[i] < sounds.Models.size())
                add(NodAs<CPlugSound>(sounds.Models[sounds.ModelIndexs[i]].Get()), sounds.Locations[i]);
    }
    const CGameCtnBlockInfoVariant* const variant = block.GetVariant();
    if (!variant || !variant->VariantFlags.DontPlaySound1)
        add(block.BlockInfo->Sound1.Get(), block.BlockInfo->Sound1Loc);
    if (!variant || !variant->VariantFlags.DontPlaySound2)
        add(block.BlockInfo->Sound2.Get(), block.BlockInfo->Sound2Loc);
}

// The last entry moves into the gap, so the others keep their indexes. With A, B and C shown,
// removing A puts C at 0, and its SceneIndex changes from 2 to 0.
void CMapStage::RemoveBlockMobils(CGameCtnBlock& block)
{
    const size_t index = size_t(block.SceneIndex);
    // A SceneIndex of -1 becomes a huge number here and fails the first test. The second test
    // catches an index that belongs to another block. So the call does nothing for a block that is
    // not shown here.
    if (index >= m_Blocks.size() || m_Blocks[index].Block.Get() != &block) return;
    const SBlock shown = std::exchange(m_Blocks[index], std::move(m_Blocks.back()));
    m_Blocks.pop_back();
    if (index < m_Blocks.size()) m_Blocks[index].Block->SceneIndex = s32(index);
    RemoveBlockFromScene(shown);
}

// Leaves m_Blocks alone: the callers take the entry out themselves. With SceneIndex at -1, the
// block can be added again.
void CMapStage::RemoveBlockFromScene(const SBlock& shown)
{
    CGameCtnBlock& block = *shown.Block;
    block.SceneIndex = -1;
    m_PartsLeft += shown.PartsTaken;
    m_HaveBasesChanged |= ConcernsBases(block);
    MarkFogForRebuild(block);
    for (const SShown& mobil : shown.Mobils) RemoveMobilFromScene(mobil);
    for (SHmsCollItem* const item : shown.Triggers) RemoveCollItem(item);
    auto* const manager = m_Game.GetScene()->GetManager<CSceneSoundManager>();
    for (const auto& sound : shown.Sounds)
        if (manager && sound) manager->DestroySoundSource(*sound);
    block.ReleaseMobils();
}

// Counts the vertices that are shown when the camera is near.
static u32 CountVerticesOf(const CPlugTree& tree)
{
    // For a tree with 10 vertices of its own, a child with 50 and detail levels with 200 and 80,
    // the result is 10 + 50 + 200 = 260.
    u32 count = tree.Visual ? tree.Visual->GetVertexCount() : 0;
    for (const CMwNodRef<CPlugTree>& child : tree.GetChilds()) count += CountVerticesOf(*child);
    const auto* const mip = NodAs<CPlugTreeVisualMip>(&tree);
    if (!mip) return count;
    const auto& levels = mip->GetLevels();
    return levels.empty() ? count : count + CountVerticesOf(*levels.front());
}

// The mobil must have a tree, which is read without a check. The returned SShown holds what
// RemoveMobilFromScene needs to undo this.
CMapStage::SShown CMapStage::AddMobilToScene(CSceneMobil& mobil, const GmIso4& location, bool castsShadow,
                                             bool hasCollision)
{
    constexpr u32 kMobil = 1, kSceneryShadows = 2;
    SShown shown = { &mobil };
    mobil.Item->SetCastShadowGroups(kSceneryShadows);
    mobil.Item->SetShadowTexCast(castsShadow, mobil.Item->Flags.CanSelfShadow);
    if (m_Game.OnTreeAdded) m_Game.OnTreeAdded(*mobil.GetTree());
    // The count is stored, so that the removal subtracts the number that was added, even if the
    // tree has changed since.
    shown.VertexCount = CountVerticesOf(*mobil.GetTree());
    CountVertices(shown.VertexCount);
    m_Game.GetScene()->AddObject(mobil, { location });
    RenewSceneryShadows(m_Game.GetViewport().Get());
    if (CarAndShotMarks && mobil.Item->Flags.IsVisionStatic && !mobil.GetTree()->BBox.IsEmpty())
        CarAndShotMarks->EnsureRings(mobil.GetTree()->BBox, location);
    const SPlugPlacedTree tree = { mobil.GetTree(), {} };
    if (hasCollision)
        shown.CollItem = AddCollItem(BuildSurfacesOfTrees({ &tree, 1 }), kMobil, &mobil, SHmsCollItem::Build, location);
    return shown;
}

// Accepts entries that are only partly filled: an item on a dedicated server has no mobil, but may
// have a collision item.
void CMapStage::RemoveMobilFromScene(const SShown& shown)
{
    if (shown.Mobil) shown.Mobil->RemoveFromScene();
    RenewSceneryShadows(m_Game.GetViewport().Get());
    RemoveCollItem(shown.CollItem);
    // The conversion must come before the minus: an unsigned 100, negated first, would arrive as
    // 4294967196 and be added.
    CountVertices(-s64(shown.VertexCount));
}

SHmsCollItem* CMapStage::AddCollItem(std::shared_ptr<const GmSurf> surface, u32 kind, void* owner, u32 group,
                                     const GmIso4& location)
{
    CHmsCollZone* const zone = m_Game.GetMgrCollision();
    if (!zone || !surface) return nullptr;
    m_HasNewSurfaces = true;
    return zone->AddItem(std::move(surface), kind, owner, EHmsCollCategory::Static, group, location);
}

void CMapStage::RemoveCollItem(SHmsCollItem* item) const
{
    if (CHmsCollZone* const zone = m_Game.GetMgrCollision(); zone && item) zone->RemoveItem(item);
}

// The sum is made in s64, so that a result below zero ends at 0 and does not wrap round. The price
// is rounded down: 12345 vertices give 123.
void CMapStage::CountVertices(s64 change)
{
    m_Map->VertexCount = u32(std::max<s64>(s64(m_Map->VertexCount) + change, 0));
    m_Map->CopperPrice = m_Map->VertexCount / 100;
}

void CMapStage::AddAnchoredObjects()
{
    for (const CMwNodRef<CGameCtnAnchoredObject>& item : m_Map->AnchoredObjects)
        if (item->ObjectInfo && IsOrnamentType(item->ObjectInfo->ObjectInfoType) && item->IsLocationInitialised)
            AddAnchoredObjectMobil(*item);
}

// Returns whether more parts can be shown. The file of an item or block may only hold a limited number of parts, but
// each copy on a map has all of them for itself, so their sum needs a limit, too.
bool CMapStage::HasRoom()
{
    if (m_PartsLeft > 0) return true;
    if (!std::exchange(m_HasLoggedFull, true))
        Log("[Map] The blocks and items of the map have too many parts: the last ones are not shown.");
    return false;
}

// An item that has an entry already is left as it is. The collision surface is added even if there
// is no room or no picture is needed, so what is solid does not depend on what is shown.
void CMapStage::AddAnchoredObjectMobil(CGameCtnAnchoredObject& item)
{
    if (!item.ObjectInfo || m_Items.contains(&item)) return;
    const CGameCtnObjectInfo& info = *item.ObjectInfo;
    const GmIso4 location = item.GetLocation();
    const bool hasRoom = HasRoom();
    SItem shown;
    if (!CPlugEngine::s_IsDedicatedServer && hasRoom) {
        const bool isOrnament = IsOrnamentType(info.ObjectInfoType);
        const bool castsShadow = isOrnament && m_Map->Collection->BlocksShadow > EBlocksShadow::AllButLandscape;
        if (const CMwNodRef<CSceneMobil> mobil = BuildObjectInfoMobil(info); mobil && mobil->GetTree()) {
            if (!isOrnament) mobil->Item->SetVisionStatic(false);
            shown.Shown = AddMobilToScene(*mobil, location, castsShadow, false);
            // Unlike in a block, the parts count from the first one on. Each character spot below
            // adds one more: 12 parts and 3 spots take 15.
            shown.PartsTaken += s64(mobil->GetTree()->GetHierarchy().size());
        }
    }

    CMwNod* model = info.PhyModel.Get();
    if (const auto* const animated = NodAs<CPlugMapObjectPhyModel>(model)) {
        model = animated->Surface.Get();
        const STakenAnimations* const taken = animated->AnimFile ? &AddAnimations(animated->AnimFile) : nullptr;
        const float yaw = GmQuat().SetFromMat3(location).GetEuler().x;
        const std::span placements(animated->AnimPlacements);
        for (SPlugAnimPhasedClipRef part : placements.first(hasRoom ? placements.size() : 0)) {
            part.Position.MultIso4(location);
            // The remainder keeps the sum between -pi and pi: 3 + 1 = 4 becomes about -2.28.
            part.Yaw = std::remainder(part.Yaw + yaw, 2 * kPi);
            // AddAnimations may have renamed the clip in the scene's file, so the spot must ask
            // for the new name.
            if (taken) part.ClipName = taken->GetName(part.ClipName);
            shown.CharacterSpots.push_back(part);
        }
    }
    if (const auto* const surface = NodAs<CPlugSurface>(model))
        shown.Shown.CollItem =
            AddCollItem(surface->ShareGmSurf(), SHmsCollItem::kMapItemKind, nullptr, SHmsCollItem::Build, location);
    shown.PartsTaken += s64(shown.CharacterSpots.size());
    m_PartsLeft -= shown.PartsTaken;
    m_Items.emplace(&item, std::move(shown));
}

// Gives the parts back and drops the character spots with the entry. The animations that the item
// brought stay in the scene's file and in m_Animations.
void CMapStage::RemoveAnchoredObjectMobil(const CGameCtnAnchoredObject& item)
{
    const auto shown = m_Items.extract(&item);
    if (!shown) return;
    m_PartsLeft += shown.mapped().PartsTaken;
    RemoveMobilFromScene(shown.mapped().Shown);
}

const CSceneMobil* CMapStage::GetItemMobil(const CGameCtnAnchoredObject& item) const
{
    const auto shown = m_Items.find(&item);
    return shown == m_Items.end() ? nullptr : shown->second.Shown.Mobil.Get();
}

CFastBuffer<SPlugAnimPhasedClipRef> CMapStage::GetCharacterSpots() const
{
    CFastBuffer<SPlugAnimPhasedClipRef> parts;
    // Follows the map's list and not m_Items, whose keys are addresses. An item that has left the
    // list gives no spots.
    for (const CMwNodRef<CGameCtnAnchoredObject>& item : m_Map->AnchoredObjects)
        if (const auto shown = m_Items.find(item.Get()); shown != m_Items.end())
            parts.insert(parts.end(), shown->second.CharacterSpots.begin(), shown->second.CharacterSpots.end());
    return parts;
}

CMwId CMapStage::STakenAnimations::GetName(const CMwId& clip) const
{
    const auto found = NewNames.find(clip.Value);
    return found == NewNames.end() ? clip : found->second;
}

static CMwId MakeFreeName(const CMwId& name, const auto& records)
{
    // An unassigned name stays as it is, and so does one that no record has yet. Only a name that
    // is taken is changed.
    if (!name.IsAssigned() || FindAnimRecord(records, name) == kNoAnimIndex) return name;
    std::vector<CMwId> names;
    for (const auto& record : records) names.push_back(record.Name);
    return CMwId(MwIdMakeUniqueName(names, name.GetText()));
}

// Returns the curves of a clip, from which the scene bakes the clip for its own skeleton. `file` stays as it is.
static std::optional<SPlugAnimEditionClip> GetCurves(CPlugAnimFile& file, u32 clip)
{
    if (clip == kNoAnimIndex) return {};
    const u32 given = file.Clips[clip].EditionClip;
    if (given != kNoAnimIndex) return file.EditionClips[given];
    file.ConvertClipToEdition(clip);
    // The conversion appends its result to EditionClips and enters its index at the clip. Both are
    // undone here: the index is reset, and the curves are moved out before the last entry goes. An
    // index that is still unset means that nothing was made.
    if (std::exchange(file.Clips[clip].EditionClip, kNoAnimIndex) == kNoAnimIndex) return {};
    SPlugAnimEditionClip made = std::move(file.EditionClips.back());
    file.EditionClips.pop_back();
    return made;
}

// Copies the animation clips of a file to the scene, where the characters of all items share one skeleton and one list
// of clips.
const CMapStage::STakenAnimations& CMapStage::AddAnimations(const CMwNodRef<CPlugAnimFile>& animations)
{
    CPlugAnimFile& source = *animations;
    // A file that several items share is copied once, and later calls get the same names. The
    // entry is made even if the next line leaves early; NewNames is then empty, and names stay as
    // they are.
    const auto [taken, isNew] = m_Animations.try_emplace(&source, STakenAnimations{ animations });
    if (!isNew || source.Skels.empty() || !m_Game.GetScene()->ScenePhy) return taken->second;
    const CMwId name("Skel");
    CPlugAnimFile& file = *m_Game.GetScene()->ScenePhy->AnimFile;
    // Removes the animations that an earlier CMapStage has left in `file`, before this one adds its first.
    if (m_Animations.size() == 1) {
        file.PhasedClips.clear();
        file.RemoveAllClips();
    }
    u32 skel = file.FindSkel(name);
    if (skel == kNoAnimIndex) {
        const CMwNodRef<CPlugSkel> copy = new CPlugSkel;
        copy->CopyFrom(*source.Skels[0]);
        copy->Name = name;
        skel = file.AppendSkel(copy);
    }
    for (u32 i = 0; i < source.PhasedClips.size(); ++i) {
        SPlugAnimPhasedClip clip = source.PhasedClips[i];
        for (u32 phase = 0; phase < clip.kPhaseCount; ++phase) {
            // The edition clip is made even if the phase has no curves, so that the clip added
            // below has an entry to refer to.
            const u32 edition = file.AddEditionClip(skel);
            if (std::optional curves = GetCurves(source, source.FindPhasedClipPhase(i, phase))) {
                file.EditionClips[edition] = std::move(*curves);
                file.EditionClips[edition].Skel = skel;
                file.EditionClips[edition].IsBakingUpToDate = false;
            }
            // The name is settled before the clip is added, as the clip would otherwise clash with
            // itself. Earlier phases are in the list by now, so a name that the source uses twice
            // becomes unique, too.
            clip.ClipNames[phase] = MakeFreeName(clip.ClipNames[phase], file.Clips);
            file.AddClip(clip.ClipNames[phase], kNoAnimIndex, edition);
        }
        clip.Name = MakeFreeName(clip.Name, file.PhasedClips);
        if (clip.Name != source.PhasedClips[i].Name)
            taken->second.NewNames.emplace(source.PhasedClips[i].Name.Value, clip.Name);
        file.PhasedClips.push_back(clip);
    }
    if (auto* const characters = m_Game.GetScene()->GetManager<CSceneMgrCharVis>())
        // characters that were added before get the new animations, too
        characters->SetCinematicLibrary(&file);
    return taken->second;
}

// Replaces the decals that were loaded before. If the manager, the folder of the models or the
// data is missing, the map is left without a layer.
void CMapStage::LoadChallengeDecals()
{
    RemoveChallengeDecals();
    auto* const manager = m_Game.GetScene()->GetManager<CSceneDecalsManager>();
    CSystemFids* const models = m_Map->Collection ? m_Map->Collection->FolderDecalModels.Get() : nullptr;
    if (!manager || !models || m_Map->DecalsData.empty()) return;
    Decals = manager->CreateLayer(0);
    CClassicBufferMemory buffer({ m_Map->DecalsData.begin(), m_Map->DecalsData.end() });
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    // Reading may fail after some decals are already in the layer, so the whole layer is dropped.
    // DrawSync runs in either case.
    try {
        Decals->Archive(archive, *models, m_Game.ChallengeDecals_Models);
    } catch (const CClassicBufferException&) {
        Log("[Map] The decals of the map are damaged");
        RemoveChallengeDecals();
    }
    manager->DrawSync();
}

void CMapStage::RemoveChallengeDecals()
{
    Decals.reset();
    m_Game.ChallengeDecals_Models.clear();
}
