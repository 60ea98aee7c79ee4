/*
 * Gives an item its own editable animations, manages the triggers of its spots and shows the item
 * on a map. PrepareAnimatedItem comes first: it sees to it that the item has a physics model that
 * can hold an animation file, and wraps a plain solid in a look that can. After editing,
 * CopyAnimationsToItem puts one copy of the file into both. Triggers lie in a single list,
 * AnimPlacements, and belong to a spot through ClipName alone.
 */
#include "game/asset_editors/animation/spots/edited_item.h"

#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "plug/anim/anim_file.h"
#include "plug/geometry/solid2_model.h"
#include "plug/physics/surface.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"
#include "system/file_operations.h"

#include <algorithm>

u64 GetTimeOfFile(CSystemFid& file) { return GetFileStatus(file.GetFidOnDisk().GetFullFileName()).LastWriteTime; }

CPlugMapObjectPhyModel* GetAnimatableModel(const CGameCtnObjectInfo* item)
{
    CMwNod* const model = item ? item->PhyModel.Get() : nullptr;
    return NodAs<CPlugMapObjectPhyModel>(model);
}

static CMwNodRef<CPlugAnimFile> MakeAnimations(std::string_view spotName, const CPlugSkel& skel)
{
    const CMwNodRef<CPlugAnimFile> file = new CPlugAnimFile;
    const u32 own = file->AddSkel(CMwId("Skel"));
    file->Skels[own]->CopyFrom(skel);
    // The name is set after CopyFrom, so the skeleton is called Skel whatever name the copy brings
    // along.
    file->Skels[own]->Name = CMwId("Skel");
    file->AddPhasedClip(file->MakeUniquePhasedClipName(CFastString(spotName)));
    return file;
}

// Replaces a part that comes from a file by a copy, because other items may use the same file.
template <class T> static void MakeOwn(CMwNodRef<T>& part)
{
    if (part && part->Fid)
        if (const CMwNodRef<T> own = CloneNodViaArchive(*part)) part = own;
}

void PrepareAnimatedItem(CGameCtnObjectInfo& item, std::string_view firstSpotName, const CPlugSkel& skel)
{
    if (GetAnimatableModel(&item)) {
        // The model is copied before its animation file, so that the copied file is stored in the
        // item's own model and not in the shared one.
        MakeOwn(item.PhyModel);
        MakeOwn(GetAnimatableModel(&item)->AnimFile);
    }
    if (item.VisModelStatic && item.VisModelStatic->IsKindOf(ClassIdOf<CPlugMapObjectVisModel>))
        MakeOwn(item.VisModelStatic);
    CPlugMapObjectPhyModel* model = GetAnimatableModel(&item);
    if (!model) {
        const CMwNodRef<CPlugMapObjectPhyModel> made = new CPlugMapObjectPhyModel;
        // A plain surface moves into the new model, and this must happen before item.PhyModel is
        // replaced below.
        made->Surface = NodAs<CPlugSurface>(item.PhyModel.Get());
        model = made.Get();
        item.PhyModel = made.Get();
    }
    if (!model->AnimFile) {
        model->AnimFile = MakeAnimations(firstSpotName, skel);
        model->AnimPlacements = { MakeTrigger(model->AnimFile->PhasedClips[0].Name) };
    }
    auto* const solid = NodAs<CPlugSolid2Model>(item.VisModelStatic.Get());
    if (!solid) return;
    const CMwNodRef<CPlugMapObjectVisModel> look = new CPlugMapObjectVisModel;
    look->Solid = solid;
    look->AnimFile = model->AnimFile;
    item.VisModelStatic = look.Get();
}

void CopyAnimationsToItem(CGameCtnObjectInfo& item, CPlugAnimFile& animations)
{
    const CMwNodRef<CPlugAnimFile> copy = CloneNodViaArchive(animations);
    // A failed copy leaves the item and its triggers as they were.
    if (!copy) return;
    if (auto* const look = NodAs<CPlugMapObjectVisModel>(item.VisModelStatic.Get())) look->AnimFile = copy;
    CPlugMapObjectPhyModel* const model = GetAnimatableModel(&item);
    if (!model) return;
    model->AnimFile = copy;
    std::erase_if(model->AnimPlacements, [&](const SPlugAnimPhasedClipRef& trigger) {
        return copy->FindPhasedClip(trigger.ClipName) == kNoAnimIndex;
    });
}

SPlugAnimPhasedClipRef MakeTrigger(const CMwId& spot) { return { .Position = { 0, 0, -2 }, .ClipName = spot }; }

std::vector<SPlugAnimPhasedClipRef> GetTriggersOf(const CPlugMapObjectPhyModel& model, const CMwId& spot)
{
    std::vector<SPlugAnimPhasedClipRef> triggers;
    std::ranges::copy_if(model.AnimPlacements, std::back_inserter(triggers),
                         [&](const SPlugAnimPhasedClipRef& trigger) { return trigger.ClipName == spot; });
    return triggers;
}

// Replaces the triggers of `spot`. If there are more than before, the additional ones go to the end of the list.
void SetTriggersOf(CPlugMapObjectPhyModel& model, const CMwId& spot, std::span<const SPlugAnimPhasedClipRef> triggers)
{
    size_t next = 0;
    // The predicate counts as it goes and overwrites entries in place, so it relies on a visit
    // from front to back, and `triggers` must not point into AnimPlacements. With the list A1 B1
    // A2, setting spot A to X gives X B1, and setting it to X Y Z gives X B1 Y Z.
    std::erase_if(model.AnimPlacements, [&](SPlugAnimPhasedClipRef& trigger) {
        if (trigger.ClipName != spot) return false;
        if (next == triggers.size()) return true;
        trigger = triggers[next++];
        return false;
    });
    model.AnimPlacements.insert(model.AnimPlacements.end(), triggers.begin() + next, triggers.end());
}

CShownItem::CShownItem(CGameScene& scene, CGameCtnChallenge& map, CGameCtnObjectInfo& item)
    : m_Scene(&scene), m_Map(&map)
{
    constexpr GmNat3 kCell{ 24, 12, 22 };
    const GmVec3 position = map.Grid->GetCellGeometry().CellCenterToWorld(kCell) + GmVec3{ 0, 1, 0 };
    m_Item = map.Grid->CreateItem(item, { .RelativeOrAbsolutePosition = position, .PivotIndex = 0xFFFFFFFF });
    if (!m_Item || !scene.Stage) return;
    scene.Stage->AddAnchoredObjectMobil(*m_Item);
    scene.Stage->UpdateChallengeBlockMobils();
}

CShownItem::~CShownItem()
{
    // This ref keeps the item alive until the map has dropped it. The member is only a link, which
    // may be null by now, and then there is nothing left to remove.
    const CMwNodRef<CGameCtnAnchoredObject> item = m_Item.Get();
    if (!item) return;
    if (m_Scene && m_Scene->Stage) {
        m_Scene->Stage->RemoveAnchoredObjectMobil(*item);
        m_Scene->Stage->UpdateChallengeBlockMobils();
    }
    m_Map->RemoveAnchoredObject(item.Get());
}

GmVec3 CShownItem::GetPosition() const { return m_Item ? m_Item->GetPosition() : GmVec3(); }
