#pragma once

#include "core/ring_buffer.h"

// Notices when most frames of the last seconds took so long that one cannot play. Then it stops looking until it is
// reset.
class SFrameRateWatch {
public:
    void Start(); // not again after it has tripped
    void Reset();
    void Tick(); // once a frame
    bool IsActive() const { return m_IsActive; }
    bool HasTripped() const { return m_HasTripped; }

    static inline bool s_IsEnabled = true;

private:
    void Clear();
    void Push(u32 time);
    void DropOldest();
    void Count(u32 intervalMs, s32 by) { (intervalMs < 83 ? m_FastCount : m_SlowCount) += u32(by); }

    bool m_HasTripped = false, m_IsActive = false, m_WasEnabled = false;
    CFastRingBuffer<u32> m_Times{ 500 }; // of frames, in ms
    u32 m_LastTime = 0;
    u32 m_FastCount = 0, m_SlowCount = 0; // of the intervals between them
};
