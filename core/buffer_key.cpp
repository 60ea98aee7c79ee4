/*
 * Edits and searches a track through the virtual methods of the key list, without knowing what the
 * keys hold; inserting and appending keep the times in order, while shifting may not.
 */
#include "core/buffer_key.h"

bool CFastBufferKeyBase::FindKeyBefore(float time, u32* index) const
{
    const SFastKeyTimes keys = GetKeyTimes();
    // The negated test also turns away a time that is NaN. It ensures that the first key ends the
    // backward search, so the index cannot pass 0.
    if (keys.size() == 0 || !(time >= keys[0] - kKeyTolerance && time <= keys[keys.size() - 1] + kKeyTolerance))
        return false;
    *index = keys.size() - 1;
    while (keys[*index] - kKeyTolerance > time) --*index;
    return true;
}

void CFastBufferKeyBase::ShiftTimes(u32 from, float by)
{
    // Call SortByTime afterwards if shifted keys may pass others.
    for (u32 i = from; i < GetKeyCount(); ++i) SetKeyTime(i, GetKeyTime(i) + by);
}

bool CFastBufferKeyBase::AppendKeyAt(float time)
{
    const u32 count = GetKeyCount();
    if (count == 0 || !(time > GetLastTime())) return false;
    InsertKey(count, time);
    CopyKeyValue(count - 1, count);
    return true;
}

u32 CFastBufferKeyBase::InsertKeyAt(float time, float tolerance, bool* isNew)
{
    const s32 there = FindKeyNearTime(GetKeyTimes(), time, tolerance);
    if (isNew) *isNew = there < 0;
    if (there >= 0) return u32(there);
    const u32 index = FindFirstKeyAfter(GetKeyTimes(), time);
    InsertKey(index, time);
    return index;
}

s32 CFastBufferKeyBase::RemoveKeyAt(float time, float tolerance)
{
    const s32 index = FindKeyNearTime(GetKeyTimes(), time, tolerance);
    if (index >= 0) RemoveKey(u32(index));
    return index;
}
