/*
 * Moves decals from the cursor into the map's decal set. PositionBrush puts the brush where the
 * cursor's ray meets a surface, UpdateSelection finds the placed decals near it, and Apply then
 * places, modifies or deletes according to EditionMode. The preview and the placing both use
 * GetHeldDecals and ProjectOntoSurfaces, so a click gives what the preview showed. m_Selection and
 * m_ModifyIndex are indices into the current set, so whatever removes decals has to renew or clear
 * them.
 */
#include "core/gm/gm_2d.h"
#include "game/map_editor/decals/bitmap_floor.h"
#include "game/map_editor/decals/decal_finder.h"
#include "game/map_editor/decals/editor_decals.h"
#include "game/map_editor/decals/templates.h"
#include "scene/characters/solid_scenery.h"
#include "scene/decals/decal_projection.h"
#include "scene/decals/decals_manager.h"
#include "scene/scene3d.h"
#include "scene/scene_phy.h"
#include "system/fid.h"

#include <algorithm>

// The brush follows the mouse.

static const CHmsCollZone* GetCollisionZone(const CScene* scene)
{
    const CScenePhy* const physics = scene ? scene->ScenePhy.Get() : nullptr;
    return physics ? physics->MgrCollision.Get() : nullptr;
}

static GmVec3 SnapWithin(const GmMat3& frame, const GmVec3& point, float step)
{
    // Written as a negation so that a NaN step also returns the point as it is. A step of 0 turns
    // the grid off.
    if (!(step > 0.00001f) || !std::isfinite(step)) return point;
    GmVec3 local = GmVec3(point).MultMat3Transposed(frame);
    local.x = step * std::nearbyint(local.x / step);
    local.y = step * std::nearbyint(local.y / step);
    return local.MultMat3(frame);
}

void CGameCtnEditorDecals::PositionBrush()
{
    constexpr float kReach = 1000;
    // When a floor bitmap is edited, the ray is tested against the floor's own zone instead of the
    // scene.
    const CHmsCollZone* const zone = m_Floor ? m_Floor->Zone.Get() : GetCollisionZone(Scene.Get());
    const auto ray = m_View.GetCursorRay();
    if (!zone || !ray) return;
    const SHmsCollHit hit = zone->FindFirstContact(kSolidScenery, { ray->Origin, ray->Direction * kReach });
    // If the ray meets nothing, the brush stays at its last place.
    if (!hit) return;
    CGameCtnDecalsBrush& brush = *BrushPlace;
    const bool isAlongView = brush.DecalProj == CGameCtnDecalsBrush::EProjection::CameraDir;
    // The decal looks along its z axis: into the surface, against the normal, or along the view if
    // the brush asks for it.
    const GmMat3 frame = GmMat3().SetFromDir(isAlongView ? ray->Direction : -hit.Normal, true);
    const float roll = std::isfinite(brush.Roll) ? brush.Roll * (kPi / 180) : 0;
    // The roll turns the decal about its z axis, but the snapping uses the frame without the roll.
    // Turning the brush therefore does not shift the grid.
    brush.Decal.Location = { GmMat3().RotateZ(roll).MultLeft(frame), SnapWithin(frame, hit.Point, brush.GridStepPos) };
}

// Deleting and picking many select every decal within EraserSize of the brush, and the other modes
// select the single nearest one within a distance of 1. Distances are compared as squares. The
// indices come out in ascending order, which DeleteSelected relies on for its binary search.
void CGameCtnEditorDecals::UpdateSelection()
{
    m_Selection.clear();
    const GmVec3 point = BrushPlace->Decal.Location.Transl;
    const auto& decals = m_DecalSet->GetBitmapDecals();
    const bool isMany = EditionMode == EMode::Delete || EditionMode == EMode::PickMulti;
    float reach = isMany ? BrushPlace->EraserSize * BrushPlace->EraserSize : 1;
    for (u32 i = 0; i < decals.size(); ++i) {
        const float distance = SquaredLength(decals[i].Location.Transl - point);
        if (isMany && distance <= reach) m_Selection.push_back(i);
        // Of several decals at the same distance the first one wins. The second condition lets in
        // a decal that lies exactly at the limit while nothing is selected yet.
        if (isMany || !(distance < reach || (distance == reach && m_Selection.empty()))) continue;
        m_Selection = { i };
        reach = distance;
    }
}

// Returns the decals that the brush holds, at the place where the brush is now.
static std::vector<SBitmapDecal> GetHeldDecals(const CGameCtnDecalsBrush& brush)
{
    std::vector<SBitmapDecal> decals = brush.GroupDecals;
    // A group is stored relative to the brush, so each member has to be moved by the brush's
    // location. The single decal below already has its place in the world.
    for (SBitmapDecal& decal : decals) decal.Location.MultLeft(brush.Decal.Location);
    if (decals.empty() && brush.HasDecals()) decals = { brush.Decal };
    return decals;
}

// Lays decals onto the bitmap, or turns them towards the surfaces that they reach. Removes decals that lie beside the
// bitmap, or that reach no surface.
std::vector<SBitmapDecal> CGameCtnEditorDecals::ProjectOntoSurfaces(std::vector<SBitmapDecal> decals) const
{
    const CHmsZone* const zone = Scene ? Scene->GetDefaultZone() : nullptr;
    std::erase_if(decals, [&](SBitmapDecal& decal) {
        // A floor bitmap is flat, so it is enough to set the height and to drop what lies outside
        // its plane.
        if (m_Floor) {
            decal.Location.Transl.y = m_Floor->Plane.Center.y;
            decal.LightMapUv = { 1, 1 };
            return !m_Floor->Plane.Contains(decal.Location.Transl);
        }
        const auto surface = zone ? ProjectBitmapDecal(*zone, decal) : std::nullopt;
        if (!surface) return true;
        // Keeps the decal's x axis as the side direction, so that the roll survives when the decal
        // turns towards the surface.
        decal.Location.SetFromDirSide(-surface->Normal, decal.Location.GetAxisX());
        decal.LightMapUv = surface->LightMapUv.value_or(GmVec2{ 1, 1 });
        return false;
    });
    return decals;
}

// The preview of the decals that a click would place.

void CGameCtnEditorDecals::CreateBrushSet()
{
    if (m_BrushSet || !DecalsMgr) return;
    m_BrushSet = DecalsMgr->CreateLayer(0);
    m_BrushSet->SetGroup(SDecalLayer::Dynamic);
    m_BrushSet->IsVisible = false;
    // A brush that already has a model keeps it. ReleaseBrushSet clears the model, so after a
    // release a template is chosen again.
    if (BrushPlace->Decal.Model) return;
    if (m_TemplateIndex >= m_Templates.size()) return StepTemplate<true>();
    RebuildTemplates(m_TemplateModel.Get(), false);
    ApplyTemplate();
    ShowDescription();
}

void CGameCtnEditorDecals::ReleaseBrushSet()
{
    BrushPlace->Decal.Model = nullptr;
    m_BrushSet = nullptr;
    // If the old source stayed, UpdateBrushSet could find it equal to the held decals and leave a
    // newly created layer empty.
    m_BrushSetSource.clear();
    StatusText.clear();
}

// Projects the held decals again only when they differ from the last ones. The source is kept as
// it was before the projection, because the projection changes locations and the comparison would
// then fail for a brush at rest.
void CGameCtnEditorDecals::UpdateBrushSet()
{
    if (!m_BrushSet) return;
    std::vector<SBitmapDecal> held = GetHeldDecals(*BrushPlace);
    if (std::ranges::equal(held, m_BrushSetSource, AreAlike)) return;
    m_BrushSet->SetBitmapDecals(ProjectOntoSurfaces(held));
    m_BrushSetSource = std::move(held);
}

// Placing, changing, removing.

void CGameCtnEditorDecals::AddDecals(const std::vector<SBitmapDecal>& decals)
{
    for (const SBitmapDecal& decal : decals) {
        m_DecalSet->AddBitmapDecal(decal);
        AddModel(decal.Model);
    }
}

void CGameCtnEditorDecals::Apply()
{
    if (!m_DecalSet) return;
    if (EditionMode == EMode::Place) return PlaceDecals();
    if (m_Selection.empty()) return;
    EditionMode == EMode::Modify ? StartModifyingSelected() : DeleteSelected();
    // The indices were found before the edit and may no longer fit the set.
    m_Selection.clear();
}

void CGameCtnEditorDecals::PlaceDecals()
{
    if (!BrushPlace->HasDecals()) return;
    // The decals are taken before Randomize changes the brush, so this click places what the
    // preview showed and the next one gets the new variation.
    const std::vector<SBitmapDecal> decals = ProjectOntoSurfaces(GetHeldDecals(*BrushPlace));
    BrushPlace->Randomize();
    AddDecals(decals);
    // If all decals were dropped by the projection, nothing has changed and no edit is reported.
    if (!decals.empty()) OnEdited();
}

void CGameCtnEditorDecals::StartModifyingSelected()
{
    // Saves the changes to the decal modified so far, before the brush is loaded with another one.
    WriteBrushOverDecal();
    if (s32(m_Selection[0]) == m_ModifyIndex) return;
    m_ModifyIndex = s32(m_Selection[0]);
    BrushModify->LoadFromDecal(m_DecalSet->GetBitmapDecals()[m_ModifyIndex]);
    OnEdited();
}

// Builds a new list without the selected decals and carries m_ModifyIndex over to it. If decals 0
// and 2 are deleted while 3 is being modified, only decal 1 has been kept before it, so its new
// index is 1. If the modified decal itself is deleted, the index becomes -1.
void CGameCtnEditorDecals::DeleteSelected()
{
    const auto& decals = m_DecalSet->GetBitmapDecals();
    std::vector<SBitmapDecal> kept;
    s32 modifyIndex = -1;
    for (u32 i = 0; i < decals.size(); ++i) { // m_Selection holds the indices of the selected decals in ascending order
        if (std::ranges::binary_search(m_Selection, i)) continue;
        if (s32(i) == m_ModifyIndex) modifyIndex = s32(kept.size());
        kept.push_back(decals[i]);
    }
    m_DecalSet->SetBitmapDecals(std::move(kept));
    m_ModifyIndex = modifyIndex;
    OnEdited();
}

// Gives the modified decal what its brush holds. The decal stays where it is.
void CGameCtnEditorDecals::WriteBrushOverDecal()
{
    if (!m_DecalSet || m_ModifyIndex < 0 || u32(m_ModifyIndex) >= GetNbDecals()) return;
    const SBitmapDecal& former = m_DecalSet->GetBitmapDecals()[m_ModifyIndex];
    SBitmapDecal decal = BrushModify->Decal;
    decal.Location.Transl = former.Location.Transl;
    decal.LightMapUv = former.LightMapUv;
    // An unchanged decal must not raise IsDirty.
    if (AreAlike(decal, former)) return;
    m_DecalSet->SetBitmapDecal(m_ModifyIndex, std::move(decal));
    IsDirty = true;
}

// Shows or hides the modified decal, which blinks. The set itself does not change: while the decal is hidden, a layer
// with copies of the others is drawn instead of the set.
void CGameCtnEditorDecals::ShowModified(bool isShown)
{
    // m_AllButModified exists exactly while the decal is hidden, so it also tells whether there is
    // anything to do. Hiding needs an m_ModifyIndex that lies within the set.
    if (!DecalsMgr || !m_DecalSet || isShown == !m_AllButModified) return;
    m_AllButModified = isShown ? nullptr : DecalsMgr->CreateLayer(m_DecalSet->Priority);
    m_DecalSet->SetDrawsPlaced(isShown);
    if (isShown) return;
    std::vector<SBitmapDecal> allButModified = m_DecalSet->GetBitmapDecals();
    allButModified.erase(allButModified.begin() + m_ModifyIndex);
    m_AllButModified->SetGroup(SDecalLayer::Dynamic);
    m_AllButModified->IsVisible = false;
    m_AllButModified->SetBitmapDecals(std::move(allButModified));
}

// The pipette, with which the user picks decals that are already there.

void CGameCtnEditorDecals::PickSimple()
{
    // The mode returns to placing even if no decal was under the brush.
    m_RequestedMode = EMode::Place;
    if (m_DecalSet && !m_Selection.empty() && m_OnPicked) m_OnPicked(m_DecalSet->GetBitmapDecals()[m_Selection[0]]);
}

void CGameCtnEditorDecals::PickMulti()
{
    m_RequestedMode = EMode::Place;
    if (!m_DecalSet || m_Selection.empty()) return;
    std::vector<SBitmapDecal> picked;
    // Stores each location relative to the brush, the reverse of what GetHeldDecals does. Without
    // rotation, a decal at x = 7 picked with the brush at 5 is kept as 2, and appears at 12 when
    // the brush is at 10.
    for (const u32 index : m_Selection)
        picked.emplace_back(m_DecalSet->GetBitmapDecals()[index]).Location.MultLeftInverse(BrushPlace->Decal.Location);
    // The first decal is read before the list is moved into the group.
    BrushPlace->LoadFromDecal(picked[0]);
    BrushPlace->SetGroup(std::move(picked));
}

// Placing many decals at once.

// Fills the rectangle between the brush and the last decal of the set with decals, in rows along two axes of the world.
void CGameCtnEditorDecals::FillZone()
{
    constexpr double kMaxPlaces = 65536;
    if (!m_DecalSet || EditionMode != EMode::Place || GetNbDecals() == 0 || !BrushPlace->HasDecals()) return;
    // A copy, because Randomize changes the brush during the loop while the spacing must stay the
    // same.
    const SBitmapDecal brush = BrushPlace->Decal;
    const GmVec3 way = m_DecalSet->GetBitmapDecals().back().Location.Transl - brush.Location.Transl,
                 normal = Abs(brush.Location.GetAxisZ());
    // Picks the world axis closest to the direction in which the decal looks. The rows run along
    // the other two: for a decal on level ground this is y, so they run along z and x.
    const u32 across = normal.x >= normal.y && normal.x >= normal.z ? 0 : normal.y >= normal.z ? 1 : 2;
    constexpr std::pair<u32, u32> kAxes[] = { { 1, 2 }, { 2, 0 }, { 0, 1 } };
    const auto [first, second] = kAxes[across];
    // The number of places along one axis: a way of 7 with a size of 2 gives 4, at 0, 2, 4 and 6.
    // A size of 0 or an excessive number gives none. Doubles keep the product of both counts from
    // overflowing.
    const auto count = [&](u32 axis, float size) {
        const double places = std::ceil(std::fabs(double(way[axis])) / size);
        return size > 0 && places <= kMaxPlaces ? places : 0;
    };
    const u32 formerCount = GetNbDecals();
    const double firstCount = count(first, brush.Size.x), secondCount = count(second, brush.Size.z);
    // A zone with too many places is not filled at all, rather than in part.
    if (firstCount * secondCount <= kMaxPlaces)
        for (u32 i = 0; i < firstCount; ++i)
            for (u32 j = 0; j < secondCount; ++j) {
                GmVec3 offset;
                // Takes the sign of the way, so the rows grow from the brush towards the last
                // decal.
                offset[first] = std::copysign(float(i) * brush.Size.x, way[first]);
                offset[second] = std::copysign(float(j) * brush.Size.z, way[second]);
                std::vector<SBitmapDecal> decals = ProjectOntoSurfaces(GetHeldDecals(*BrushPlace));
                BrushPlace->Randomize();
                for (SBitmapDecal& decal : decals) decal.Location.Transl += offset;
                AddDecals(decals);
            }
    GetNbDecals() != formerCount ? OnEdited() : PushUndoState();
}

// Makes the sizes of all decals positive, because files may hold others.
void CGameCtnEditorDecals::SnapOnLandscape()
{
    if (!m_DecalSet) return;
    constexpr float kLeast = 0.001f;
    // Writes the pending changes of the modified decal first, because the whole set is copied and
    // replaced below.
    WriteBrushOverDecal();
    std::vector<SBitmapDecal> decals = m_DecalSet->GetBitmapDecals();
    // A size of (-2, 0, 1) becomes (2, 0.001, 1).
    for (SBitmapDecal& decal : decals) decal.Size = Max(Abs(decal.Size), { kLeast, kLeast, kLeast });
    ReplaceDecals(std::move(decals));
    OnEdited();
}
