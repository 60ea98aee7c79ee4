/*
 * Finds what the mouse points at, in two independent ways. GetCellUnderMouse intersects the
 * camera's ray with the horizontal plane of a level. The other lookups start from GetPicked, which
 * reads the result that the viewport's picker holds, and go from the picked point to a unit and
 * its block, or from the picked corpus to an item. IsPickable then decides whether the current
 * mode has a use for that block.
 */
#include "game/map_editor/cursor/picking.h"

#include "game/application/ctn_app.h"
#include "game/cameras/game_camera.h"
#include "game/editors/edit_view_context.h"
#include "game/map/catalog/article.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/placement/placement.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "hms/corpus.h"
#include "hms/item.h"
#include "hms/view/viewport.h"
#include "hms/zone_overlay.h"
#include "input/port.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"

#include <algorithm>

SGameEditViewContext GetMouseView(const CGameCtnEditorCommon& editor)
{
    return { .InputPort = editor.GetInputPort(),
             .Camera = editor.GameCamera ? editor.GameCamera->SceneCamera.Get() : nullptr };
}

SGameCtnSubCell GetCellUnderMouse(const CGameCtnEditorCommon& editor, u32 level)
{
    const auto ray = GetMouseView(editor).GetCursorRay();
    if (!ray) return { kBesideMap, {} };
    const CMapGrid& grid = GetGrid(editor.Map);
    const SCellGeometry& cells = grid.GetCellGeometry();
    // This is how many times Direction has to be followed to reach the level; a negative value
    // means that the level is behind the camera. If the ray runs parallel to the level, the
    // division gives an infinity or NaN, which the checks below turn into kBesideMap.
    const float way = (cells.GridFloorY + float(level) * cells.SquareHeight - ray->Origin.y) / ray->Direction.y;
    const GmVec3 hit = ray->Origin + ray->Direction * way;
    const GmNat3 &size = grid.GetSize(), &steps = editor.GetCursor()->SubdivFactors;
    // The upper bound must not fall below 1, even for a map with a single level, because
    // std::clamp needs ordered bounds.
    SGameCtnSubCell place{ { 0, std::clamp(level, 1u, std::max(size.y, 2u) - 1), 0 }, {} };
    const auto find = [&](float GmVec3::*axis, u32 GmNat3::*cellAxis) {
        const float at = hit.*axis / cells.SquareSize, count = float(size.*cellAxis);
        // The condition is negated so that NaN fails too. On a map 32 cells wide, places from -32
        // to 64 are accepted.
        if (!(at >= -count && at <= 2 * count)) return false;
        // The last cell is count - 1, so on 32 cells a place of 40 becomes 31, in the first part
        // of that cell.
        const float kept = at < 0 ? 0 : at >= count ? count - 1 : at;
        place.Cell.*cellAxis = u32(kept);
        // With 4 steps per cell, a place of 5.6 is cell 5 and part 22 % 4 = 2. The number of steps
        // must not be 0.
        place.Sub.*cellAxis = u32(kept * float(steps.*cellAxis)) % (steps.*cellAxis);
        return true;
    };
    const bool isThere = way > 0 && find(&GmVec3::x, &GmNat3::x) && find(&GmVec3::z, &GmNat3::z);
    return isThere ? place : SGameCtnSubCell{ kBesideMap, {} };
}

// Returns null if nothing is picked, or if the corpus is in an overlay zone, so that the map
// behind a control is not picked through it. The result points into the picker itself and changes
// with it, so do not keep it.
static const CHmsPicker::SPick* GetPicked(const CGameCtnEditorCommon& editor)
{
    const CHmsViewport* const viewport = editor.App ? editor.App->Viewport.Get() : nullptr;
    const CHmsCorpus* const corpus = viewport ? viewport->Picker->Result.Corpus.Get() : nullptr;
    const bool isControl = corpus && NodAs<CHmsZoneOverlay>(corpus->Zone);
    return corpus && !isControl ? &viewport->Picker->Result : nullptr;
}

std::optional<GmVec3> GetPointUnderMouse(const CGameCtnEditorCommon& editor)
{
    const CHmsPicker::SPick* const picked = GetPicked(editor);
    return picked ? std::optional(picked->PickPosZ) : std::nullopt;
}

GmVec3 GetNormalUnderMouse(const CGameCtnEditorCommon& editor)
{
    const CHmsPicker::SPick* const picked = GetPicked(editor);
    return picked ? picked->PickNormalZ : GmVec3();
}

CGameCtnBlockUnit* GetBlockUnitUnderMouse(const CGameCtnEditorCommon& editor)
{
    const std::optional<GmVec3> point = GetPointUnderMouse(editor);
    if (!point || !editor.Challenge || !editor.Challenge->Grid) return nullptr;
    const CMapGrid& grid = GetGrid(editor.Map);
    CGameCtnBlockUnit* const unit = grid.GetBlockUnitAtWorldPos(*point);
    // Items can stand on the pillar itself, so it is not replaced for them. In other modes, a
    // pillar without an owner is still returned as it is.
    if (!unit || !unit->Block->Flags.IsPillar || editor.GetModes().Place == EPlaceMode::Item) return unit;
    CGameCtnBlockUnit* const owner = FindColumnOwner(grid, *unit);
    return owner ? owner : unit;
}

CGameCtnAnchoredObject* GetItemUnderMouse(const CGameCtnEditorCommon& editor)
{
    const CHmsPicker::SPick* const picked = GetPicked(editor);
    const CMapStage* const stage = editor.GameScene ? editor.GameScene->Stage.get() : nullptr;
    // The check of Item matters for the comparison below: a mobil without an item would otherwise
    // equal a corpus without one.
    if (!picked || !stage || !picked->Corpus->Item) return nullptr;
    for (const auto& item : editor.Challenge->AnchoredObjects)
        if (const CSceneMobil* const mobil = stage->GetItemMobil(*item);
            mobil && mobil->Item.Get() == picked->Corpus->Item)
            return item.Get();
    return nullptr;
}

// Block and Terraform divide the blocks between them by IsTerrain. Modes that are not listed
// accept every block except clips.
bool IsPickable(const CGameCtnBlock& block, EPlaceMode mode, const CGameCtnCollection& collection)
{
    if (block.IsClip()) return false;
    switch (mode) {
    case EPlaceMode::Block:
        return !block.IsTerrain();
    case EPlaceMode::Terraform:
        return block.IsTerrain();
    case EPlaceMode::Item:
        return false;
    case EPlaceMode::Skin: {
        const CGameCtnArticle* const article = collection.FindBlockInfoArticle(block.Identifier);
        return article && !article->SkinPackDescs.empty();
    }
    case EPlaceMode::Cards:
        return block.CountFlaggedUnits() != 0;
    case EPlaceMode::BlockProperty:
        // The property may belong to the placed block or to its model, and either is enough.
        return block.GetCharPhySpecialProperty() || (block.BlockInfo && block.BlockInfo->WaypointSpecialProperty);
    default:
        return true;
    }
}

CGameCtnBlock* GetPickableBlockUnderMouse(const CGameCtnEditorCommon& editor)
{
    const CGameCtnBlockUnit* const unit = GetBlockUnitUnderMouse(editor);
    // Challenge needs no check of its own, because GetBlockUnitUnderMouse returns null without
    // one. For a pillar, it is usually the block above it that is judged here.
    const bool isOfUse = unit && editor.Challenge->Collection &&
                         IsPickable(*unit->Block, editor.GetModes().Place, *editor.Challenge->Collection);
    return isOfUse ? unit->Block : nullptr;
}
