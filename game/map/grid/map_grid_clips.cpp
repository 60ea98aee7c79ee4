// Clips: how blocks connect where they meet, and the pieces that close their open sides.
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"

#include <algorithm>

using ClipRef = CMapGrid::ClipRef;

// Treats a missing unit, a side without a clip and a side with a free clip alike: each gives null.
// The code below relies on this to keep free clips out of the matching of neighbours, since they
// are handled per face further down.
static ClipRef GetClassicClip(const CGameCtnBlockUnit* unit, u32 side)
{
    const ClipRef clip = unit ? unit->GetClip(side) : nullptr;
    return clip && clip->IsFreeClip() ? nullptr : clip;
}

// The cast is unchecked, so the caller must already know that the block's model is a clip.
static const CGameCtnBlockInfoClip& AsClip(const CGameCtnBlock& block)
{
    return static_cast<const CGameCtnBlockInfoClip&>(*block.BlockInfo);
}

static bool IsRoadOrClip(const CGameCtnBlock& block) { return block.IsKind(EBlockKind::Road) || block.IsClip(); }

// Looks from the neighbouring cell back at this one, hence the opposite side. Free clips are
// returned too, unlike with GetClassicClip.
ClipRef CMapGrid::GetFacingClip(const GmNat3& cell, u32 side) const
{
    const CGameCtnBlockUnit* const unit = GetBlockUnitAt(MoveBySide(cell, side));
    return unit ? unit->GetClip(OppositeSide(side)) : nullptr;
}

// Gives null for terrain, roads and clips, so a result means that an ordinary block has a clip
// there. It may be a free clip.
ClipRef CMapGrid::GetPlainUnitClip(const GmNat3& cell, u32 side) const
{
    const CGameCtnBlockUnit* const unit = GetBlockUnitAt(cell);
    return unit && !unit->Block->IsTerrain() && !IsRoadOrClip(*unit->Block) ? unit->GetClip(side) : nullptr;
}

ClipRef CMapGrid::GetPlainFacingClip(const GmNat3& cell, u32 side) const
{
    return GetPlainUnitClip(MoveBySide(cell, side), OppositeSide(side));
}

// Compares the clip models for identity, which is stricter than IsCompatibleClip. Unit sides
// without a clip pass, as does a block without units, but a clip that faces an empty cell fails.
bool CMapGrid::AreClipsMatched(const CGameCtnBlock& block, u32 side) const
{
    return std::ranges::all_of(block.BlockUnits, [&](const auto& unit) {
        const ClipRef clip = unit->GetClip(side);
        return !clip || GetFacingClip(unit->GetAbsoluteCoord(), side) == clip;
    });
}

// A cell without a zone still gets an answer: the collection is then asked with an empty zone id.
ClipRef CMapGrid::GetGroundClip(const GmNat3& cell) const
{
    const CGameCtnZone* const zone = GetZoneAt(cell);
    return m_Collection->GetClipBlockInfo(zone ? zone->ZoneId : CMwId(), true);
}

// Records on the first unit what each side of the clip block meets. ComputeCellClipNeeds later
// compares these values with the neighbours to find out whether the clip is outdated.
void CMapGrid::GiveClipsToClipBlock(CGameCtnBlock& block) const
{
    if (block.BlockUnits.empty()) return;
    const ClipRef ground = GetGroundClip(block.Coord);
    for (u32 side = 0; side < 4; ++side) {
        const GmNat3 cell = MoveBySide(block.Coord, side);
        const CGameCtnBlock* const neighbour = GetBlockAt(cell);
        const bool isPlain = neighbour && !IsRoadOrClip(*neighbour);
        const ClipRef clip = isPlain ? GetClassicClip(GetBlockUnitAt(cell), OppositeSide(side)) : nullptr;
        // The ground clip stands for "nothing connects here". ComputeCellClipNeeds accepts it on a
        // side where no neighbour offers a clip.
        block.BlockUnits[0]->SetClip(side, clip ? clip : ground);
    }
}

namespace {

// One side of a cell, and what is beyond it.
struct SClipSide {
    u32 Side;
    CGameCtnBlockUnit *Unit, *OtherUnit; // null for an empty cell
    CGameCtnBlock *Block, *Other;
    // The clips on both sides of the border, Mine on the cell's side and Theirs on the
    // neighbour's. Free clips appear as null in both.
    ClipRef Mine, Theirs;

    // Members are initialised in the order of their declaration, so Unit and OtherUnit must stay
    // declared before the blocks and clips that are computed from them. The result is a snapshot
    // with raw pointers: build a new one after the grid has changed.
    SClipSide(const CMapGrid& grid, const GmNat3& cell, u32 side)
        : Side(side), Unit(grid.GetBlockUnitAt(cell)), OtherUnit(grid.GetBlockUnitAt(MoveBySide(cell, side))),
          Block(Unit ? Unit->Block : nullptr), Other(OtherUnit ? OtherUnit->Block : nullptr),
          Mine(GetClassicClip(Unit, side)), Theirs(GetClassicClip(OtherUnit, OppositeSide(side)))
    {
    }
    bool IsOffered() const { return Theirs && !IsRoadOrClip(*Other); }
    bool IsOtherKind(std::initializer_list<EBlockKind> kinds) const
    {
        return Other && std::ranges::any_of(kinds, [&](EBlockKind kind) { return Other->IsKind(kind); });
    }
};

// The pattern is turned by the block's direction before it is indexed, so the side is one of the
// map and not of the model. A dead end of shape 1 that is placed with kNorth is open on the North
// side alone.
bool IsRoadOpen(const CGameCtnBlock& road, u32 side)
{
    return RotatedSidePattern({ road.Flags.MobilIndex, road.Dir })[side] != 0;
}

// Decides for one side whether the road should change, and only notes it in the needs. The caller
// must make sure that Mine is set. Neighbours of kinds not named here leave the side as it is.
void CheckRoadSide(const SClipSide& it, const ClipRef& groundClip, CMapGrid::SClipNeeds& needs)
{
    const bool isOpen = IsRoadOpen(*it.Block, it.Side);
    const auto change = [&](bool open) {
        needs.RoadChange = true;
        (open ? needs.RoadSidesToOpen : needs.RoadSidesToClose)[it.Side] = true;
    };
    // Nothing to connect to, or just the ground: an open side has to close.
    if (!it.Theirs || it.Theirs == groundClip) {
        if (isOpen) change(false);
    } else if (it.IsOtherKind({ EBlockKind::Road })) {
        // The neighbouring road decides. This side follows it, open or closed, and connects only
        // if both roads have the same clip there.
        const bool connects = IsRoadOpen(*it.Other, OppositeSide(it.Side)) && it.Mine == it.Theirs;
        if (connects != isOpen) change(connects);
    } else if (it.IsOtherKind({ EBlockKind::Classic, EBlockKind::RectAsym })) {
        // A block, unlike a road, cannot adapt its side, so a clip that does not fit is a
        // mismatch. If it fits, the road only ever opens towards it.
        if (!it.Theirs->IsCompatibleClip(it.Mine.Get()))
            needs.Mismatch = true;
        else if (!isOpen)
            change(true);
    }
}

} // namespace

// Returns whether a side of a unit fits the neighbouring cell: both must be on the ground, or neither. The clips must
// fit together, too, unless the cell is empty or holds flat ground, a road or a clip.
bool CMapGrid::IsClassicSideFitting(const GmNat3& neighbour, const CGameCtnBlockUnit& unit, u32 side) const
{
    constexpr auto kOnGround = CGameCtnBlockInfoVariant::kOnGround;
    // Both conditions are needed: a unit of a ground block can have a side that is not on the
    // ground.
    const bool isOnGround = unit.Block->Flags.IsGround && unit.GetSideStatus(side) == kOnGround;
    const CGameCtnBlockUnit* const other = GetBlockUnitAt(neighbour);
    const CGameCtnBlock* const block = other ? other->Block : nullptr;
    if (!block || block->IsKind(EBlockKind::Flat) || IsRoadOrClip(*block)) {
        // Without a block to ask, the terrain decides: the neighbouring cell counts as ground if
        // its column is flat and ends at exactly that height. With a height of 2, the cell at y =
        // 2 is on the ground and the one at y = 3 is not.
        const CGameCtnZoneGenealogy* const column = GetTerrainCell(neighbour);
        return isOnGround == (column && column->IsCurrentFlat() && column->GetLastHeight() == s32(neighbour.y));
    }
    const ClipRef clip = GetClassicClip(other, OppositeSide(side));
    // The unit must have a clip at this side that is not free, as its pointer is used unchecked.
    // ComputeCellClipNeeds tests Mine before it calls.
    return GetClassicClip(&unit, side)->IsCompatibleClip(clip.Get()) &&
           isOnGround == (other->GetSideStatus(OppositeSide(side)) == kOnGround);
}

// Collects over the four sides what is wrong with the cell, without changing anything. Which needs
// can be set depends on the block in the cell: a road asks for other sides, a clip or flat ground
// for a new clip, and other blocks can only report a mismatch.
CMapGrid::SClipNeeds CMapGrid::ComputeCellClipNeeds(const GmNat3& cell) const
{
    SClipNeeds needs;
    const ClipRef groundClip = GetGroundClip(cell);
    for (u32 side = 0; side < 4; ++side) {
        const GmNat3 neighbour = MoveBySide(cell, side);
        // The edge of the map asks for nothing.
        if (!IsInSize(neighbour)) continue;
        const SClipSide it(*this, cell, side);
        if (!it.Block) {
            if (!it.IsOffered() || !it.Other->IsKind(EBlockKind::Classic)) continue;
            // One offered clip that has no usable variant for this ground or air cell vetoes the
            // whole cell, even if an earlier side has already asked for a clip. This is why the
            // result is reset and returned at once.
            if (!it.Theirs->IsVariantUsable(HasGroundSurface(cell))) {
                needs.ClipChange = false;
                return needs;
            }
            needs.ClipChange = true;
        } else if (it.Block->IsKind(EBlockKind::Clip))
            needs.ClipChange |= it.IsOffered() ? it.Theirs != it.Mine : it.Mine && it.Mine != groundClip;
        else if (it.Block->IsKind(EBlockKind::Road) && it.Mine)
            CheckRoadSide(it, groundClip, needs);
        else if (it.Block->IsKind(EBlockKind::Classic) && it.Mine)
            needs.Mismatch |= !IsClassicSideFitting(neighbour, *it.Unit, side);
        else if (it.Block->IsKind(EBlockKind::Flat))
            needs.ClipChange |= it.IsOffered();
        else if (it.Block->IsKind(EBlockKind::Classic) || it.Block->IsKind(EBlockKind::RectAsym))
            needs.Mismatch |= it.IsOffered();
    }
    const CGameCtnBlock* const piece = GetBlockAt(cell);
    // A clip that stands in the cell may be wrong by now, because its neighbours or the ground may have changed.
    if (piece && piece->IsKind(EBlockKind::Clip) && piece->Coord == cell)
        needs.ClipChange |=
            piece->BlockInfo.Nod() != FindOfferedClip(cell).Nod() || piece->Flags.IsGround != HasGroundSurface(cell);
    return needs;
}

// The result tells that the cell was worked on, not that a clip stands there now: the former clip
// may have been removed without a successor.
bool CMapGrid::FixCellClip(const GmNat3& cell)
{
    if (!ComputeCellClipNeeds(cell).ClipChange) return false;
    PlaceClipFromNeighbours(cell);
    return true;
}

// Returns the first clip that a neighbouring block has towards the cell. Free clips do not count, nor do the clips of
// roads and of other clips.
ClipRef CMapGrid::FindOfferedClip(const GmNat3& cell) const
{
    // The lowest side number wins if several neighbours offer different clips, so the choice does
    // not depend on the order in which the blocks were placed.
    for (u32 side = 0; side < 4; ++side)
        if (const SClipSide it(*this, cell, side); it.IsOffered()) return it.Theirs;
    return {};
}

// Takes away the clip in the cell before looking for a new one. If no neighbour offers a clip, or
// its variant for ground or air has no units, the cell stays without one.
void CMapGrid::PlaceClipFromNeighbours(const GmNat3& cell)
{
    CGameCtnBlock* const former = GetBlockAt(cell);
    if (former && former->IsClip()) RemoveBlock(former);
    const ClipRef clip = FindOfferedClip(cell);
    const bool isGround = HasGroundSurface(cell);
    if (!clip || clip->GetVariant(isGround, 0)->BlockUnitInfos.empty()) return;
    CreateBlock(*AsBlockInfoUnchecked(clip.Nod()),
                { .Coord = cell, .MobilVariantIndex = kAnyMobilVariant, .IsGround = isGround, .Editable = true });
}

// Free clips. If two free clips face each other, one may hide the other, or both may hide each other.

static bool CanReplaceFreeClip(const CGameCtnBlock& clip, const CGameCtnBlock& other)
{
    // The question goes to the model of the clip that would disappear. Swapping the arguments
    // therefore asks something else, and both answers can be yes.
    return AsClip(other).IsCompatibleFreeClip(AsClip(clip), other.Dir, clip.Dir);
}

// Creates the clip block for one face of a unit, stores it under cell and face, and queues it for
// the scene if the facing clip lets it show. A face that already has a free clip is left alone, so
// a second call for the same block changes nothing.
void CMapGrid::AddUnitFreeClip(const CGameCtnBlockUnit& unit, u32 face)
{
    const GmNat3 cell = unit.GetAbsoluteCoord();
    const ClipRef model = unit.GetClip(face);
    if (!model || !unit.Block || !IsInSize(cell) || m_FreeClips.GetFreeClip(cell, face)) return;
    const u32 ownDir = !unit.BlockUnitModel ? 0
                       : face == kUp        ? u32(unit.BlockUnitModel->TopClipDir)
                                            : u32(unit.BlockUnitModel->BottomClipDir);
    // At a side, the clip looks back at its unit. At the top or bottom, the model's own direction
    // is added to the block's, modulo 4: 3 and 2 give 5, which is direction 1.
    const u32 dir = face < 4 ? OppositeSide(face) : (ownDir + unit.Block->Dir) % 4;
    const GmNat3 beyond = MoveBySide(cell, face);
    const CMwNodRef<CGameCtnBlock> clip =
        new CGameCtnBlock(*AsBlockInfoUnchecked(model.Nod()), { .Coord = beyond,
                                                                .Dir = dir,
                                                                .MobilVariantIndex = kAnyMobilVariant,
                                                                .IsGround = IsFreeClipOnGround(cell, face) });
    // While a map is loaded, the variant of the baked clip is taken over if there is one, so that
    // the clip looks the same as before. Otherwise a variant is picked.
    const std::optional<u32> stored = m_FreeClips.GetStoredVariant(cell, face);
    clip->SetMobilVariantIndex(stored ? *stored : clip->PickMobilVariant());
    m_FreeClips.SetFreeClip(cell, face, clip.Get());

    CGameCtnBlock* const facing = m_FreeClips.GetFreeClip(beyond, OppositeSide(face));
    if (!facing) {
        Scene.QueueBlockToAdd(clip.Get());
        return;
    }
    // The new clip stays stored but is not shown, and the facing one is left as it is.
    if (!AsClip(*clip).IsCompatibleClip(&AsClip(*facing))) return;
    // The two questions are independent. If each clip can replace the other, the facing one is
    // removed and the new one is not added, so both are hidden. If neither can, both are shown.
    if (CanReplaceFreeClip(*clip, *facing)) Scene.QueueBlockToRemove(facing);
    if (!CanReplaceFreeClip(*facing, *clip)) Scene.QueueBlockToAdd(clip.Get());
}

void CMapGrid::RemoveFreeClip(const GmNat3& cell, u32 face)
{
    // The reference keeps the clip alive after its place in the store is cleared, because the
    // scene queue still needs it.
    const CMwNodRef<CGameCtnBlock> clip = m_FreeClips.GetFreeClip(cell, face);
    if (!clip) return;
    m_FreeClips.SetFreeClip(cell, face, nullptr);
    Scene.QueueBlockToRemove(clip.Get());
    // The facing clip may have been hidden by the one that goes, so it is queued again. If no clip
    // faces this one, the queue is given null.
    Scene.QueueBlockToAdd(m_FreeClips.GetFreeClip(MoveBySide(cell, face), OppositeSide(face)));
}

// Adding and removing both go through here, so they visit the same faces as long as the clips of
// the units do not change in between. Terrain and clip blocks have no free clips.
template <class F> static void ForEachFreeClip(const CGameCtnBlock& block, F call)
{
    if (block.IsTerrain() || block.IsClip()) return;
    for (const auto& unit : block.BlockUnits) {
        for (u32 side = 0; side < 4; ++side)
            if (const ClipRef clip = unit->GetClip(side); clip && clip->IsFreeClip()) call(*unit, side);
        // At the top and bottom any clip counts, without the test for a free clip that the sides
        // need.
        for (const u32 face : { kUp, kDown })
            if (unit->GetClip(face)) call(*unit, face);
    }
}

void CMapGrid::AddFreeClips(const CGameCtnBlock& block)
{
    ForEachFreeClip(block, [&](const CGameCtnBlockUnit& unit, u32 face) { AddUnitFreeClip(unit, face); });
}

void CMapGrid::RemoveFreeClips(const CGameCtnBlock& block)
{
    ForEachFreeClip(block, [&](auto& unit, u32 face) { RemoveFreeClip(unit.GetAbsoluteCoord(), face); });
}

// What happens to the clips of a map when it is loaded.

namespace {

// The cell that a free clip closes, and the face of the cell at which the clip stands.
struct SClosedFace {
    GmNat3 Cell;
    u32 Face;
};
// Reverses the placement in AddUnitFreeClip, where the clip's Coord is the cell beyond the face: a
// top clip at y = 10 closes the cell at y = 9. It also writes IsTopClip and IsBottomClip of the
// block, so it is more than a query.
SClosedFace GetClosedFace(CGameCtnBlock& clip)
{
    const EClipType type = AsClip(clip).ClipType;
    clip.IsTopClip = type == EClipType::FreeClipTop;
    clip.IsBottomClip = type == EClipType::FreeClipBottom;
    const u32 face = clip.GetClipFace();
    return { MoveBySide(clip.Coord, OppositeSide(face)), face };
}

} // namespace

// Builds the clips from the blocks instead of taking over the baked ones, of which only the
// variants of the free clips are used. These must be stored before the first call of AddFreeClips,
// which reads them.
void CMapGrid::ResolveClips()
{
    for (const auto& block : m_Map.BakedBlocks) {
        if (!block->IsFreeClip()) continue;
        const auto [cell, face] = GetClosedFace(*block);
        if (IsInSize(cell)) m_FreeClips.SetStoredVariant(cell, face, block->Flags.MobilVariantIndex);
    }
    std::vector<GmNat3> cells; // the cells next to the sides at which blocks have clips that are not free
    for (const auto& block : m_Map.Blocks) {
        AddFreeClips(*block);
        if (block->IsTerrain() || IsRoadOrClip(*block)) continue;
        for (const auto& unit : block->BlockUnits)
            for (u32 side = 0; side < 4; ++side)
                if (GetClassicClip(unit.Get(), side)) cells.push_back(MoveBySide(unit->GetAbsoluteCoord(), side));
    }
    // From here on, free clips that are added by editing pick their own variants.
    m_FreeClips.ForgetStoredVariants();
    // Runs after the loop over the blocks because FixCellClip can create and remove blocks. The
    // index is tested before it is lowered, so cell 0 is still visited and an empty list is fine.
    // A cell that is listed twice is changed again only if it still needs it.
    for (size_t i = cells.size(); i-- > 0;) FixCellClip(cells[i]);
}

// Sets the clips at the four sides of each block of the kind Clip in BakedBlocks. The map's BakedClips name the clips,
// in the order of the blocks.
void CMapGrid::AssignBakedClips()
{
    // Gives an empty clip if the model is not found or is not a clip.
    const auto findClip = [&](const SGameCtnIdentifier& ident) {
        ClipRef clip;
        const CMwNodRef<CGameCtnBlockInfo> model = m_Collection->FindBlockInfo(ident);
        if (model && model->IsKindOf(ClassIdOf<CGameCtnBlockInfoClip>)) clip.SetNod(model.Get());
        return clip;
    };
    // Only moves forward over all blocks, so the records must be in the order of the blocks. A
    // block without a record would use up the remaining ones.
    auto record = m_Map.BakedClips.begin();
    for (const auto& block : m_Map.BakedBlocks) {
        if (!block->IsKind(EBlockKind::Clip)) continue;
        CreateBlockUnits(*block);
        while (record != m_Map.BakedClips.end() && record->Coord != block->Coord)
            ++record; // skips the records of clips that are not among the baked blocks
        if (record == m_Map.BakedClips.end()) continue;
        if (!block->BlockUnits.empty())
            for (u32 side = 0; side < 4; ++side) block->BlockUnits[0]->SetClip(side, findClip(record->Sides[side]));
        // Each record serves one block, so two clips with the same Coord take two successive
        // records.
        ++record;
    }
}

// Works on the clip's units, which must exist by now. A clip without units shares no cell.
static bool SharesCells(const CMapGrid& grid, const CGameCtnBlock& clip)
{
    return std::ranges::any_of(clip.BlockUnits, [&](const auto& unit) {
        const CGameCtnBlock* const there = grid.GetBlockAt(unit->GetAbsoluteCoord());
        return there && !there->IsTerrain();
    });
}

// Takes the baked clips, free clips and pylons as they are and queues them for the scene. Blocks
// of other kinds are passed over, and so are clips that do not fit on the map.
void CMapGrid::AddBakedClipsAndPylons()
{
    for (const auto& block : m_Map.BakedBlocks) {
        if (block->IsKind(EBlockKind::Clip)) {
            if (!FitsOnMap(*block)) continue;
            m_Map.Blocks.push_back(block);
            // Enters the clip into the grid only if none of its cells holds another block. Ground does not count.
            if (!SharesCells(*this, *block)) EnterUnits(*block);
            if (block->Flags.IsGround) CoverTerrain(*block);
        } else if (block->IsFreeClip()) {
            const auto [cell, face] = GetClosedFace(*block);
            if (!IsInSize(cell)) continue;
            // The rules by which facing free clips hide each other are not applied here: every
            // baked free clip inside the map is shown.
            m_FreeClips.SetFreeClip(cell, face, block.Get());
        } else if (!block->IsKind(EBlockKind::Pylon))
            continue;
        Scene.QueueBlockToAdd(block.Get());
    }
}

// Roads open their sides to each other.

std::optional<CMapGrid::SRoadShape> CMapGrid::TurnRoadSide(const GmNat3& cell, u32 side, bool open) const
{
    const CGameCtnBlock* const road = GetBlockAt(cell);
    if (side >= 4 || !road || !road->IsKind(EBlockKind::Road) || IsRoadOpen(*road, side) == open) return {};
    SidePattern sides = RotatedSidePattern({ road->Flags.MobilIndex, road->Dir });
    sides[side] = open;
    // Each combination of sides must have a shape, as the result is used unchecked. A dead end to
    // the North that also opens East becomes the corner, shape 2.
    const auto shape = FindSidePattern(sides);
    return SRoadShape{ road->BlockInfo, road->Coord, shape->Index, shape->Turns };
}

std::optional<CMapGrid::SRoadShape> CMapGrid::RoadWithSideOpened(const GmNat3& cell, u32 side) const
{
    const CGameCtnBlock* const road = GetBlockAt(cell);
    return road && !road->Flags.IsPillar ? TurnRoadSide(cell, side, true) : std::nullopt;
}
