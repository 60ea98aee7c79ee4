#pragma once

#include "core/nod_link.h"
#include "curve/func.h"
#include "scene/vehicles/boats/team_desc.h"

// The mates on board. Each is a tree of the boat that walks from place to place and plays animations there.
class CBoatCrew {
public:
    ~CBoatCrew() { Clear(); }
    void Build(const CBoatTeamDesc& team, const CPlugTree& mate, const CPlugSolid& boat);
    void Clear();

    void Trigger(const CBoatTeamDesc& team, CMwId actionId);
    void Update(const CBoatTeamDesc& team, float dt, bool areThere = false); // at once where they go to

private:
    struct SPlace {
        float Time = 0;
        GmIso4 Location;
    };
    struct SMate {
        CMwId Id;
        CMwNodRef<CPlugTree> Tree;
        CMwNodRef<CBoatTeamMateActionDesc> Action;
        GmIso4 Destination;
        std::vector<SPlace> Way;
        float Time = 0; // since the action began, in seconds
        bool HasArrived = false;
        CFuncStateRef AnimState;
    };
    void StartWalking(SMate& mate) const;
    static void UpdateMate(SMate& mate, const CBoatTeamDesc& team, float dt);

    std::vector<SMate> m_Mates;
    CMwNodRef<CFuncPathMesh> m_Deck;
};
