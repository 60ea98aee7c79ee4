/*
 * Compares two columns step by step, to tell how their ground is related or to find steps of one
 * in the other. CompareGenealogies relies on the common prefix of both columns, while
 * CompareGenealogyTails looks only at the ground and height where steps end. CompareGenealogiesEx
 * uses the second only if the first finds no relation. MatchGenealogyStep is the looser test of a
 * single step on which both searches at the end are built.
 */
#include "game/map/terrain/genealogy_relations.h"

using enum EGenealogyRelation;

namespace {

u32 CountSteps(const CGameCtnZoneGenealogy& column) { return u32(column.Zones.size()); }

s32 HeightAt(const CGameCtnZoneGenealogy& column, u32 step)
{
    // Two steps without known heights both give -1 and so count as equally high.
    return step < column.ZoneHeights.size() ? column.ZoneHeights[step] : -1;
}

// Returns whether both steps lead to the same ground on the same level.
bool IsSameEnd(const CGameCtnZoneGenealogy& a, u32 stepA, const CGameCtnZoneGenealogy& b, u32 stepB)
{
    return a.Zones[stepA]->ChildZoneId == b.Zones[stepB]->ChildZoneId && HeightAt(a, stepA) == HeightAt(b, stepB);
}

// Looks for a step of `b`, except the first one, that leads to the last ground of `a`. Returns how the columns are
// related, or Unrelated if there is no such step.
EGenealogyRelation FindTailMatch(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b)
{
    const u32 countA = CountSteps(a), countB = CountSteps(b);
    // Testing countA first keeps countA - 1 from wrapping on an empty column. If `b` has 4 steps,
    // a match at step 3 means Same, at step 2 ParentOfSecond, and at step 1 AncestorOfSecond.
    for (u32 step = 1; countA > 0 && step < countB; ++step)
        if (IsSameEnd(a, countA - 1, b, step))
            return step == countB - 1 ? Same : step == countB - 2 ? ParentOfSecond : AncestorOfSecond;
    return Unrelated;
}

} // namespace

// Returns whether both columns have the same frontier at `step`. A first frontier from the void is the same as another
// one if both lead to the same ground, and their block models have equally many levels.
bool IsSameGenealogyStep(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b, u32 step)
{
    const CGameCtnZoneFrontier &zoneA = *a.Zones[step], &zoneB = *b.Zones[step];
    if (step == 0 && (zoneA.IsFromVoid() || zoneB.IsFromVoid()))
        return zoneA.ChildZoneId == zoneB.ChildZoneId && zoneA.Height == zoneB.Height;
    return &zoneA == &zoneB;
}

u32 GetCommonPrefixLength(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b)
{
    u32 length = 0;
    while (length < CountSteps(a) && length < CountSteps(b) && IsSameGenealogyStep(a, b, length)) ++length;
    return length;
}

bool HasSameZones(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b)
{
    return CountSteps(a) == CountSteps(b) && GetCommonPrefixLength(a, b) == CountSteps(a);
}

bool IsSameGenealogy(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b)
{
    return HasSameZones(a, b) && CGameCtnZoneGenealogy::IsSameShape(a, b, 0);
}

EGenealogyRelation CompareGenealogies(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b)
{
    const u32 countA = CountSteps(a), countB = CountSteps(b), common = GetCommonPrefixLength(a, b);
    // With 3 steps each, a common prefix of 3 means Same and one of 2 means Siblings, because only
    // the last step differs.
    if (countA == countB) return common == countA ? Same : common + 1 == countA ? Siblings : Unrelated;
    if (common == countB) return countA == countB + 1 ? ParentOfFirst : AncestorOfFirst;
    if (common == countA) return countB == countA + 1 ? ParentOfSecond : AncestorOfSecond;
    return Unrelated;
}

EGenealogyRelation CompareGenealogyTails(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b)
{
    if (const EGenealogyRelation relation = FindTailMatch(a, b); relation != Unrelated) return relation;
    // The arguments are swapped here, so a parent of the second column is the parent of `a`, the
    // first one.
    const EGenealogyRelation reverse = FindTailMatch(b, a);
    if (reverse == ParentOfSecond) return ParentOfFirst;
    if (reverse == AncestorOfSecond) return AncestorOfFirst;
    const u32 countA = CountSteps(a), countB = CountSteps(b);
    return countA > 1 && countB > 1 && IsSameEnd(a, countA - 2, b, countB - 2) ? Siblings : Unrelated;
}

EGenealogyRelation CompareGenealogiesEx(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b, bool* viaTails)
{
    *viaTails = false;
    EGenealogyRelation relation = CompareGenealogies(a, b);
    if (relation != Unrelated) return relation;
    relation = CompareGenealogyTails(a, b);
    *viaTails = relation != Unrelated;
    return relation;
}

bool MatchGenealogyStep(const CGameCtnZoneGenealogy& a, s32 stepA, const CGameCtnZoneGenealogy& b, u32 stepB,
                        s32 heightOffset, bool ignoreHeights)
{
    // For an empty column, 0 - 1 wraps to the highest u32, which the range check below rejects.
    const u32 step = stepA == -1 ? CountSteps(a) - 1 : u32(stepA);
    if (step >= CountSteps(a) || stepB >= CountSteps(b)) return false;
    const CGameCtnZoneFrontier &zoneA = *a.Zones[step], &zoneB = *b.Zones[stepB];
    // A first step comes from the void, so only the ground to which it leads is compared, not the
    // frontier itself.
    const bool isFirst = step == 0 || stepB == 0;
    if (isFirst ? zoneA.ChildZoneId != zoneB.ChildZoneId : zoneA.ZoneId != zoneB.ZoneId) return false;
    return ignoreHeights || WrappingSum(HeightAt(b, stepB), heightOffset) == HeightAt(a, step);
}

s32 FindLastGenealogyMatch(const CGameCtnZoneGenealogy& a, s32 stepA, const CGameCtnZoneGenealogy& b, s32 heightOffset,
                           s32 limitFromEnd)
{
    const s32 count = s32(CountSteps(b));
    // With 5 steps and a limit of 3, steps 4 and 3 are tried, and step 2 ends the search because 5
    // - 2 is not below 3.
    for (s32 step = count - 1; step >= 0 && (limitFromEnd == -1 || count - step < limitFromEnd); --step)
        if (MatchGenealogyStep(a, stepA, b, u32(step), heightOffset, false)) return step;
    return -1;
}

s32 FindGenealogySubsequence(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b, s32 heightOffset,
                             bool fromStart, bool ignoreHeights)
{
    // Signed, so that a longer `b` gives a negative number and the loop does not run.
    const s32 last = s32(CountSteps(a)) - s32(CountSteps(b));
    for (s32 i = 0; i <= last; ++i) {
        const s32 start = fromStart ? i : last - i;
        u32 matching = 0;
        while (matching < CountSteps(b) &&
               MatchGenealogyStep(a, start + s32(matching), b, matching, heightOffset, ignoreHeights))
            ++matching;
        // An empty `b` matches at once, at the first start that is tried.
        if (matching == CountSteps(b)) return start;
    }
    return -1;
}
