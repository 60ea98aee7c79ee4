#pragma once

#include "game/map/terrain/genealogy.h"

// How the ground of two columns is related: one may have been raised from the other.
enum class EGenealogyRelation : u32 {
    Same,
    Siblings, // equal but for the last step
    ParentOfFirst,
    ParentOfSecond, // the first one is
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
bool IsSameGenealogy(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b); // and the same piece

// By all steps from the void, or by the last ones alone: ground may be reached on another way. The last does both.
EGenealogyRelation CompareGenealogies(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b);
EGenealogyRelation CompareGenealogyTails(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b);
EGenealogyRelation CompareGenealogiesEx(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b, bool* viaTails);

// Steps of columns whose heights differ by an offset. Indexes, and -1 for none; as a step -1 is the last one.
bool MatchGenealogyStep(const CGameCtnZoneGenealogy& a, s32 stepA, const CGameCtnZoneGenealogy& b, u32 stepB,
                        s32 heightOffset, bool ignoreHeights);
s32 FindLastGenealogyMatch(const CGameCtnZoneGenealogy& a, s32 stepA, const CGameCtnZoneGenealogy& b, s32 heightOffset,
                           s32 limit = -1); // only among so many steps, less one, at the end
s32 FindGenealogySubsequence(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b, s32 heightOffset,
                             bool fromStart, bool ignoreHeights);
