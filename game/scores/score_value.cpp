/*
 * Counts a score in two steps: the setters only fill `New`, and `Commit` moves it to `Current`.
 * Until then, further additions and subtractions build on the pending value.
 */
#include "game/scores/score_value.h"

#include "core/archive_fields.h"

#include <algorithm>

static bool IsNone(u32 value) { return value == kNoScore || value == kAlsoNoScore; }

u32 SGameScoreValue::GetNewest() const
{
    const u32 value = HasNew ? New : Current;
    return IsNone(value) ? 0 : value;
}

void SGameScoreValue::SetNew(u32 value)
{
    New = value;
    HasNew = true;
}

void SGameScoreValue::SetNewFromServer()
{
    if (!IsNone(Server)) SetNew(Server);
}

void SGameScoreValue::AddToNewest(u32 amount)
{
    constexpr u64 kMax = kAlsoNoScore - 1;
    // The sum is formed in 64 bits and capped just below the two values that mean "no score".
    if (!IsNone(amount)) SetNew(u32(std::min(u64(GetNewest()) + amount, kMax)));
}

void SGameScoreValue::SubtractFromNewest(u32 amount)
{
    if (!IsNone(amount)) SetNew(GetNewest() - std::min(GetNewest(), amount));
}

void SGameScoreValue::Commit()
{
    if (!std::exchange(HasNew, false)) return;
    const u32 value = std::exchange(New, kNoScore);
    if (!IsChanged && value == Current) return;
    // `Previous` is taken only at the first change after `IsChanged` was cleared, so several
    // commits in a row still show the total change.
    if (!std::exchange(IsChanged, true)) Previous = Current;
    Current = value;
}

void SGameScoreValue::Archive(CClassicArchive& archive)
{
    DoFields(archive, Previous, Current, New, Server, IsChanged, HasNew);
}
