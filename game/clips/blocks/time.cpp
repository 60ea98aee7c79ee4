/*
 * Steers the time of the clip's context in two ways: one block writes the moment to show together
 * with a fixed speed, the other writes only the speed. Both blend linearly between keys, without
 * easing, and write to the context at each Apply. Neither takes its values back when it ends.
 */
#include "game/clips/blocks/time.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockTime) = {
    .ClassId = 0x03085000,
    .Factory = MwNew<CGameCtnMediaBlockTime>,
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveKeys(archive))},
    },
};
MW_CLASS_TABLE(CGameCtnMediaBlockTimeSpeed) = {
    .ClassId = 0x03129000,
    .Factory = MwNew<CGameCtnMediaBlockTimeSpeed>,
    .Chunks = {
        // the number of this chunk begins with the class id of another class, CGameCtnMediaBlockTime
        {0x03085000, kSaved, RUNS(it.ArchiveKeys(archive))},
    },
};
// clang-format on

// Refuses values that are not finite, because the time of the clip and of its scene follows them.
static void CheckReal(const CClassicArchive& archive, float value)
{
    if (!IsRealValid(value)) archive.ThrowCorrupted("A time is not a number");
}

void SMediaTimeKey::SetInterpolated(const SMediaTimeKey& a, const SMediaTimeKey& b, float t)
{
    // Linear: between values 5 and 9, t = 0.25 gives 5 * 0.75 + 9 * 0.25 = 6.
    TimeValue = a.TimeValue * (1 - t) + b.TimeValue * t;
    TimeTangent = a.TimeTangent * (1 - t) + b.TimeTangent * t;
}

void SMediaTimeKey::Archive(CClassicArchive& archive)
{
    DoFields(archive, Time, TimeValue, TimeTangent);
    // TimeTangent goes unchecked, as nothing is computed from it but other tangents.
    CheckReal(archive, TimeValue);
}

// Time and value run from 0 to 1 together, so a new block shows the recorded game at its normal
// pace.
void CGameCtnMediaBlockTime::OnCreate() { Keys.Keys = { { 0, 0, 1 }, { 1, 1, 1 } }; }

void CGameCtnMediaBlockTime::Apply(const SMediaBlockTime& time)
{
    if (!GetContext()) return;
    const bool hasKeys = GetKeyCount() > 0;
    // Without keys there is no moment to look up, so both the time and the speed become 0.
    GetContext()->CurrentTime = hasKeys ? GetKeyAt(time.Time).TimeValue : 0;
    GetContext()->TimeSpeed = hasKeys ? 1 : 0;
}

void SMediaTimeSpeedKey::SetInterpolated(const SMediaTimeSpeedKey& a, const SMediaTimeSpeedKey& b, float t)
{
    Speed = a.Speed * (1 - t) + b.Speed * t;
}

void SMediaTimeSpeedKey::Archive(CClassicArchive& archive)
{
    DoFields(archive, Time, Speed);
    CheckReal(archive, Speed);
}

void CGameCtnMediaBlockTimeSpeed::OnCreate() { Keys.Keys = { { 0, 1 }, { 1, 1 } }; }

void CGameCtnMediaBlockTimeSpeed::Apply(const SMediaBlockTime& time)
{
    // A block without keys gives speed 0, the same as a key that stops the clip.
    if (GetContext()) GetContext()->TimeSpeed = GetKeyCount() > 0 ? GetKeyAt(time.Time).Speed : 0;
}
