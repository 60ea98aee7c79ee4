#pragma once

#include "core/gm/gm.h"
#include "core/ref_buffer.h"

// The crew of a boat: who is on board, the places on deck, and what the crew does in each action.

// A named place on deck.
class CBoatTeamMateLocationDesc : public CMwNod {
    MW_CLASS(CBoatTeamMateLocationDesc, CMwNod)

    CMwId* GetIdPtr() override { return &LocationId; }
    GmIso4 GetLocation() const;

    CMwId LocationId;
    GmVec3 Translation;
    float RotationYDeg = 0;
};

// What one crew member does in an action: plays AnimBefore, walks to the location, and plays AnimAfter there.
class CBoatTeamMateActionDesc : public CMwNod {
    MW_CLASS(CBoatTeamMateActionDesc, CMwNod)

    CMwId TeamMateId, DestLocationId;
    CMwId AnimBeforeId, AnimAfterId;
    bool AnimAfterIsLooping = false;
    bool AnimAfterIsTimeStop = false; // the time stands still once AnimAfter has begun, so only one pose is seen
    float WalkSpeed = 2;
};

class CBoatTeamActionDesc : public CMwNod {
    MW_CLASS(CBoatTeamActionDesc, CMwNod)

    CMwId* GetIdPtr() override { return &TeamActionId; }

    CMwId TeamActionId;
    CFastBuffer<CMwNodRef<CBoatTeamMateActionDesc>> TeamMateActionDescs;
};

class CBoatTeamDesc : public CMwNod {
    MW_CLASS(CBoatTeamDesc, CMwNod)

    CBoatTeamDesc() { CreateMissingLists(); }
    void OnArchiveRead() override { CreateMissingLists(); }
    // Fills this object from the three objects in which older files hold a crew.
    void FillFromOldTeam(const CMotionTeamManager& team, const CFuncPathMesh* deck, CMwRefBuffer* anims);

    const CBoatTeamActionDesc* FindAction(CMwId id) const;
    const CBoatTeamMateLocationDesc* FindDeckLocation(CMwId id) const;
    CFuncTreeSubVisualSequence* FindAnim(CMwId id) const;

    CFastBuffer<CMwId> TeamMateIds;
    CMwNodRef<CMwRefBuffer> TeamActionDescs, TeamMateLocationDescs, TeamMateVisualAnims;
    CMwId AnimWalkId;

private:
    void CreateMissingLists();
    // Does nothing, because everything is looked up when it is needed. Tools can call this function after changes.
    void UpdateCacheData() {}
};
