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

// CompareGenealogies compares all steps from the void. CompareGenealogyTails looks in one column for the last ground of
// the other, because the same ground can be reached on different ways. CompareGenealogiesEx tries both.
EGenealogyRelation CompareGenealogies(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b);
EGenealogyRelation CompareGenealogyTails(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b);
EGenealogyRelation CompareGenealogiesEx(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b, bool* viaTails);

// Comparisons of the steps of two columns. `heightOffset` is added to the heights of `b`. FindLastGenealogyMatch
// returns a step of `b`, FindGenealogySubsequence the step of `a` where the steps of `b` begin; both return -1 if they
// find nothing. A `stepA` of -1 means the last step of `a`.
bool MatchGenealogyStep(const CGameCtnZoneGenealogy& a, s32 stepA, const CGameCtnZoneGenealogy& b, u32 stepB,
                        s32 heightOffset, bool ignoreHeights);
s32 FindLastGenealogyMatch(const CGameCtnZoneGenealogy& a, s32 stepA, const CGameCtnZoneGenealogy& b, s32 heightOffset,
                           s32 limitFromEnd = -1); // searches the last `limitFromEnd` - 1 steps of `b`; -1: all steps
s32 FindGenealogySubsequence(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b, s32 heightOffset,
                             bool fromStart, bool ignoreHeights);
