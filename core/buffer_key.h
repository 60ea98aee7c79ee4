#pragma once

#include "core/buffer.h"
#include "core/key_times.h"

#include <algorithm>

// A list of keys in time, for code that need not know what the keys hold.
class CFastBufferKeyBase {
public:
    virtual ~CFastBufferKeyBase() = default;

    virtual SFastKeyTimes GetKeyTimes() const = 0;
    // Only changes the time. The key moves to its new place in the list when SortByTime is called.
    virtual void SetKeyTime(u32 index, float time) = 0;
    virtual void CopyKeyValue(u32 from, u32 to) = 0;
    virtual void InsertKey(u32 index, float time) = 0; // the key gets the default value of its type
    virtual void RemoveKey(u32 index) = 0;
    virtual void Clear() = 0;
    virtual void SortByTime() = 0;

    u32 GetKeyCount() const { return GetKeyTimes().size(); }
    float GetKeyTime(u32 index) const { return GetKeyTimes()[index]; }
    float GetFirstTime() const { return GetKeyTime(0); }
    float GetLastTime() const { return GetKeyTime(GetKeyCount() - 1); }

    bool FindInterval(float time, SKeySpan* span, bool searchForward = true) const
    {
        return FindKeyInterval(GetKeyTimes(), time, span, searchForward);
    }
    bool GetInterpolation(float time, SKeySpan* span, bool searchForward = true) const
    {
        return FindKeyFactor(GetKeyTimes(), time, span, searchForward);
    }
    // Finds the last key that lies before `time` or at it. Returns false if `time` lies before the first key or after
    // the last one.
    bool FindKeyBefore(float time, u32* index) const;

    void ShiftTimes(u32 from, float by);
    // Adds a copy of the last key at `time`. Returns false if there is no key, or if the last key is not before `time`.
    bool AppendKeyAt(float time);
    // Returns the index of the key that lies within `tolerance` of `time`. If there is none, inserts one.
    u32 InsertKeyAt(float time, float tolerance, bool* isNew = nullptr);
    s32 RemoveKeyAt(float time, float tolerance); // returns the index that the key had, or -1 if there is none
};

// A track whose keys are records of the type `T`, which begin with their Time.
template <class T> class CFastBufferKey final : public CFastBufferKeyBase {
public:
    CFastBuffer<T> Keys;

    SFastKeyTimes GetKeyTimes() const override
    {
        static_assert(offsetof(T, Time) == 0);
        return Keys.empty() ? SFastKeyTimes() : SFastKeyTimes(&Keys[0].Time, sizeof(T), u32(Keys.size()));
    }
    void SetKeyTime(u32 index, float time) override { Keys[index].Time = time; }
    void CopyKeyValue(u32 from, u32 to) override
    {
        const float time = Keys[to].Time;
        Keys[to] = Keys[from];
        Keys[to].Time = time;
    }
    void InsertKey(u32 index, float time) override { Keys.insert(Keys.begin() + index, T())->Time = time; }
    void RemoveKey(u32 index) override { Keys.erase(Keys.begin() + index); }
    void Clear() override { Keys.clear(); }
    void SortByTime() override { std::ranges::stable_sort(Keys, {}, &T::Time); }
};

// A key with a single value.
template <class V> struct SFastKey {
    float Time = 0;
    V Value{};
    bool operator==(const SFastKey&) const = default;
};
