#pragma once

#include "game/map/terrain/genealogy.h"

enum class EZoneTransitionType : u32 { Custom, TriZone, Overlap };
template <>
inline constexpr SMwEnum EnumOf<EZoneTransitionType> = { "ZoneTransitionType::", { "Custom", "TriZone", "Overlap" } };

// What lies along one side of a transition: the parent zone, the child zone, or a frontier between them.
enum class EZoneTransitionBorder : u32 { Parent, ParentToChild, ChildToParent, Straight, Child };
template <>
inline constexpr SMwEnum EnumOf<EZoneTransitionBorder> = {
    "EZoneTransitionBorder::", { "Parent", "ParentToChild", "ChildToParent", "Straight", "Child" }
};

// A piece of ground where several zones meet. Where three zones meet or two frontiers cross, such ground comes in
// several pieces: files hold one transition for all of them, and the collection makes a further transition for each
// piece.
class CGameCtnZoneTransition : public CGameCtnZone {
    MW_CLASS(CGameCtnZoneTransition, CGameCtnZone)

    struct SBorder {
        EZoneTransitionBorder Border = EZoneTransitionBorder::Child;
        CMwNodRef<CGameCtnZoneGenealogy> Genealogy = new CGameCtnZoneGenealogy; // the zones expected beyond this border
    };

    CMwNodRef<CGameCtnBlockInfo> GetBlockInfo() const override;
    static constexpr u32 kFirstOverlapPiece = 9;             // pieces with a lower index join three zones
    const CGameCtnZoneTransition* GetPiece(u32 index) const; // null if there is no such piece
    void UpdateReplacementZoneId();
    void InitFromModel(CGameCtnZoneTransition& model, u32 index, CMwId zoneId);

    CMwNodRef<CGameCtnBlockInfoTransition> BlockInfoTransition;
    EZoneTransitionType TransitionType = EZoneTransitionType::Custom;
    SBorder Borders[4]; // by direction
    CMwId ReplacementZoneId;
    // For TriZone: the frontiers from zone 0 to 1, from 0 to 2 and from 1 to 2. For Overlap: the frontier of the base,
    // that of the overlapping ground, and the one from the base to the overlapping ground.
    CMwId FrontierIds[3];
    CMwNodLink<CGameCtnZoneTransition> Model; // the transition of which this is a piece
    u32 ModelIndex = 0;
    CFastArray<CMwNodLink<CGameCtnZoneTransition>> SubTransitions; // the pieces, by their index

private:
    void ArchiveBorders(CClassicArchive& archive, bool withOldId);
    template <EZoneTransitionType type, u32 i> CMwId GetFrontierId() const
    {
        return TransitionType == type ? FrontierIds[i] : CMwId();
    }
    template <EZoneTransitionType type, u32 i> void SetFrontierId(CMwId id)
    {
        if (TransitionType == type) FrontierIds[i] = id;
    }
};
