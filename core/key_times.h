#pragma once

#include "platform/types.h"

// The times of a list of keys, in their order: records that begin with their time.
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

// Two neighbouring keys around a time, and where it lies between them. A search begins at Prev: who keeps the span
// while time goes on finds each next one at once.
struct SKeySpan {
    u32 Prev = 0, Next = 0;
    float Factor = 0; // 0 to 1 from Prev to Next; 0 where they coincide
};

// False without keys. Before the first and after the last key, both are that one. Where keys share a time, the first
// fitting span in the direction of the search is taken.
bool FindKeyInterval(const SFastKeyTimes& keys, float time, SKeySpan* span, bool searchForward = true);
// Also gives the factor; false for a time beyond 1e37, too.
bool FindKeyFactor(const SFastKeyTimes& keys, float time, SKeySpan* span, bool searchForward = true);
// The last key leads back to the first one.
bool FindKeyFactorLooped(const SFastKeyTimes& keys, float period, float time, SKeySpan* span,
                         bool searchForward = true);

s32 FindKeyNearTime(const SFastKeyTimes& keys, float time, float tolerance); // -1: none
u32 FindFirstKeyAfter(const SFastKeyTimes& keys, float time);                // their number: none
