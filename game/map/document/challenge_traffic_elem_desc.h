#pragma once

#include "core/nod.h"
#include "game/identifier.h"

// An object of a map's traffic, and the path or the zone where it moves.
class CGameCtnChallengeTrafficElemDesc : public CMwNod {
    MW_CLASS(CGameCtnChallengeTrafficElemDesc, CMwNod)

    SGameCtnIdentifier TrafficObject;
    CMwNodRef<CSystemPackDesc> PackDesc; // the skin of the traffic object
    CMwNodRef<CPlugTrafficObjectParams> Model;
    u32 Faction = 0, TimeOffset = 0;
    CMwId PathId, ElemId;

private:
    CFastString GetName() const { return ElemId.GetText(); }
    void ArchiveModel(CClassicArchive& archive);
};
