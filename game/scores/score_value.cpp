#include "game/scores/score_value.h"

#include "core/archive_fields.h"

#include <algorithm>

static bool IsNone(u32 value) { return value == kNoScore || value == kAlsoNoScore; }

u32 SGameScoreValue::GetNewest() const
{
    const u32 value = IsPending ? New : Current;
    return IsNone(value) ? 0 : value;
}

void SGameScoreValue::Set(u32 value)
{
    New = value;
    IsPending = true;
}

void SGameScoreValue::AdoptServerScore()
{
    if (!IsNone(Server)) Set(Server);
}

void SGameScoreValue::Add(u32 amount)
{
    constexpr u64 kMax = kAlsoNoScore - 1;
    if (!IsNone(amount)) Set(u32(std::min(u64(GetNewest()) + amount, kMax)));
}

void SGameScoreValue::Subtract(u32 amount)
{
    if (!IsNone(amount)) Set(GetNewest() - std::min(GetNewest(), amount));
}

void SGameScoreValue::Commit()
{
    if (!std::exchange(IsPending, false)) return;
    const u32 value = std::exchange(New, kNoScore);
    if (!IsChanged && value == Current) return;
    if (!std::exchange(IsChanged, true)) Previous = Current;
    Current = value;
}

void SGameScoreValue::Archive(CClassicArchive& archive)
{
    DoFields(archive, Previous, Current, New, Server, IsChanged, IsPending);
}
