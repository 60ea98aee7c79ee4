/*
 * Takes the picture that becomes the icon of a block model or a macroblock. The constructor of
 * CIconCapture hides the scene, shows the subject again and collects in m_Points the world points
 * that must fit in the picture. Aim then fits an orthographic camera around them, and SwapLight
 * brings in another light. The destructor undoes the light and the hiding, so the map looks
 * different for as long as the object lives. The free functions at the end drive this through
 * editor.IconCapture, and EndIconCapture also decides what the editor does next.
 */
#include "game/map_editor/block_editor/icon_capture.h"

#include "core/log.h"
#include "game/application/ctn_app.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/block_editor/block_editor.h"
#include "game/map_editor/parts.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "game/scene/stage/thumbnail.h"
#include "hms/item.h"
#include "hms/view/viewport.h"
#include "hms/zone.h"
#include "plug/file/file_tga.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"

#include <algorithm>
#include <unordered_set>

// Takes the bounds of the points in the camera's own axes. Moving cameraPosition shifts the box by
// the opposite amount, so its size depends only on the points, the turn and `size`.
SIconView GetIconView(std::span<const GmVec3> points, const GmVec3& cameraPosition, u32 quarterTurns, u32 size)
{
    constexpr float kDepthMargin = 1.1f;
    SIconView view;
    static_cast<GmMat3&>(view.Location) = GmMat3().SetFromDir({ 1, -1, 1 }).RotateY(float(quarterTurns) * kPi / 2);
    view.Location.Transl = cameraPosition;
    // Without points the box keeps its default value, so callers have to check for that first, as
    // Aim does.
    if (points.empty()) return view;
    // InverseTransform changes the vector itself, so it gets a copy. Starting from a real point
    // keeps the origin out of the bounds.
    GmVec3 min = GmVec3(points[0]).InverseTransform(view.Location), max = min;
    for (GmVec3 point : points) {
        point.InverseTransform(view.Location);
        min = { std::min(min.x, point.x), std::min(min.y, point.y), std::min(min.z, point.z) };
        max = { std::max(max.x, point.x), std::max(max.y, point.y), std::max(max.z, point.z) };
    }
    view.Box.SetMinMax(min, max);
    GmVec3& half = view.Box.HalfDiag;
    // The picture is square, so the larger half extent counts for both axes. The factor leaves
    // about half a pixel free at each edge: for 128 pixels it is 129 / 128.
    half.x = half.y = std::max(half.x, half.y) * float(size + 1) / float(size);
    half.z *= kDepthMargin;
    return view;
}

static void Show(const CSceneMobil* mobil)
{
    // A block without a mobil, or an item without a stage, gives null here.
    if (mobil) mobil->Item->SetVIdFlags(WithVId(mobil->Item->VIdFlags, kVIdHideAlways, false));
}

static void Show(const CGameCtnBlock& block)
{
    Show(block.Mobil.Get());
    for (const auto& mobil : block.ExtraMobils) Show(mobil.Get());
}

// The order matters: IsSubject reads m_Selected, HideSceneMobils would hide again what the Unhide
// functions show, and Aim needs the points that they collect.
CIconCapture::CIconCapture(CGameCtnEditorCommon& editor)
    : m_Editor(editor), m_Subject(editor.GetEditedCollector()), m_Camera(new CSceneCamera)
{
    if (CScene3d* const scene = editor.GameScene ? editor.GameScene->GetScene() : nullptr) scene->AddObject(*m_Camera);
    for (const GmNat3& cell : editor.SelectedCoords) m_Selected.insert(GetCellKey(cell));
    editor.HideSceneMobils();
    UnhideSubjectBlocks();
    if (editor.BlockEditor)
        UnhideSubjectClips();
    else
        UnhideSubjectItems();
    Aim();
    SwapLight();
}

CIconCapture::~CIconCapture()
{
    // The second swap puts the map's own light back.
    SwapLight();
    m_Editor.ShowSceneMobils();
    m_Camera->RemoveFromScene();
}

CSceneCamera& CIconCapture::GetCamera() const { return *m_Camera; }

// What the icon shows.

bool CIconCapture::IsSubject(const CGameCtnBlock& block) const
{
    if (m_Editor.BlockEditor) return &block == m_Editor.Map.BlockEditor_PreviewBlock.Get();
    // Only the cell of the first unit counts, so a block of which just other cells are selected
    // stays hidden. The check for empty BlockUnits has to come before the access to the first
    // unit.
    return !block.IsTerrain() && !block.IsClip() && !block.BlockUnits.empty() &&
           m_Selected.contains(GetCellKey(block.BlockUnits[0]->GetAbsoluteCoord()));
}

void CIconCapture::UnhideSubjectBlocks()
{
    const SCellGeometry& cells = GetGrid(m_Editor.Map).GetCellGeometry();
    const GmVec3 half = GmVec3{ cells.SquareSize, cells.SquareHeight, cells.SquareSize } * 0.5f;
    for (const auto& block : m_Editor.Challenge->Blocks) {
        if (!IsSubject(*block)) continue;
        Show(*block);
        for (const auto& unit : block->BlockUnits) {
            const GmNat3 cell = unit->GetAbsoluteCoord();
            // Clips are shown with the block, but add no points, so they do not widen the picture.
            for (u32 face = 0; face <= kDown; ++face)
                if (const CGameCtnBlock* const clip = GetGrid(m_Editor.Map).GetFreeClips().GetFreeClip(cell, face))
                    Show(*clip);
            // The points are the corners of the cells, not of the mesh. The box is centred half a
            // cell above the floor: a cell of 32 by 8 by 32 gives a `half` of { 16, 4, 16 }, and
            // the box reaches from 0 to 8 above the floor.
            const GmVec3 floor = cells.CellCenterToWorld(cell);
            const auto corners = GmBoxAligned{ floor + GmVec3{ 0, half.y, 0 }, half }.GetCorners();
            m_Points.insert(m_Points.end(), corners.begin(), corners.end());
        }
    }
}

// Shows the ends of the edited block. Each end is a mobil of a clip in a cell beside the block. Other mobils of the
// same clip are ends of other blocks, and stay hidden.
void CIconCapture::UnhideSubjectClips() const
{
    const CGameCtnBlock* const block = m_Editor.Map.BlockEditor_PreviewBlock.Get();
    for (u32 i = 0; block && i < block->BlockUnits.size(); ++i)
        for (u32 side = 0; side < 4; ++side) {
            if (!block->BlockUnits[i]->GetClip(side)) continue;
            const GmNat3 beside = MoveBySide(block->BlockUnits[i]->GetAbsoluteCoord(), side);
            const CGameCtnBlock* const clip = GetGrid(m_Editor.Map).GetBlockAt(beside);
            // Seen from the cell beside, the shared face is on the opposite side, hence the index.
            if (clip && clip->IsClip()) Show(clip->ExtraMobils[OppositeSide(side)].Get());
        }
}

void CIconCapture::UnhideSubjectItems()
{
    const CMapStage* const stage = m_Editor.GameScene ? m_Editor.GameScene->Stage.get() : nullptr;
    std::vector<const CGameCtnAnchoredObject*> items;
    std::unordered_set<const CGameCtnAnchoredObject*> known;
    const auto add = [&](const CGameCtnAnchoredObject* item) {
        if (known.insert(item).second) items.push_back(item);
    };
    for (const auto& item : m_Editor.Challenge->AnchoredObjects)
        if (m_Selected.contains(GetCellKey(item->BlockUnitCoord))) add(item.Get());
    // `items` grows during the loop, which would invalidate the iterators of a range-based loop.
    // This also finds the links of linked items, selected or not. `known` ends cycles: if A links
    // to B and B to A, the list stays A, B.
    for (size_t i = 0; i < items.size(); ++i) {
        std::ranges::for_each(items[i]->GetLinkedObjects(), add);
        const CSceneMobil* const mobil = stage ? stage->GetItemMobil(*items[i]) : nullptr;
        Show(mobil);
        if (mobil && mobil->GetTree()) AddPoints(*mobil->GetTree(), mobil->GetLocation());
    }
}

void CIconCapture::AddPoints(const CPlugTree& tree, const GmIso4& place)
{
    // The location is handed down, so transforms multiply from parent to child. A tree without
    // UseLocation passes on its parent's location unchanged.
    const GmIso4 location = tree.Flags.UseLocation ? GmIso4().SetMult(tree.Location, place) : place;
    if (tree.Visual) {
        const auto points = std::as_const(*tree.Visual).FindVertexData<GmVec3>(EPlugVertexUsage::Position);
        // Transforms a copy of each vertex, because the mesh has to keep its own positions. A
        // visual without positions adds nothing.
        for (u32 i = 0; points && i < points.Count; ++i) m_Points.push_back(GmVec3(points[i]).MultIso4(location));
    }
    // Goes through all levels of detail, not only the visible one.
    for (const CPlugTree* const child : tree.GetTreesDirectlyBelow()) AddPoints(*child, location);
}

// Light, camera and file of the icon.

void CIconCapture::SwapLight()
{
    constexpr size_t kFirst = 17;
    CHmsZone* const zone = m_Editor.GameScene ? m_Editor.GameScene->GetZone() : nullptr;
    if (!zone) return;
    // While the icon is shown, m_Light holds the map's values, so the calls have to come in pairs.
    // The values with index 17 to 22 are exchanged.
    std::swap(zone->LightingState.SceneFlagA, m_Light.SceneFlagA);
    std::ranges::swap_ranges(m_Light.EnvValues, std::span(zone->LightingState.EnvValues).subspan(kFirst, 6));
}

void CIconCapture::Aim() const
{
    if (m_Points.empty() || !m_Subject) return;
    const CMapGrid& grid = GetGrid(m_Editor.Map);
    const GmNat3 size = grid.GetSize();
    const auto* const ground = grid.GetTerrainCell({ size.x / 2, 0, size.z / 2 });
    // A negative height has to become 0 before the conversion, since it would wrap to a huge u32.
    // On a map of 48 by 48 cells, the middle is column 24, 24.
    const GmNat3 middle{ size.x / 2, ground ? u32(std::max(ground->BottomHeight, 0)) : 0, size.z / 2 };
    const GmNat3 cell = m_Editor.BlockEditor ? m_Editor.Map.BlockEditorPreviewPlace.Coord : middle;
    const GmVec3 cameraPosition = grid.CoordToWorldCorner(cell) + GmVec3{ 0, grid.GetGroundOffset(), 0 };
    const auto* const block = dynamic_cast<const CGameCtnBlockInfo*>(m_Subject.Get());
    const CGameCtnCollector* const turned =
        block && block->IconMacroBlockInfo ? block->IconMacroBlockInfo.Get() : m_Subject.Get();
    const SIconView view = GetIconView(m_Points, cameraPosition, turned->IconQuarterRotationY, kSize);
    m_Camera->GetHmsCamera().SetLocationNow(view.Location);
    m_Camera->GetHmsCamera().Projection.SetOrtho(view.Box);
}

void CIconCapture::Rotate()
{
    if (m_Subject) m_Subject->IconQuarterRotationY = (m_Subject->IconQuarterRotationY + 1) % 4;
    Aim();
}

std::unique_ptr<SGameCtnCollectorIcon> MakeIcon(const CPlugFileImg& picture)
{
    auto icon = std::make_unique<SGameCtnCollectorIcon>();
    icon->Width = u16(picture.Layout().Width);
    icon->Height = u16(picture.Layout().Height);
    // Stores row after row, so the pixel at x, y gets the index y * Width + x: in a picture 4
    // wide, { 1, 2 } is number 9.
    for (u32 y = 0; y < icon->Height; ++y)
        for (u32 x = 0; x < icon->Width; ++x) icon->Pixels.push_back(picture.GetPixel(x, y));
    return icon;
}

void CIconCapture::Store()
{
    CHmsViewport* const viewport = m_Editor.App ? m_Editor.App->Viewport.Get() : nullptr;
    const CMwNodRef<CPlugFileImg> picture = viewport ? RenderPicture(*m_Camera, *viewport, kSize) : nullptr;
    // A failed rendering ends here too, before anything in the model is changed.
    if (!picture || !m_Subject) return Log("[Map] No icon was made, because there is no display");
    // If the model has an icon file, the picture is written there, and IconFid gets the new image
    // only if that succeeds. Otherwise the pixels go to IconCache.
    if (CSystemFid* const file = m_Subject->IconFid.Fid.Get()) {
        const CMwNodRef<CPlugFileTga> copy = new CPlugFileTga;
        copy->SetPixels(picture->Layout(), picture->Pixels());
        copy->IsTopFirst = picture->IsTopFirst;
        if (CSystemArchiveNod::SaveNodToFid(*file, *copy)) m_Subject->IconFid.Set(copy.Get());
        return;
    }
    m_Subject->IconCache = MakeIcon(*picture);
}

// The dialog in which the user makes the icon.

static void EndIconCapture(CGameCtnEditorCommon& editor, bool saves)
{
    // `capture` lives until the end of this statement. Store therefore renders while the rest of
    // the map is still hidden, and the map is restored before the dialog closes.
    if (const auto capture = std::exchange(editor.IconCapture, nullptr); capture && saves) capture->Store();
    if (editor.EditorInterface) editor.GetScreen()->ShowIconDialog(nullptr);
    if (editor.BlockEditor) {
        if (saves) editor.BlockEditor2_BlockInfo->IconAutoUseGround = editor.Map.BlockEditorPreviewPlace.IsGround;
        return;
    }
    // Saving leads on to the macroblock's own file. Cancelling drops the macroblock that was
    // waiting to be saved.
    if (saves && editor.MacroBlockInfoToSave)
        editor.SetStatus(EEditorStatus::SaveMacroblock);
    else
        editor.MacroBlockInfoToSave = {};
}

void BeginIconCapture(CGameCtnEditorCommon& editor)
{
    // Ends the former capture first: otherwise its destructor would show again what the new one hides.
    editor.IconCapture = nullptr;
    editor.IconCapture = std::make_shared<CIconCapture>(editor);
    if (!editor.EditorInterface || !editor.GetScreen()->ShowIconDialog(&editor.IconCapture->GetCamera()))
        EndIconCapture(editor, true);
}

void RotateIcon(CGameCtnEditorCommon& editor)
{
    if (editor.IconCapture) editor.IconCapture->Rotate();
}

void SaveIcon(CGameCtnEditorCommon& editor)
{
    // Without a capture, EndIconCapture must not run: it could change the editor's status or drop
    // MacroBlockInfoToSave.
    if (editor.IconCapture) EndIconCapture(editor, true);
}

void CancelIcon(CGameCtnEditorCommon& editor)
{
    if (editor.IconCapture) EndIconCapture(editor, false);
}
