#pragma once

#include "core/nod_link.h"
#include "game/map/object_info.h"
#include "plug/physics/map_object_models.h"

// An item whose animations are edited.

// Gives it animations where it has none: a first spot, with a place for it, for characters of that skeleton.
void PrepareAnimatedItem(CGameCtnObjectInfo& item, std::string_view name, const CPlugSkel& skel);
u64 GetTimeOfFile(CSystemFid& file); // when it was written: the item may be imported anew meanwhile
CPlugMapObjectPhyModel* GetAnimatedModel(const CGameCtnObjectInfo* item); // null for one without
// It is saved with a copy of these. Whatever stood at a spot that is gone goes as well.
void SetAnimations(CGameCtnObjectInfo& item, CPlugAnimFile& animations);

// Where a character begins to use a spot, unless somebody has moved that place.
SPlugAnimPhasedClipRef MakeTrigger(const CMwId& spot);
std::vector<SPlugAnimPhasedClipRef> GetTriggersOf(const CPlugMapObjectPhyModel& model, const CMwId& spot);
void SetTriggersOf(CPlugMapObjectPhyModel& model, const CMwId& spot, std::span<const SPlugAnimPhasedClipRef> triggers);

// Stands on a map for as long as it is held.
class CShownItem {
public:
    CShownItem(CGameScene& scene, CGameCtnChallenge& map, CGameCtnObjectInfo& item);
    CShownItem(const CShownItem&) = delete;
    ~CShownItem();

    GmVec3 GetPosition() const;

private:
    const CMwNodLink<CGameScene> m_Scene;
    const CMwNodRef<CGameCtnChallenge> m_Map;
    CMwNodLink<CGameCtnAnchoredObject> m_Item;
};
