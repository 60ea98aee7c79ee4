#pragma once

#include "core/nod_link.h"
#include "game/map/object_info.h"
#include "plug/physics/map_object_models.h"

// An item whose animations are edited.

// Prepares an item whose animations will be edited. Parts that other items may use, too, become copies. An item without
// animations gets a first spot called `firstSpotName`, with a trigger, for characters with the skeleton `skel`.
void PrepareAnimatedItem(CGameCtnObjectInfo& item, std::string_view firstSpotName, const CPlugSkel& skel);
// Returns when the file was last written. The editor asks before it overwrites a file that has changed since it was
// imported or saved.
u64 GetTimeOfFile(CSystemFid& file);
// Returns null if the item has no model that can have animations.
CPlugMapObjectPhyModel* GetAnimatableModel(const CGameCtnObjectInfo* item);
// Replaces the animations of the item by a copy of `animations`, and removes the triggers of spots that no longer
// exist. The caller saves the item.
void CopyAnimationsToItem(CGameCtnObjectInfo& item, CPlugAnimFile& animations);

// Returns the trigger that a spot has at first. A trigger is a place where characters begin to use the spot. The user
// can move it.
SPlugAnimPhasedClipRef MakeTrigger(const CMwId& spot);
std::vector<SPlugAnimPhasedClipRef> GetTriggersOf(const CPlugMapObjectPhyModel& model, const CMwId& spot);
void SetTriggersOf(CPlugMapObjectPhyModel& model, const CMwId& spot, std::span<const SPlugAnimPhasedClipRef> triggers);

// An item that stands on a map as long as this object lives.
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
