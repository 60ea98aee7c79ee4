#pragma once

#include "core/gm/gm.h"
#include "core/ref_buffer.h"

// The crew of a boat: who is on board, where each stands, and what all do when the boat tacks or changes its sails.

// A named place on deck.
class CBoatTeamMateLocationDesc : public CMwNod {
    MW_CLASS(CBoatTeamMateLocationDesc, CMwNod)

    CMwId* GetIdPtr() override { return &LocationId; }
    GmIso4 GetLocation() const;

    CMwId LocationId;
    GmVec3 Translation;
    float RotationYDeg = 0;
};

// One mate's part in an action: there, on the way and then.
class CBoatTeamMateActionDesc : public CMwNod {
    MW_CLASS(CBoatTeamMateActionDesc, CMwNod)

    CMwId TeamMateId, DestLocationId;
    CMwId AnimBeforeId, AnimAfterId;
    bool AnimAfterIsLooping = false;
    bool AnimAfterIsTimeStop = false; // which then stands still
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

    CBoatTeamDesc() { MakeLists(); }
    void OnArchiveRead() override { MakeLists(); }
    // Takes the crew over that older boats had.
    void ReadOldTeam(const CMotionTeamManager& team, const CFuncPathMesh* deck, CMwRefBuffer* anims);

    const CBoatTeamActionDesc* FindAction(CMwId id) const;
    const CBoatTeamMateLocationDesc* FindLocation(CMwId id) const;
    CFuncTreeSubVisualSequence* FindAnim(CMwId id) const;

    CFastBuffer<CMwId> TeamMateIds;
    CMwNodRef<CMwRefBuffer> TeamActionDescs, TeamMateLocationDescs, TeamMateVisualAnims;
    CMwId AnimWalkId;

private:
    void MakeLists();
    void UpdateCacheData() {} // tools call it after changes; everything is looked up when it is needed
};
