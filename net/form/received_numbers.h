#pragma once

#include "platform/types.h"

#include <vector>

// Which of a peer's message numbers have come. After 65535 follows 0. Datagrams that are repeated or far from the
// others are refused; what comes by TCP is sure to be new, however long it was held up.
class CNetReceivedNumbers {
public:
    explicit CNetReceivedNumbers(u16 window);

    bool Accepts(u16 number) const;
    void Record(u16 number); // of an accepted message

    u32 Expected = 0;
    u32 Lost = 0, Total = 0;

private:
    std::vector<bool>::reference Mark(u16 number) { return m_Marks[number % m_Marks.size()]; }

    const u16 m_Window;
    std::vector<bool> m_Marks; // a power of two, so that they go on from 65535 to 0
};
