#pragma once

#include "game/map/terrain/genealogy.h"

// How the ground of two columns is related: one more frontier leads from a parent to its child.
enum class EGenealogyRelation : u32 {
    Same,
    Siblings, // both columns have the same parent
    ParentOfFirst,
    ParentOfSecond, // the first column is the parent of the second
    AncestorOfFirst,
    AncestorOfSecond,
    Unrelated
};
inline bool IsCompatibleGenealogyRelation(EGenealogyRelation relation)
{
    return relation <= EGenealogyRelation::ParentOfSecond;
}

bool IsSameGenealogyStep(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b, u32 step);
u32 GetCommonPrefixLength(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b);
bool HasSameZones(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b);
// Returns whether two columns have the same zones and look the same.
bool IsSameGenealogy(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b);

// Each frontier in the Zones of a column is a step from one ground to the next, and the first step comes from the void.
// CompareGenealogies compares all steps. CompareGenealogyTails looks in one column for the last ground of the other,
// because different steps can lead to the same ground. CompareGenealogiesEx tries both.
EGenealogyRelation CompareGenealogies(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b);
EGenealogyRelation CompareGenealogyTails(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b);
EGenealogyRelation CompareGenealogiesEx(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b, bool* viaTails);

// These functions compare single steps of two columns. A step is given by its index in Zones; a `stepA` of -1 means the
// last step of `a`. `heightOffset` is added to the heights of `b`. FindLastGenealogyMatch returns the last step of `b`
// that matches `stepA`. FindGenealogySubsequence returns the step of `a` at which a run of steps begins that matches
// all steps of `b`. Both return -1 if they find nothing.
bool MatchGenealogyStep(const CGameCtnZoneGenealogy& a, s32 stepA, const CGameCtnZoneGenealogy& b, u32 stepB,
                        s32 heightOffset, bool ignoreHeights);
s32 FindLastGenealogyMatch(const CGameCtnZoneGenealogy& a, s32 stepA, const CGameCtnZoneGenealogy& b, s32 heightOffset,
                           s32 limitFromEnd = -1); // searches the last `limitFromEnd` - 1 steps of `b`; -1: all steps
s32 FindGenealogySubsequence(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b, s32 heightOffset,
                             bool fromStart, bool ignoreHeights);
