/*
 * Lets the user build a variant of a block model directly on the map, where the model stands as a
 * preview block. EditBlockModel picks the cell and changes the place mode, and ToggleByPlaceMode
 * then sends each click to the cubes, clips, pylons or pylon passages of the variant. A toggle
 * first checks whether the change is allowed, then takes the preview block off the map, changes
 * the units of the variant and places the block anew. Unit offsets are relative to m_Origin, while
 * the cells passed in are map cells. In the place mode PylonColumns a second, temporary block
 * stands on the top level of the map.
 */
#include "game/map_editor/block_editor/block_editor.h"

#include "core/scoped_value.h"
#include "game/application/ctn_app.h"
#include "game/editors/outline_box.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/article.h"
#include "game/map_editor/block_editor/icon_capture.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/placement/terrain.h"
#include "game/map_editor/selection/outlines.h"
#include "game/menus/dialog_answers.h"

#include <algorithm>

static bool TouchesGround(EHeightRelation height)
{
    return height == EHeightRelation::OnGround || height == EHeightRelation::Inside;
}

// Takes the variant and origin from BlockEditorPreviewPlace, which must therefore be filled in
// before. When the model is refused, the constructor returns before it sets
// BlockEditor_PreviewBlockInfo, and ToggleByPlaceMode returns false for as long as that is null.
CBlockEditor::CBlockEditor(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model)
    : m_Editor(editor), m_Model(&model), m_Variant(model.GetVariant(editor.Map.BlockEditorPreviewPlace.IsGround,
                                                                    editor.Map.BlockEditorPreviewPlace.VariantIndex)),
      m_Origin(editor.Map.BlockEditorPreviewPlace.Coord)
{
    // Ground and clips come and go with other blocks, so this editor could not remove them again.
    const bool standsAlone = !model.IsTerrain() && !model.IsKindOf(ClassIdOf<CGameCtnBlockInfoClip>);
    // All units are checked before anything is placed, so a refusal leaves the map as it was.
    if (!standsAlone ||
        !std::ranges::all_of(m_Variant->BlockUnitInfos, [&](const auto& unit) { return CanOccupy(GetCell(*unit)); })) {
        Refuse(u"Emplacement not available");
        return;
    }
    editor.Map.BlockEditor_PreviewBlockInfo = &model;
    PlaceEditedBlock();
    PlacePylonTestBlock();
    // The modes other than Clips all ask for a pylon here. In Volume that does no harm, because
    // ChooseNextClipOrPylon returns at once in that mode. A current model of the right kind is
    // kept.
    const EBlockKind kind = editor.GetModes().Place == EPlaceMode::Clips ? EBlockKind::Clip : EBlockKind::Pylon;
    if (!editor.CurrentBlockInfo || editor.CurrentBlockInfo->GetKind() != kind) ChooseNextClipOrPylon();
}

CBlockEditor::~CBlockEditor()
{
    // The test block is a block of its own beside the preview, and only m_PylonTestBlock leads to
    // it, so it has to go while this object still exists.
    RemovePylonTestBlock();
    m_Editor.ReleaseBlockEditorPreview();
}

// Notes which of the two blocks stood on the map, so that the destructor brings back the preview
// only if it was there before.
CPreviewHider::CPreviewHider(CGameCtnEditorCommon& editor) : m_Editor(editor)
{
    m_HadPylonTestBlock = editor.BlockEditor && editor.BlockEditor->RemovePylonTestBlock();
    m_WasThere = RemovePreviewBlock(editor.Map);
}

CPreviewHider::~CPreviewHider()
{
    if (m_WasThere) PlacePreviewBlock(m_Editor.Map);
    // The block editor may have gone in the meantime, hence the second check. PlacePylonTestBlock
    // decides by itself whether the mode and the room allow a test block, so one can also appear
    // that did not fit before.
    if ((m_WasThere || m_HadPylonTestBlock) && m_Editor.BlockEditor) m_Editor.BlockEditor->PlacePylonTestBlock();
}

// Starts editing `model` at the cursor, or ends the editing if it is null. The model is remembered
// even if the function then returns early.
void CGameCtnEditorCommon::EditBlockModel(CGameCtnBlockInfo* model)
{
    BlockEditor2_BlockInfo = model;
    // Null only has an effect while a block model is being edited; otherwise it would throw the
    // user out of an unrelated place mode.
    if (!HasMap() || !Cursor || IsPuzzleOrSimple() || (!model && !Modes.IsEditingBlockModel())) return;
    const GmNat3 cell = GetCursor()->Place.Coord;
    // This must come before SetPlaceMode, because the constructor of CBlockEditor reads the place.
    // A cell with a ground surface selects the ground variant, any other cell the air variant.
    Map.BlockEditorPreviewPlace = { .Coord = cell, .IsGround = GetGrid(Map).HasGroundSurface(cell) };
    SetPlaceMode(model ? EPlaceMode::Volume : EPlaceMode::Block);
}

void UseBlockEditorKey(CGameCtnEditorCommon& editor, u32 numberKeyIndex)
{
    constexpr EPlaceMode kModes[] = { EPlaceMode::Volume, EPlaceMode::Clips, EPlaceMode::Pylons,
                                      EPlaceMode::PylonColumns };
    // The icon shows the edited block, so the fifth key, which has index 4, does nothing without a
    // preview block.
    if (numberKeyIndex == std::size(kModes) && editor.Map.BlockEditor_PreviewBlock) BeginIconCapture(editor);
    if (numberKeyIndex >= std::size(kModes)) return;
    // For example, index 2 first switches to Pylons, and when pressed again takes the next pylon.
    // Index 0 pressed again changes nothing, because Volume has no models to choose from.
    if (editor.GetModes().Place != kModes[numberKeyIndex])
        editor.SetPlaceMode(kModes[numberKeyIndex]);
    else if (editor.BlockEditor)
        editor.BlockEditor->ChooseNextClipOrPylon();
}

// The meaning of `cell` depends on the mode: for clips it is the cell beside the block, otherwise
// a cell of the block itself or, for cubes, one that may join it. Clips and pylons end up on the
// side opposite to `dir`, and cubes ignore `dir`.
bool CBlockEditor::ToggleByPlaceMode(const GmNat3& cell, u32 dir)
{
    if (!m_Editor.Map.BlockEditor_PreviewBlockInfo || !GetGrid(m_Editor.Map).IsInSize(cell)) return false;
    switch (m_Editor.GetModes().Place) {
    case EPlaceMode::Volume:
        return ToggleCubes(cell);
    case EPlaceMode::Clips:
        return ToggleClip(cell, dir);
    case EPlaceMode::Pylons:
        return TogglePylon(cell, dir);
    default:
        return TogglePylonPassage(cell, dir);
    }
}

// The edited block, as it stands on the map.

GmNat3 CBlockEditor::GetCell(const CGameCtnBlockUnitInfo& unit) const
{
    return { m_Origin.x + unit.Offset.x, m_Origin.y + unit.Offset.y, m_Origin.z + unit.Offset.z };
}

CGameCtnBlockUnitInfo* CBlockEditor::GetUnitAt(const GmNat3& cell) const
{
    // The coordinates are unsigned, so a cell below the origin wraps around: x 4 with origin 5
    // gives 4294967295, and no unit is found there.
    return m_Variant->FindUnitAt({ cell.x - m_Origin.x, cell.y - m_Origin.y, cell.z - m_Origin.z });
}

// Returns whether the edited block may take up a cell. Only ground and clips make way for it.
bool CBlockEditor::CanOccupy(const GmNat3& cell) const
{
    // The preview block counts as free space, because callers also ask while it still stands on
    // the map.
    const CMapGrid& grid = GetGrid(m_Editor.Map);
    const CGameCtnBlock* const block = grid.GetBlockAt(cell);
    return grid.IsInSize(cell) &&
           (!block || block->IsTerrain() || block->IsClip() || block == m_Editor.Map.BlockEditor_PreviewBlock.Get());
}

bool CBlockEditor::Refuse(const char16_t* reason) const { return m_Editor.ShowMessage(reason, false), false; }

// Brings the map up to date with the variant. Except in the constructor, callers have removed the
// preview block before they changed the units, so that it left the map with the shape it was
// placed with.
void CBlockEditor::PlaceEditedBlock()
{
    m_Variant->UpdateDerived(m_Model->GetKind());
    PlacePreviewBlock(m_Editor.Map);
    FCells cells;
    for (const auto& unit : m_Variant->BlockUnitInfos) cells.push_back(GetCell(*unit));
    ShowCells(m_Editor, m_BlockOutline, kBlueOutline, cells);
}

// Cubes.

// Returns the cells that are toggled together with `cell`: the ground of a column comes and goes as a whole.
CBlockEditor::FCells CBlockEditor::GetCellsToggledWith(const GmNat3& cell) const
{
    const CMapGrid& grid = GetGrid(m_Editor.Map);
    const CGameCtnBlock* const ground = grid.GetTerrainBlockAt(cell.x, cell.z);
    const CGameCtnZone* const zone = ground ? ground->BlockInfo->ZoneLink.Get() : nullptr;
    // The comparison with Coord.y comes first, because the unsigned difference would wrap below
    // the ground. With ground at y 1 and a zone height of 2, the cells at y 1 and 2 bring the
    // whole ground block along, while y 3 is toggled alone.
    if (!zone || cell.y < ground->Coord.y || cell.y - ground->Coord.y >= zone->Height) return { cell };
    FCells cells;
    for (const auto& unit : ground->BlockUnits)
        if (const GmNat3 place = unit->GetAbsoluteCoord(); grid.IsInSize(place)) cells.push_back(place);
    return cells;
}

// One bad cell is enough to refuse them all, so a column of ground is not added in part.
const char16_t* CBlockEditor::FindObstacle(const FCells& cells) const
{
    for (const GmNat3& cell : cells) {
        // Offsets are unsigned and counted from the origin, so a cube cannot lie on its lower side
        // on any axis. ToggleCubes relies on this when it subtracts the origin.
        if (cell.x < m_Origin.x || cell.y < m_Origin.y || cell.z < m_Origin.z)
            return u"Error: one of your volume units is below one of the x, y or z origins of the bloc, operation "
                   u"canceled";
        if (!m_Variant->IsGround() && TouchesGround(GetGrid(m_Editor.Map).GetHeightClassAt(cell)))
            return u"Error: you can not place a ground volume on an air block, operation canceled";
        if (!CanOccupy(cell)) return u"Emplacement not available";
    }
    return nullptr;
}

// Whether `cell` itself has a cube decides for all cells toggled with it: either all of them are
// removed or all are added. Refusals come before the preview block is removed, so that it stays in
// place.
bool CBlockEditor::ToggleCubes(const GmNat3& cell)
{
    auto& units = m_Variant->BlockUnitInfos;
    FCells cells = GetCellsToggledWith(cell);
    if (HasCubeAt(cell)) {
        const auto isToggled = [&](const auto& unit) { return std::ranges::count(cells, GetCell(*unit)) != 0; };
        // A block without units would have no cell left on the map, so the last cubes cannot be
        // removed, even if they would go together as one column.
        if (std::ranges::all_of(units, isToggled))
            return Refuse(u"Error: you must have at least one volume block, operation canceled");
        RemovePreviewBlock(m_Editor.Map);
        std::erase_if(units, isToggled);
    } else {
        if (const char16_t* const obstacle = FindObstacle(cells)) return Refuse(obstacle);
        RemovePreviewBlock(m_Editor.Map);
        // Some cells of the column may already belong to the block, and adding them again would
        // give two units at one offset.
        std::erase_if(cells, [&](const GmNat3& each) { return HasCubeAt(each); });
        // A new cube accepts a pylon at the first of the two positions on side 0, which is bit 0,
        // and at no other.
        for (const auto& [x, y, z] : cells)
            m_Variant->AddUnit({ x - m_Origin.x, y - m_Origin.y, z - m_Origin.z }).AcceptPylons = 1;
    }
    // The ground is read while the preview block is off the map, and the results are in the
    // variant before the block is placed again.
    UpdateUndergroundAndClips();
    if (m_Variant->IsGround()) StoreMapGroundInVariant();
    PlaceEditedBlock();
    WarnIfNoCubeAtOriginOrGround();
    return true;
}

// Updates which cells are underground, and removes the clips between two cells of the block.
void CBlockEditor::UpdateUndergroundAndClips()
{
    for (const auto& unit : m_Variant->BlockUnitInfos) {
        const GmNat3 cell = GetCell(*unit);
        const EHeightRelation height = GetGrid(m_Editor.Map).GetHeightClassAt(cell);
        // Inside counts as underground here, although TouchesGround also counts it as on the
        // ground.
        unit->Underground = height == EHeightRelation::Below || height == EHeightRelation::Inside;
        // A clip marks an end of the block, so it goes as soon as the block continues on that
        // side.
        for (u32 side = 0; side < 4; ++side)
            if (unit->GetClip(side) && HasCubeAt(MoveBySide(cell, side))) unit->SetClip(side, {});
    }
}

// Stores in the variant which ground the map has below the block, and below the neighbouring cells to which its clips
// lead. Free clips do not count. If any of this ground is not flat, also stores all ground of the map that is not the
// default one.
void CBlockEditor::StoreMapGroundInVariant()
{
    const CMapGrid& grid = GetGrid(m_Editor.Map);
    // The cast relies on the caller having checked IsGround.
    auto& variant = static_cast<CGameCtnBlockInfoVariantGround&>(*m_Variant);
    FCells columns;
    CellKeys known;
    // Reduces a cell to its column, so that stacked cubes count once. Columns without a terrain
    // cell are skipped, which is why the code below can dereference GetTerrainCell without a
    // check.
    const auto add = [&](const GmNat3& cell) {
        const GmNat3 column{ cell.x, 0, cell.z };
        if (grid.GetTerrainCell(column) && known.insert(GetCellKey(column)).second) columns.push_back(column);
    };
    for (const auto& unit : variant.BlockUnitInfos) add(GetCell(*unit));
    for (const auto& unit : variant.BlockUnitInfos)
        for (u32 side = 0; side < 4; ++side)
            if (const auto clip = unit->GetClip(side); clip && !clip->IsFreeClip())
                add(MoveBySide(GetCell(*unit), side));
    if (std::ranges::any_of(columns, [&](const auto& cell) { return !grid.GetTerrainCell(cell)->IsCurrentFlat(); }))
        for (u32 x = 0; x < grid.GetSize().x; ++x)
            for (u32 z = 0; z < grid.GetSize().z; ++z)
                if (const auto* const column = grid.GetTerrainCell({ x, 0, z }); column && column->Zones.size() > 1)
                    add({ x, 0, z });

    // The old ground is cleared before the search for a common one, so if there is none, the
    // variant is left without any instead of with outdated entries.
    variant.ClearAutoTerrains();
    variant.AutoTerrainHeightOffset = 0;
    const CMwNodRef<CGameCtnZoneGenealogy> common = GetCommonGround(grid, columns);
    if (!common) return;
    // The height is relative to the block and may be negative: a common height of 2 with the
    // origin at y 5 gives -3. Hence the signed casts, here and for the columns, where x 4 with
    // origin 5 becomes -1.
    variant.AutoTerrainHeightOffset = common->GetLastHeight() - s32(m_Origin.y);
    for (const GmNat3& column : columns)
        variant.AutoTerrains.push_back(
            MakeAutoTerrain(*grid.GetTerrainCell(column), *common,
                            { s32(column.x) - s32(m_Origin.x), 0, s32(column.z) - s32(m_Origin.z) }));
}

void CBlockEditor::WarnIfNoCubeAtOriginOrGround() const
{
    const auto& units = m_Variant->BlockUnitInfos;
    const auto isOnGround = [&](const auto& unit) {
        return TouchesGround(GetGrid(m_Editor.Map).GetHeightClassAt(GetCell(*unit)));
    };
    // Each axis is checked on its own, so no cube has to stand at the origin itself: offsets { 0,
    // 1, 1 } and { 1, 0, 0 } together satisfy all three.
    const auto leavesOrigin = [&](u32 GmNat3::*axis) {
        return std::ranges::none_of(units, [&](const auto& unit) { return unit->Offset.*axis == 0; });
    };
    CFastStringInt warnings; // in one text, because a second dialog would take the place of the first
    if (std::ranges::any_of(kCellAxes, leavesOrigin))
        warnings = u"Warning: you must place at least one volume unit on the x/y/z origins of the block (= lower right "
                   u"extremity with reset camera direction)\n";
    if (m_Variant->IsGround() && std::ranges::none_of(units, isOnGround))
        warnings += u"Warning: a block defined as ground block must have at least one volume cube on the ground\n";
    if (warnings.empty()) return;
    // Each warning ends with a line break, and the last one is not wanted. The text cannot be
    // empty here, as pop_back requires.
    warnings.pop_back();
    m_Editor.ShowMessage(warnings, false);
}

// Clips, which are the ends of blocks. The user places a clip from the cell beside the block.

bool CBlockEditor::ToggleClip(const GmNat3& cellBesideBlock, u32 dirToBlock)
{
    const CMwNodRef<CGameCtnBlockInfoClip> model = NodAs<CGameCtnBlockInfoClip>(m_Editor.CurrentBlockInfo.Get());
    if (!model) return false;
    const CMapGrid& grid = GetGrid(m_Editor.Map);
    const GmNat3 blockCell = MoveBySide(cellBesideBlock, dirToBlock);
    const CGameCtnBlock* const there = grid.GetBlockAt(cellBesideBlock);
    // The clip is shown in the cell beside the block, so the ground there, not that below the
    // block, decides which variant it needs. A variant without mobils has nothing to show.
    const bool isOnGround = TouchesGround(grid.GetHeightClassAt(cellBesideBlock));
    const CGameCtnBlockInfoVariant* const shown = model->GetVariant(isOnGround, 0);
    CGameCtnBlockUnitInfo* const unit = GetUnitAt(blockCell);
    if (!shown || !shown->HasMobils())
        return Refuse(isOnGround ? u"This clip can only be placed in air" : u"This clip can only be placed on ground");
    if (!unit) return Refuse(u"The clip must be attached to the block");
    // The edited block is neither terrain nor a clip, so this also refuses a clip between two of
    // its own cubes.
    if (there && !there->IsTerrain() && !there->IsClip()) return Refuse(u"Emplacement not available");

    const u32 side = OppositeSide(dirToBlock);
    RemovePreviewBlock(m_Editor.Map);
    // Any clip on this side is removed, whichever model is chosen. To exchange one clip for
    // another, the user toggles twice.
    unit->SetClip(side, unit->GetClip(side) ? nullptr : model.Get());
    PlaceEditedBlock();
    return true;
}

// Pylons: two positions on each side.

static u32 GetPylonBits(u32 side) { return 3u << 2 * side; }

// Adds or removes both pylon positions on one side of a cube. Two adjacent cubes share the border
// between them, so a pylon recorded in either of them counts as being there.
bool CBlockEditor::TogglePylon(const GmNat3& cell, u32 dirFromPylon)
{
    const CMwNodRef<CGameCtnBlockInfo> model = m_Editor.CurrentBlockInfo;
    if (!model || model->GetKind() != EBlockKind::Pylon) return false;
    CGameCtnBlockUnitInfo* const unit = GetUnitAt(cell);
    if (!unit) return Refuse(u"You must place the pylon on a block square");
    // Each side has two bits in the masks: side 0 has the value 3, side 1 has 12 and side 3 has
    // 192.
    const u32 side = OppositeSide(dirFromPylon), bits = GetPylonBits(side);
    CGameCtnBlockUnitInfo* const next = GetUnitAt(MoveBySide(cell, side));
    const bool isAdded = !unit->Pylons[side] && !(next && next->Pylons[dirFromPylon]);

    RemovePreviewBlock(m_Editor.Map);
    unit->Pylons[side] = isAdded ? static_cast<CGameCtnBlockInfoPylon*>(model.Get()) : nullptr;
    unit->PlacePylons = isAdded ? unit->PlacePylons | bits : unit->PlacePylons & ~bits;
    // The neighbour gives up its entry in both cases, so that the border has one pylon at most,
    // recorded in the cube that was clicked.
    if (next) {
        next->Pylons[dirFromPylon] = nullptr;
        next->PlacePylons &= ~GetPylonBits(dirFromPylon);
    }
    // When a pylon is removed, the cubes below keep their AcceptPylons bits, so pylons may still
    // pass there.
    for (u32 y = 0; isAdded && y < unit->Offset.y; ++y) // the pylon passes through these units
        if (CGameCtnBlockUnitInfo* const below = m_Variant->FindUnitAt({ unit->Offset.x, y, unit->Offset.z })) {
            below->AcceptPylons |= bits;
            below->PlacePylons &= ~bits;
        }
    PlaceEditedBlock();
    return true;
}

bool CBlockEditor::TogglePylonPassage(const GmNat3& cell, u32 dirFromPylon)
{
    const CMwNodRef<CGameCtnBlockInfo> model = m_Editor.CurrentBlockInfo;
    if (!model || model->GetKind() != EBlockKind::Pylon) return false;
    const CGameCtnBlockUnitInfo* const unit = GetUnitAt(cell);
    if (!unit) return Refuse(u"You must place the pylon on a block square");
    const u32 side = OppositeSide(dirFromPylon);
    // The first of the two bits stands for the whole side. The shift is done before the `&`.
    const bool isPassing = unit->AcceptPylons & 1u << 2 * side;
    const GmNat3 column = unit->Offset, next = MoveBySide(column, side);
    RemovePreviewBlock(m_Editor.Map);
    for (const auto& each : m_Variant->BlockUnitInfos) {
        const auto isIn = [&](const GmNat3& place) { return each->Offset.x == place.x && each->Offset.z == place.z; };
        // The border belongs to two columns, so the units of both are changed at every height,
        // each on the side that faces the other. Afterwards they agree, even if their bits
        // differed before. Units elsewhere get 0, which changes nothing.
        const u32 bits = isIn(column) ? GetPylonBits(side) : isIn(next) ? GetPylonBits(dirFromPylon) : 0;
        each->AcceptPylons = isPassing ? each->AcceptPylons & ~bits : each->AcceptPylons | bits;
    }
    PlaceEditedBlock();
    return true;
}

void CBlockEditor::PlacePylonTestBlock()
{
    if (m_Editor.GetModes().Place != EPlaceMode::PylonColumns) return;
    // Eight bits: two positions on each of four sides.
    constexpr u32 kEverywhere = 255;
    const GmNat3 top{ m_Origin.x, GetGrid(m_Editor.Map).GetSize().y - 1, m_Origin.z };
    const CMwNodRef<CGameCtnBlockInfoClassic> model = new CGameCtnBlockInfoClassic;
    CGameCtnBlockInfoVariant& variant = *model->VariantBaseAir;
    variant.ClearUnits();
    CellKeys known;
    for (const auto& unit : m_Variant->BlockUnitInfos) {
        const GmNat3 column{ unit->Offset.x, 0, unit->Offset.z };
        // The test block is one unit high, so each column gives one unit. Its clips are those of
        // the first unit found in that column.
        if (!known.insert(GetCellKey(column)).second) continue;
        // Nothing is on the map yet at this point, so it is enough to return. A test block that
        // still stands there fails this check too, so a second call does not add another.
        if (!CanOccupy({ top.x + column.x, top.y, top.z + column.z })) return;
        CGameCtnBlockUnitInfo& place = variant.AddUnit(column);
        place.AcceptPylons = place.PlacePylons = kEverywhere;
        for (u32 side = 0; side < 4; ++side) place.SetClip(side, unit->GetClip(side));
    }
    variant.UpdateDerived(EBlockKind::Classic);
    m_PylonTestBlock = m_Editor.Map.PlaceBlockAt(*model, nullptr, { .Coord = top }, false, false);
}

bool CBlockEditor::RemovePylonTestBlock()
{
    if (!m_PylonTestBlock) return false;
    m_Editor.Map.RemoveBlock(*m_PylonTestBlock, false);
    m_PylonTestBlock = nullptr;
    return true;
}

// Models of clips and pylons.

template <class T> static CBlockEditor::FModels LoadModels(const CGameCtnEditorCommon& editor, const char16_t* message)
{
    CGameDialogs* const dialogs = editor.App ? editor.App->BasicDialogs.Get() : nullptr;
    // The message has to stay up during the loop, so it is declared out here and closed when the
    // function returns.
    std::optional<CShownDialog> wait;
    if (dialogs) wait.emplace(*dialogs, dialogs->DoWaitMessage({ .Message = message, .Abort = u"Cancel" }));
    CBlockEditor::FModels models;
    for (const auto& article : editor.Challenge->Collection->ArticleBlockInfoList)
        if (CMwNod* const model = article->IsCollectorOfClass(ClassIdOf<T>) ? article->GetCollector() : nullptr)
            models.push_back(AsBlockInfoUnchecked(model));
    return models;
}

// Lists the clips that the user can place. The default clips of the zones are left out, because they are placed
// automatically.
CBlockEditor::FModels CBlockEditor::ListClips() const
{
    FModels clips = LoadModels<CGameCtnBlockInfoClip>(m_Editor, u"Loading clips, please wait");
    const auto& zones = m_Editor.Challenge->Collection->ZoneList;
    std::erase_if(clips, [&](const auto& clip) {
        return clip->GetKind() != EBlockKind::Clip || std::ranges::any_of(zones, [&](const auto& zone) {
                   const auto* const flat = NodAs<CGameCtnZoneFlat>(zone.Get());
                   return flat && flat->BlockInfoClip.Nod() == clip.Nod();
               });
    });
    // Capital letters sort before small ones, so "Zeta" comes before "alpha".
    std::ranges::sort(clips, {}, [](const auto& clip) { return clip->Ident.Id.GetText(); });
    return clips;
}

CBlockEditor::FModels CBlockEditor::ListPylons() const
{
    return LoadModels<CGameCtnBlockInfoPylon>(m_Editor, u"Loading pylons, please wait");
}

// Goes through the list in a circle: with three models, the first leads to the second and the
// third back to the first. A current model that is not in the list, such as a pylon after a change
// to Clips, also leads to the first. An empty list selects null.
void CBlockEditor::ChooseNextClipOrPylon()
{
    const EPlaceMode mode = m_Editor.GetModes().Place;
    if (mode == EPlaceMode::Volume) return;
    const FModels models = mode == EPlaceMode::Clips ? ListClips() : ListPylons();
    const auto current = std::ranges::find(models, m_Editor.CurrentBlockInfo);
    // The first comparison protects the second, because `current + 1` is not allowed at the end of
    // the list.
    const bool isLast = current == models.end() || current + 1 == models.end();
    m_Editor.SelectBlockModel(models.empty() ? nullptr : isLast ? models[0].Get() : current[1].Get());
}
