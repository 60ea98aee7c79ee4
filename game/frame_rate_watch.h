#pragma once

#include "core/ring_buffer.h"

// Notices when most frames of the last seconds took so long that nobody can play. Then the watch stops, and can only
// start again after `Reset`.
class SFrameRateWatch {
public:
    void Start(); // does nothing once the watch has noticed too low a rate, until `Reset`
    void Reset();
    void Tick(); // must be called once a frame
    bool IsActive() const { return m_IsActive; }
    bool HasTripped() const { return m_HasTripped; }

    static inline bool s_IsEnabled = true;

private:
    void Clear();
    void Push(u32 nowMs);
    void DropOldest();
    void Count(u32 intervalMs, s32 by) { (intervalMs < 83 ? m_FastCount : m_SlowCount) += u32(by); }

    bool m_HasTripped = false, m_IsActive = false, m_WasEnabled = false;
    CFastRingBuffer<u32> m_Times{ 500 }; // when the last frames came, in ms; the newest is first
    u32 m_LastTime = 0;
    u32 m_FastCount = 0, m_SlowCount = 0; // how many intervals between these times were short, and how many were long
};
