#pragma once

#include "platform/types.h"

// The times of a list of keys, in the order of the list. They are read from the keys, which are records that begin with
// their time.
struct SFastKeyTimes {
    SFastKeyTimes() = default;
    SFastKeyTimes(const float* first, u32 stride, u32 count) : m_First(first), m_Stride(stride), m_Count(count) {}

    u32 size() const { return m_Count; }
    const float& operator[](u32 i) const
    {
        return *reinterpret_cast<const float*>(reinterpret_cast<const char*>(m_First) + size_t(i) * m_Stride);
    }

private:
    const float* m_First = nullptr;
    u32 m_Stride = 0, m_Count = 0;
};

inline constexpr float kKeyTolerance = 1e-5f;

// Two neighbouring keys around a time, and where the time lies between them. A search begins at `Prev`. Code that keeps
// the span therefore finds the next one at once as time goes on.
struct SKeySpan {
    u32 Prev = 0, Next = 0;
    float Factor = 0; // 0 to 1 from Prev to Next; 0 where they coincide
};

// Finds the keys around a time. Returns false if there are no keys. Up to the first key, Prev and Next are both this
// key, and from the last key on, both are the last one. The search goes towards later keys if `searchForward` is set,
// and else towards earlier ones. If several spans fit, because keys share a time, the search takes the first that it
// meets.
bool FindKeyInterval(const SFastKeyTimes& keys, float time, SKeySpan* span, bool searchForward = true);
// Like FindKeyInterval, but also sets the factor, which tells how far `time` lies between the two keys. Returns false
// for a time beyond 1e37, too.
bool FindKeyFactor(const SFastKeyTimes& keys, float time, SKeySpan* span, bool searchForward = true);
// Does what FindKeyFactor does, for a track that repeats after `period`: the last key leads back to the first one. The
// caller has to bring `time` into the range from 0 to `period`.
bool FindKeyFactorLooped(const SFastKeyTimes& keys, float period, float time, SKeySpan* span,
                         bool searchForward = true);

// returns the first key that lies within `tolerance` of `time`, or -1 if there is none
s32 FindKeyNearTime(const SFastKeyTimes& keys, float time, float tolerance);
u32 FindFirstKeyAfter(const SFastKeyTimes& keys, float time); // returns the number of keys if none comes later
