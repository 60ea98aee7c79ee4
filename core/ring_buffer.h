#pragma once

#include "platform/types.h"

#include <deque>

// Holds the latest values, the newest in front. A full buffer drops its oldest value.
template <class T> class CFastRingBuffer : public std::deque<T> {
public:
    explicit CFastRingBuffer(u32 maxCount = 0) : m_MaxCount(maxCount) {}

    u32 GetMaxCount() const { return m_MaxCount; } // 0: no limit
    void SetMaxCount(u32 count)
    {
        m_MaxCount = count;
        if (count != 0 && count < this->size()) this->resize(count);
    }
    void PushFront(T value) { InsertAt(0, std::move(value)); }
    // Returns false, and inserts nothing, if `index` is higher than the number of values, or if it is the end of a full
    // buffer.
    bool InsertAt(u32 index, T value)
    {
        if (index > this->size() || (m_MaxCount != 0 && index >= m_MaxCount)) return false;
        if (m_MaxCount != 0 && this->size() == m_MaxCount) this->pop_back();
        this->insert(this->begin() + index, std::move(value));
        return true;
    }

private:
    u32 m_MaxCount;
};
