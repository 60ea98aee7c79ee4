#pragma once

#include "curve/func.h"
#include "scene/vehicles/boats/boat_motion.h"
#include "scene/vehicles/boats/head_sail_change.h"
#include "scene/vehicles/boats/team_desc.h"

// The mates on board. Each mate is a tree in the boat's solid, walks from place to place, and plays animations there.
class CBoatCrew {
public:
    ~CBoatCrew() { Clear(); }
    void Build(const CBoatTeamDesc& team, const CPlugTree& mate, const CPlugSolid& boat);
    void Clear();

    void Trigger(const CBoatTeamDesc& team, CMwId actionId);
    // Sends the mates where the course and the sails need them.
    void Follow(const CBoatTeamDesc& team, const CBoatMotion& motion, const CHeadSailChange& headSailChange,
                const CBoatSailState* mainSail);
    void SkipWalksInNextUpdate(); // makes the next Update put the mates where they are going
    void Update(const CBoatTeamDesc& team, float dt);

private:
    struct SWayPoint {
        float Time = 0;
        GmIso4 Location;
    };
    struct SMate {
        CMwId Id;
        CMwNodRef<CPlugTree> Tree;
        CMwNodRef<CBoatTeamMateActionDesc> Action;
        GmIso4 Destination;
        std::vector<SWayPoint> Way;
        float Time = 0; // how long the action has run, in seconds
        bool HasArrived = false;
        CFuncStateRef AnimState;
    };
    void StartWalking(SMate& mate) const;
    static void UpdateMate(SMate& mate, const CBoatTeamDesc& team, float dt);

    // The names of these actions are part of the boats' files.
    enum EAction : u32 { PresBabord, PresTribord, PortantBabord, PortantTribord, UseWinch, StopUseWinch, None };
    void TriggerIfNew(const CBoatTeamDesc& team, EAction action, EAction* latest);

    std::vector<SMate> m_Mates;
    CMwNodRef<CFuncPathMesh> m_Deck;
    // the latest actions that the mates were given: for the boat's course to the wind, and at the winch
    EAction m_PointOfSail = None, m_AtWinch = None;
    CHeadSailChange::SStep m_Step;
    bool m_SkipsWalksInNextUpdate = true;
};
