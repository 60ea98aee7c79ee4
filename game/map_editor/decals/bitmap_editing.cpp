/*
 * Edits the decal sets of a bitmap through a working copy: LoadBitmapSet lays the set numbered
 * BitmapDecalSet on the floor as decals of a layer, and StoreBitmapSet turns that layer back into
 * placements. Inserting, stepping, flipping and thinning out share one order: store, change the
 * stored sets, load. Storing first keeps the latest edits, which loading would otherwise replace.
 * A second layer shows a thinned-out view of the stored set while the density is tested.
 */
#include "core/log.h"
#include "game/map_editor/decals/bitmap_floor.h"
#include "game/map_editor/decals/editor_decals.h"
#include "plug/file/bitmap.h"
#include "plug/shading/decals/bitmap_decals.h"
#include "scene/decals/decals_manager.h"
#include "scene/pocs/camera.h"
#include "scene/scene.h"
#include "system/archive_nod.h"

#include <algorithm>

// The sets of decals that belong to a bitmap. The set that is edited is laid out on a floor in the scene. It is stored
// in the bitmap again before another set is shown, and before the bitmap is saved.

void CGameCtnEditorDecals::SetBitmap(CPlugBitmap* bitmap)
{
    // A decal set that is being edited without a bitmap is left alone. If a bitmap is being
    // edited, m_DecalSet is its own layer and may be replaced.
    if (!Bitmap && m_DecalSet) return;
    // Has to come before the members below change, because it stores the edited set through
    // m_BitmapDecals and BitmapDecalSet, which must still belong to the old bitmap.
    DestroyPlane();
    Bitmap = bitmap;
    m_BitmapDecals = {};
    BitmapDecalSet = 0;
    if (!bitmap) return;
    if (!bitmap->Decals) {
        bitmap->Decals = new CPlugBitmapDecals;
        bitmap->Decals->DecalSets.emplace_back();
    }
    m_BitmapDecals = bitmap->Decals;
    CreatePlane();
}

// Returns null without a bitmap or if BitmapDecalSet is out of range. The pointer leads into the
// DecalSets vector, so it must be fetched again after sets have been added or removed.
std::vector<SDecalPlacement>* CGameCtnEditorDecals::GetCurrentSetOfBitmap() const
{
    const bool isThere = m_BitmapDecals && BitmapDecalSet < m_BitmapDecals->DecalSets.size();
    return isThere ? &m_BitmapDecals->DecalSets[BitmapDecalSet] : nullptr;
}

// The floor on which a bitmap's decals are edited.

void CGameCtnEditorDecals::CreatePlane()
{
    // Can be called repeatedly: it does nothing if the floor exists or something it needs is not
    // there yet.
    if (m_Floor || !Bitmap || !Scene || !DecalsMgr || !m_View.Camera) return;
    auto floor = CBitmapFloor::Create(*Scene, *Bitmap, m_View.Camera->GetLocation().Transl);
    if (!floor) return Log("[Decals] The bitmap cannot be shown");
    const auto newLayer = [this] {
        auto layer = DecalsMgr->CreateLayer(0);
        layer->SetGroup(SDecalLayer::Dynamic);
        return layer;
    };
    m_BitmapEditSet = newLayer();
    m_DensitySet = newLayer();
    SetDecalSet(m_BitmapEditSet.get());
    // A set m_Floor marks the plane as ready. Until then StoreBitmapSet returns at once, so the
    // new, empty layer cannot overwrite the stored set. LoadBitmapSet needs it too, so it is set
    // before that call.
    m_Floor = std::move(floor);
    // Fills up the list until the chosen number exists. With one set and BitmapDecalSet 2, two
    // empty sets are added.
    if (!GetCurrentSetOfBitmap()) m_BitmapDecals->DecalSets.resize(BitmapDecalSet + 1);
    LoadBitmapSet();
}

void CGameCtnEditorDecals::DestroyPlane()
{
    if (!m_Floor) return;
    // Storing needs the floor and the layer, so it comes first. The layer is then taken out of use
    // by SetDecalSet before m_BitmapEditSet, which owns it, lets it go.
    StoreBitmapSet();
    SetDecalSet(nullptr);
    m_BitmapEditSet = nullptr;
    m_DensitySet = nullptr;
    m_Floor = nullptr;
}

void CGameCtnEditorDecals::StoreBitmapSet()
{
    std::vector<SDecalPlacement>* const set = GetCurrentSetOfBitmap();
    if (!m_Floor || !set) return;
    // Comes before the layer's decals are read, so that the brush's changes are among them. The
    // old placements are passed along, too, and are replaced only once the new ones are complete.
    WriteBrushOverDecal();
    *set = MakeEditedDecalSet(m_Floor->Plane, m_DecalSet->GetBitmapDecals(), *set);
    m_BitmapDecals->RebuildDecalModels();
}

void CGameCtnEditorDecals::LoadBitmapSet()
{
    const std::vector<SDecalPlacement>* const set = GetCurrentSetOfBitmap();
    if (!m_Floor || !set) return;
    ReplaceDecals(LayDecalsOnPlane(m_Floor->Plane, *set));
    // The history starts afresh with the loaded set, so that undoing cannot bring decals of
    // another set into this one.
    Undo_Clear();
    PushUndoState();
    m_IsDensitySetUpToDate = false;
}

// Adding, removing, choosing and cleaning the decal sets of the bitmap.

template <bool isCopy> void CGameCtnEditorDecals::InsertBitmapSet()
{
    StoreBitmapSet();
    const std::vector<SDecalPlacement>* const set = GetCurrentSetOfBitmap();
    if (!set) return;
    auto& sets = m_BitmapDecals->DecalSets;
    // The new set goes right after the current one and becomes current: with set 1 of 0 to 2
    // chosen, it becomes 2 and the old 2 becomes 3. The copy is complete before the vector grows,
    // after which `set` may no longer be used.
    sets.insert(sets.begin() + ++BitmapDecalSet, isCopy ? std::vector(*set) : std::vector<SDecalPlacement>());
    LoadBitmapSet();
}
// The template is defined in a .cpp file, so both forms are instantiated here for callers
// elsewhere.
template void CGameCtnEditorDecals::InsertBitmapSet<false>();
template void CGameCtnEditorDecals::InsertBitmapSet<true>();

// Nothing is stored first, since the edits on the floor belong to the set that goes. Removing set
// 2 shows set 1, and removing set 0 shows the one that followed it. One empty set is left if it
// was the last.
void CGameCtnEditorDecals::RemoveBitmapSet()
{
    if (!GetCurrentSetOfBitmap()) return;
    auto& sets = m_BitmapDecals->DecalSets;
    sets.erase(sets.begin() + BitmapDecalSet);
    if (BitmapDecalSet > 0) --BitmapDecalSet;
    if (sets.empty()) sets.emplace_back();
    m_BitmapDecals->RebuildDecalModels();
    LoadBitmapSet();
}

template <s32 way> void CGameCtnEditorDecals::StepBitmapSet()
{
    StoreBitmapSet();
    const u32 count = u32(m_BitmapDecals->DecalSets.size());
    // The numbers are unsigned, so `count` is added to keep a step back from 0 above zero. With 3
    // sets, 0 + 3 - 1 gives 2, and a step forward from 2 gives 6 % 3, which is 0.
    BitmapDecalSet = (BitmapDecalSet + count + way) % count;
    LoadBitmapSet();
}
template void CGameCtnEditorDecals::StepBitmapSet<1>();
template void CGameCtnEditorDecals::StepBitmapSet<-1>();

void CGameCtnEditorDecals::SaveBitmap()
{
    if (!Bitmap || !Bitmap->Fid || !m_DecalSet) return;
    StoreBitmapSet();
    const SResult saved = CSystemArchiveNod::SaveNodToFid(*Bitmap->Fid, *Bitmap);
    StatusText = saved ? u"" : u"Could not save the bitmap. " + saved.Why;
}

void CGameCtnEditorDecals::BitmapDecalSetFlipX()
{
    StoreBitmapSet();
    std::vector<SDecalPlacement>* const set = GetCurrentSetOfBitmap();
    if (!set) return;
    // Mirrors the set about the middle of the bitmap: a U of 0.25 becomes 0.75, and 0.5 stays.
    for (SDecalPlacement& placement : *set) placement.U = 1 - placement.U;
    LoadBitmapSet();
}

void CGameCtnEditorDecals::BitmapDecalSetRemoveTooCloseDecals()
{
    StoreBitmapSet();
    if (std::vector<SDecalPlacement>* const set = GetCurrentSetOfBitmap()) RemoveTooCloseDecals(*set, UVDistMax);
    LoadBitmapSet();
}

static void RemoveInvalidDecals(std::vector<SDecalPlacement>& set)
{
    std::erase_if(set, [](const auto& each) { return ValidateDecalPlacement(each) != EDecalFault::None; });
}

void CGameCtnEditorDecals::BitmapDecalSetRemoveInvalidDecals()
{
    if (std::vector<SDecalPlacement>* const set = GetCurrentSetOfBitmap()) RemoveInvalidDecals(*set);
}

void CGameCtnEditorDecals::BitmapDecalSetRemoveInvalidDecalsAllSets()
{
    if (m_BitmapDecals) std::ranges::for_each(m_BitmapDecals->DecalSets, RemoveInvalidDecals);
}

// While TestDensity is true, only a part of the set's decals is shown. Density is the size of this part, from 0 to 1.

void CGameCtnEditorDecals::SetTestDensity(bool isTested)
{
    // The tested view is made from the stored set and not from the layer, so recent edits have to
    // be stored before it is shown.
    if (isTested) StoreBitmapSet();
    TestDensity = isTested;
    m_IsDensitySetUpToDate = false;
}

void CGameCtnEditorDecals::SetDensity(float testedDensity)
{
    Density = testedDensity;
    m_IsDensitySetUpToDate = false;
}

// Hides the edited layers during a test and fills or empties m_DensitySet to match. Without a
// test, m_DecalSet also stays hidden while m_AllButModified exists.
void CGameCtnEditorDecals::UpdateDensity()
{
    for (SDecalLayer* edited : { m_DecalSet, m_BrushSet.get(), m_AllButModified.get() })
        if (edited) edited->SetDrawsPlaced(!TestDensity && !(m_AllButModified && edited == m_DecalSet));
    const std::vector<SDecalPlacement>* const set = GetCurrentSetOfBitmap();
    // The flag is exchanged last, so it is set only if the layer and the set are there. Otherwise
    // it stays false and a later call does the work.
    if (!m_DensitySet || !set || std::exchange(m_IsDensitySetUpToDate, true)) return;
    m_DensitySet->SetBitmapDecals(TestDensity ? LayDecalsOnPlane(m_Floor->Plane, *set, Density)
                                              : std::vector<SBitmapDecal>());
}

// The decals that SceneryDecalGenerator makes from the materials of the scenery.

void CGameCtnEditorDecals::ShowSceneBitmapsDecals()
{
    // Also rebuilds the bitmap's decal models from the latest edits, and so has to come before
    // DrawSync.
    StoreBitmapSet();
    if (!DecalsMgr) return;
    DecalsMgr->SetLightmapValid();
    DecalsMgr->DrawSync();
}

void CGameCtnEditorDecals::HideSceneBitmapsDecals()
{
    if (DecalsMgr) DecalsMgr->SetLightmapInvalid();
}
